/** A choice whose every value is explained to the model. */
export function describeChoices(choices: Record<string, string>) {
  return { anyOf: Object.entries(choices).map(([value, description]) => ({ const: value, description })) }
}

/** A choice whose every value is explained to the model. */
export function describeChoices(choices: Record<string, string>) {
  return {
    // With the explained values alone, a call with another one would be told the first of them only.
    enum: Object.keys(choices),
    anyOf: Object.entries(choices).map(([value, description]) => ({ const: value, description })),
  }
}

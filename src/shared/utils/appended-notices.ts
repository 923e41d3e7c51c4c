/** Cuts off the notices that the host appends to a user's text for the model; the user's own words stay. */
export function removeAppendedNotices(text: string): string {
  const withoutInstructions = text.split('\n\n[系统指令]', 1)[0]!
  if (!withoutInstructions.endsWith(']')) return withoutInstructions
  return withoutInstructions.split('\n\n[系统提示:', 1)[0]!
}

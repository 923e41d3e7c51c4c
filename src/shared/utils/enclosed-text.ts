/**
 * Removes every match of a pattern that ends with the closing mark. What follows the last one can't hold a match;
 * searched from each of thousands of opening marks, it would keep the process busy for seconds.
 */
export function removeEnclosed(text: string, pattern: RegExp, closingMark: string): string {
  const end = text.lastIndexOf(closingMark) + closingMark.length
  return text.slice(0, end).replace(pattern, '') + text.slice(end)
}

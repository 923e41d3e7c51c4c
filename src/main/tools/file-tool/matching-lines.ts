export interface LineQuery {
  text: string
  pattern: string
  /** Else the pattern is a plain text. */
  regex: boolean
  /** How many lines to find at most. */
  limit: number
}

/** The numbers of the lines, counted from 1. */
export function findMatchingLines({ text, pattern, regex, limit }: LineQuery): number[] {
  const expression = regex ? new RegExp(pattern) : undefined
  const found: number[] = []
  for (const [index, line] of text.split('\n').entries()) {
    if (found.length === limit) break
    if (expression ? expression.test(line) : line.includes(pattern)) found.push(index + 1)
  }
  return found
}

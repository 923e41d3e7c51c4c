import { getErrorMessage } from '#shared/utils/errors.ts'

export interface TextPatterns {
  patterns: string[]
  /** Else the patterns are plain texts. */
  regex: boolean
  caseSensitive: boolean
}

/** Finds which of the patterns stand in a line, in their order and as often as they were given. */
export type TextPatternMatcher = (line: string) => string[]

export function createTextPatternMatcher({
  patterns,
  regex,
  caseSensitive,
}: TextPatterns): TextPatternMatcher {
  if (regex) {
    const expressions = patterns.map((pattern) => compile(pattern, caseSensitive ? '' : 'i'))
    return (line) => patterns.filter((_, index) => expressions[index]?.test(line))
  }
  if (caseSensitive) return (line) => patterns.filter((pattern) => line.includes(pattern))

  const lowerCased = patterns.map((pattern) => pattern.toLowerCase())
  return (line) => {
    const lowerCasedLine = line.toLowerCase()
    return patterns.filter((_, index) => lowerCasedLine.includes(lowerCased[index] ?? ''))
  }
}

function compile(pattern: string, flags: string): RegExp {
  try {
    return new RegExp(pattern, flags)
  } catch (error) {
    throw new Error(`无效正则表达式 ${JSON.stringify(pattern)}: ${getErrorMessage(error)}`)
  }
}

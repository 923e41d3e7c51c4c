/** One pattern in one line. */
export interface TextMatch {
  file: string
  line: number
  pattern: string
  /** The line with those around it. */
  snippet: string
}

export interface SearchAnswer {
  matches: TextMatch[]
  patterns: string[]
  groupBy: 'file' | 'pattern'
  /** The number of matches after which the list was cut, if it was. */
  truncatedTo?: number
}

/**
 * Matches must already be cut to the limit: the heading counts those given, and `truncatedTo`
 * merely adds the note. Groups end with an empty row, which separates them from the next heading.
 */
export function formatMarkdown({ matches, patterns, groupBy, truncatedTo }: SearchAnswer): string {
  const patternList = patterns.map((pattern) => `\`${pattern}\``).join(', ')
  if (matches.length === 0) return `未找到匹配。搜索模式：${patternList}`

  const truncated = truncatedTo === undefined ? '' : ` (已截断到前 ${truncatedTo} 条)`
  const groups = groupBy === 'file' ? groupByFile(matches) : groupByPattern(matches)
  return [
    `**Text Search 结果**：找到 ${matches.length} 个匹配${truncated}`,
    `模式：${patternList}`,
    '',
    ...groups,
  ].join('\n')
}

/**
 * Two patterns in one line are two matches, so their snippet appears twice and both count in the
 * heading.
 */
function groupByFile(matches: TextMatch[]): string[] {
  return getSortedGroups(matches, ({ file }) => file).flatMap(([file, group]) => [
    `### ${file}  (${group.length} 处)`,
    '',
    ...group.toSorted((a, b) => a.line - b.line).flatMap(({ snippet }) => ['```', snippet, '```']),
    '',
  ])
}

/**
 * Sorts by file and then by line, since engines may report files in any order.
 */
function groupByPattern(matches: TextMatch[]): string[] {
  return getSortedGroups(matches, ({ pattern }) => pattern).flatMap(([pattern, group]) => [
    `### pattern: \`${pattern}\`  (${group.length} 处)`,
    '',
    ...group
      .toSorted((a, b) => a.file.localeCompare(b.file) || a.line - b.line)
      .flatMap(({ file, line, snippet }) => [`- ${file}:${line}`, '```', snippet, '```']),
    '',
  ])
}

function getSortedGroups(
  matches: TextMatch[],
  getKey: (match: TextMatch) => string,
): [string, TextMatch[]][] {
  // Keys of a map are distinct, so the comparison needs no case for equal ones. It goes by code
  // units, whatever the locale.
  return [...Map.groupBy(matches, getKey)].sort(([a], [b]) => (a < b ? -1 : 1))
}

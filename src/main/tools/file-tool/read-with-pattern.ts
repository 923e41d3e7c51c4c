/*
 * Searches an open file for a pattern and renders the hits as one report of numbered lines,
 * grouped into fragments with their context. A bad regular expression is answered before the file
 * is touched, and a file over the size limit throws before its content is read. The search yields
 * line numbers counted from 1, which are cut to the wanted maximum, merged into fragments and then
 * turned back into text. Merging relies on those numbers growing.
 */
import type { FileHandle } from 'node:fs/promises'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { runInThread } from '#main/base/run-in-thread.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { findMatchingLines, type LineQuery } from './matching-lines.ts'

/** All lines of a larger file would take too much memory. */
const MAX_FILE_BYTES = 50 * 1024 * 1024
/** A longer line, such as one of a bundled program, is cut. */
const MAX_LINE_LENGTH = 16 * 1024
const MATCH_WORKER = new URL('./matching-lines-worker.ts', import.meta.url)

export interface PatternQuery {
  pattern: string
  regex: boolean
  /** How many lines to show on either side of a match. */
  contextLines: number
  maxMatches: number
}

/** Shows the matching lines of an open file with those around them. */
export async function executeReadWithPattern(
  file: FileHandle,
  path: string,
  { pattern, regex, contextLines, maxMatches }: PatternQuery,
  signal?: AbortSignal,
): Promise<ToolResult> {
  if (regex) {
    try {
      // Compiled only to see whether it throws, so that the model gets the engine's message as an
      // ordinary answer instead of an exception.
      new RegExp(pattern)
    } catch (error) {
      const message = getErrorMessage(error)
      return answer(`[无效的正则表达式: ${pattern} - ${message}]`, {
        success: false,
        error: `invalid regex: ${message}`,
      })
    }
  }
  if ((await file.stat()).size > MAX_FILE_BYTES) throw new Error('文件超过 50 MB，请改用 text_search')
  // The decoder drops a leading byte order mark and turns malformed bytes into U+FFFD, so a file
  // in another encoding is still searched rather than refused.
  const text = new TextDecoder().decode(await file.readFile())
  // One more tells whether there are more.
  const query: LineQuery = { text, pattern, regex, limit: maxMatches + 1 }
  // A regular expression can backtrack for very long and would block this thread, so it runs in
  // another one with the signal; plain text is searched here.
  const found = regex ? await runInThread<number[]>(MATCH_WORKER, query, signal) : findMatchingLines(query)
  // A line feed at the end adds an empty last line to the count: "a\n" has 2 lines, and an empty
  // file has 1.
  const lines = text.split('\n')
  if (found.length === 0) {
    return answer(`未在 ${path} 中找到 \`${pattern}\` 的匹配（共 ${lines.length} 行）`, {
      success: true,
      totalMatches: 0,
      totalLines: lines.length,
    })
  }

  const isTruncated = found.length > maxMatches
  const matches = found.slice(0, maxMatches)
  const fragments = findFragments(matches, contextLines, lines.length)
  const width = String(lines.length).length
  const showLine = (number: number) => {
    const line = lines[number - 1] ?? ''
    // The cut can split a surrogate pair, and toWellFormed replaces the half that is left with
    // U+FFFD.
    const shown = line.length > MAX_LINE_LENGTH ? `${line.slice(0, MAX_LINE_LENGTH)}…`.toWellFormed() : line
    return `${String(number).padStart(width)}: ${shown}${matches.includes(number) ? '  ← match' : ''}`
  }
  const report = [
    `**Read Pattern 结果**：\`${pattern}\` 在 ${path}`,
    `- 匹配 ${matches.length} 处（共 ${fragments.length} 个片段）  文件 ${lines.length} 行`,
    ...(isTruncated
      ? [`- ⚠️ 已截断到前 ${maxMatches} 处匹配，如需完整结果请缩小 pattern 或提高 maxMatches`]
      : []),
    '',
    ...fragments.flatMap(({ first, last }, index) => [
      `\`\`\`  片段 ${index + 1}/${fragments.length}  L${first}-L${last}`,
      ...Array.from({ length: last - first + 1 }, (_, offset) => showLine(first + offset)),
      '```',
      '',
    ]),
  ]
  return answer(report.join('\n'), {
    success: true,
    totalMatches: matches.length,
    totalChunks: fragments.length,
    totalLines: lines.length,
    truncated: isTruncated,
  })
}

function answer(text: string, details: Record<string, unknown>): ToolResult {
  return { content: [{ type: 'text', text }], details }
}

/** The lines to show. What overlaps or touches is one fragment. */
function findFragments(
  matches: number[],
  contextLines: number,
  lineCount: number,
): { first: number; last: number }[] {
  const fragments: { first: number; last: number }[] = []
  for (const match of matches) {
    const first = Math.max(1, match - contextLines)
    const last = Math.min(lineCount, match + contextLines)
    const previous = fragments.at(-1)
    // With one line of context, matches 3 and 6 give 2-4 and 5-7; as 5 <= 4 + 1 they become 2-7. A
    // match at 10 gives 9-11 and starts a new fragment.
    if (previous && first <= previous.last + 1) previous.last = last
    else fragments.push({ first, last })
  }
  return fragments
}

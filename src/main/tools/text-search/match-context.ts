import { closeSync, openSync } from 'node:fs'
import { readSomeLines } from '#main/base/read-lines.ts'

/** A longer line, such as one of a bundled program, is cut. */
const MAX_LINE_BYTES = 16 * 1024

/** The numbered lines around each of the matching ones, by the number of that line. */
export async function readContexts(
  file: string,
  matchingLines: number[],
  contextLines: number,
): Promise<Map<number, string>> {
  const getNeighbours = (line: number) =>
    Array.from({ length: 2 * contextLines + 1 }, (_, index) => line - contextLines + index)
  const handle = openSync(file, 'r')
  const wanted = new Set(matchingLines.flatMap(getNeighbours))
  const { texts, lineCount } = await readSomeLines(handle, wanted, MAX_LINE_BYTES).finally(() =>
    closeSync(handle),
  )
  const width = String(lineCount).length
  const contexts = matchingLines.map((matchingLine) => {
    const rows = getNeighbours(matchingLine).flatMap((line) => {
      const text = texts.get(line)
      const mark = line === matchingLine ? '   ← match' : ''
      return text === undefined ? [] : `${String(line).padStart(width)}: ${text}${mark}`
    })
    return [matchingLine, rows.join('\n')] as const
  })
  return new Map(contexts)
}

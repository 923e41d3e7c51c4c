import { closeSync, constants, fstatSync, lstatSync, openSync, realpathSync } from 'node:fs'
import type { Boundary } from '#main/base/boundary.ts'
import { readSomeLines } from '#main/base/read-lines.ts'

/** A longer line, such as one of a bundled program, is cut. */
const MAX_LINE_BYTES = 16 * 1024

/** The numbered lines around each of the matching ones, by the number of that line. */
export async function readContexts(
  file: string,
  matchingLines: number[],
  contextLines: number,
  boundary: Boundary,
): Promise<Map<number, string>> {
  const getNeighbours = (line: number) =>
    Array.from({ length: 2 * contextLines + 1 }, (_, index) => line - contextLines + index)
  const handle = openFoundFile(file, boundary)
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

/** A link on the way to the file may lead elsewhere since the search, so what was opened must be an allowed file. */
function openFoundFile(file: string, { allows }: Boundary): number {
  // Not waiting for a writer, in case it is a pipe now.
  const handle = openSync(file, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    const realPath = realpathSync.native(file)
    const opened = fstatSync(handle, { bigint: true })
    const named = lstatSync(realPath, { bigint: true })
    if (allows(realPath) && opened.dev === named.dev && opened.ino === named.ino) return handle
    throw new Error(`文件在打开时被替换: ${file}`)
  } catch (error) {
    closeSync(handle)
    throw error
  }
}

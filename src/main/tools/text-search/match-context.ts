import { closeSync, openSync, readSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'

/** A longer line, such as one of a bundled program, is cut. */
const MAX_LINE_BYTES = 16 * 1024
const BLOCK_BYTES = 128 * 1024
const LINE_FEED = 0x0a

/** The numbered lines around each of the matching ones, by the number of that line. */
export async function readContexts(
  file: string,
  matchingLines: number[],
  contextLines: number,
): Promise<Map<number, string>> {
  const getNeighbours = (line: number) =>
    Array.from({ length: 2 * contextLines + 1 }, (_, index) => line - contextLines + index)
  const { texts, lineCount } = await readSomeLines(file, new Set(matchingLines.flatMap(getNeighbours)))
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

async function readSomeLines(
  file: string,
  wanted: Set<number>,
): Promise<{ texts: Map<number, string>; lineCount: number }> {
  const texts = new Map<number, string>()
  let line = 1
  let pieces: Buffer[] = []
  const endLine = () => {
    if (wanted.has(line)) texts.set(line, formatLine(Buffer.concat(pieces)))
    pieces = []
    line++
  }

  const handle = openSync(file, 'r')
  try {
    const block = Buffer.allocUnsafe(BLOCK_BYTES)
    for (let size = readSync(handle, block); size > 0; size = readSync(handle, block)) {
      const data = block.subarray(0, size)
      let start = 0
      for (let end = data.indexOf(LINE_FEED); end >= 0; end = data.indexOf(LINE_FEED, start)) {
        if (wanted.has(line)) pieces.push(data.subarray(start, end))
        endLine()
        start = end + 1
      }
      // The next block overwrites this one.
      if (wanted.has(line)) pieces.push(Buffer.from(data.subarray(start, start + MAX_LINE_BYTES + 1)))
      // Most files are small, and quickest read at once; a large one mustn't hold up the host.
      await setImmediate()
    }
  } finally {
    closeSync(handle)
  }
  endLine()
  return { texts, lineCount: line - 1 }
}

function formatLine(bytes: Buffer): string {
  return bytes.length > MAX_LINE_BYTES ? `${bytes.subarray(0, MAX_LINE_BYTES)}…` : bytes.toString()
}

import { readSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'

const LINE_FEED = 0x0a

/** For all files: making one takes longer than reading a small file. Nobody may need what it holds after an `await`. */
const block = Buffer.allocUnsafeSlow(128 * 1024)

export interface SomeLines {
  /** By their number, counted from 1. */
  texts: Map<number, string>
  /** A final line feed is followed by an empty line. */
  lineCount: number
}

/** Reads through an open file of any size and keeps only the wanted lines. A longer one is cut, with `…` at its end. */
export async function readSomeLines(
  file: number,
  wanted: ReadonlySet<number>,
  maxLineBytes: number,
  signal?: AbortSignal,
): Promise<SomeLines> {
  const texts = new Map<number, string>()
  let line = 1
  let pieces: Buffer[] = []
  const endLine = () => {
    if (wanted.has(line)) texts.set(line, formatLine(Buffer.concat(pieces), maxLineBytes))
    pieces = []
    line++
  }

  for (let size = readSync(file, block); size > 0; size = readSync(file, block)) {
    const data = block.subarray(0, size)
    let start = 0
    for (let end = data.indexOf(LINE_FEED); end >= 0; end = data.indexOf(LINE_FEED, start)) {
      if (wanted.has(line)) pieces.push(data.subarray(start, end))
      endLine()
      start = end + 1
    }
    // The next block overwrites this one.
    if (wanted.has(line)) pieces.push(Buffer.from(data.subarray(start, start + maxLineBytes + 1)))
    // Most files are small, and quickest read at once; a large one mustn't hold up the host.
    await setImmediate()
    signal?.throwIfAborted()
  }
  endLine()
  return { texts, lineCount: line - 1 }
}

function formatLine(bytes: Buffer, maxBytes: number): string {
  return bytes.length > maxBytes ? `${bytes.subarray(0, maxBytes)}…` : bytes.toString()
}

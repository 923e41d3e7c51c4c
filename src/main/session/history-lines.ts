import { type FileHandle, open, truncate } from 'node:fs/promises'
import type { SessionMessage } from '#types/session-message.ts'

const BLOCK_BYTES = 256 * 1024
const LINE_FEED = 0x0a
const CARRIAGE_RETURN = 0x0d

/** Nothing for a damaged line. */
export function parseLine(line: string): SessionMessage | undefined {
  try {
    const value: unknown = JSON.parse(line)
    return typeof value === 'object' && !Array.isArray(value) ? ((value as SessionMessage) ?? undefined) : undefined
  } catch {
    return undefined
  }
}

/** The lines of a file without the blank ones. */
export async function* readLines(file: string): AsyncGenerator<string> {
  const handle = await open(file)
  try {
    const { size } = await handle.stat()
    let unfinished: Buffer[] = []
    for (let start = 0; start < size; start += BLOCK_BYTES) {
      const block = await readRange(handle, start, Math.min(start + BLOCK_BYTES, size))
      const end = block.lastIndexOf(LINE_FEED) + 1
      if (end > 0) {
        yield* splitLines([...unfinished, block.subarray(0, end)])
        unfinished = []
      }
      unfinished.push(block.subarray(end))
    }
    yield* splitLines(unfinished)
  } finally {
    await handle.close()
  }
}

/** The same lines from the last to the first: the cost depends on how many are taken, not on the file's size. */
export async function* readLinesBackward(file: string): AsyncGenerator<string> {
  const handle = await open(file)
  try {
    const { size } = await handle.stat()
    let unfinished: Buffer[] = []
    for (let end = size; end > 0; end -= BLOCK_BYTES) {
      const block = await readRange(handle, Math.max(0, end - BLOCK_BYTES), end)
      const start = block.indexOf(LINE_FEED) + 1
      if (start > 0) {
        yield* splitLines([block.subarray(start), ...unfinished]).reverse()
        unfinished = []
      }
      unfinished.unshift(start > 0 ? block.subarray(0, start) : block)
    }
    yield* splitLines(unfinished).reverse()
  } finally {
    await handle.close()
  }
}

async function readRange(handle: FileHandle, start: number, end: number): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(end - start), 0, end - start, start)
  return buffer.subarray(0, bytesRead)
}

/** Not `node:readline`: it also splits at U+2028 and U+2029, which stand in JSON texts as they are. */
function splitLines(blocks: Buffer[]): string[] {
  const text = (blocks.length === 1 && blocks[0] ? blocks[0] : Buffer.concat(blocks)).toString()
  return text.split(/\r\n?|\n/).filter((line) => /\S/.test(line))
}

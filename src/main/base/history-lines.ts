import { appendFile, type FileHandle, open, truncate } from 'node:fs/promises'
import type { SessionMessage } from '#main/base/session-message.ts'

const FORWARD_BLOCK_BYTES = 1024 * 1024
/** Smaller, since most readers want but the last lines. */
const BACKWARD_BLOCK_BYTES = 256 * 1024
const LAST_BLOCK_BYTES = 4 * 1024
const LINE_FEED = 0x0a
const CARRIAGE_RETURN = 0x0d
const SPACE = 0x20

/** Nothing for a damaged line. */
export function parseLine(line: Buffer): SessionMessage | undefined {
  try {
    const value: unknown = JSON.parse(line.toString())
    return value instanceof Object && !Array.isArray(value) ? toMessage(value) : undefined
  } catch {
    return undefined
  }
}

/** A single line of another program or version would else make the whole conversation unreadable. */
function toMessage(record: Partial<SessionMessage>): SessionMessage {
  if (typeof record.content !== 'string') record.content = ''
  if (!Array.isArray(record.executionSteps)) delete record.executionSteps
  return record as SessionMessage
}

/** The messages of a file without the damaged lines. */
export async function* readMessages(file: string): AsyncGenerator<SessionMessage> {
  for await (const line of readLines(file)) {
    const message = parseLine(line)
    if (message) yield message
  }
}

/** Every line but the blank ones, as bytes: many readers can spare themselves the text. */
export async function* readLines(file: string): AsyncGenerator<Buffer> {
  for await (const { bytes } of readPlacedLines(file)) yield bytes
}

/** A line with its place in the file. */
export interface PlacedLine {
  start: number
  /** Behind its last byte, where the line feed stands. */
  end: number
  bytes: Buffer
}

export async function* readPlacedLines(file: string, firstByte = 0): AsyncGenerator<PlacedLine> {
  await using handle = await open(file)
  const { size } = await handle.stat()
  let length = FORWARD_BLOCK_BYTES
  for (let start = firstByte; start < size; ) {
    const end = Math.min(start + length, size)
    const block = await readBlock(handle, start, end)
    const wholeLines = end === size ? block.length : block.lastIndexOf(LINE_FEED) + 1
    yield* splitLines(block.subarray(0, wholeLines), start)
    start += wholeLines
    length = wholeLines > 0 ? FORWARD_BLOCK_BYTES : length * 2
  }
}

/** From the last line to the first: the cost depends on how many are taken, not on the file's size. */
export async function* readLinesBackward(file: string): AsyncGenerator<Buffer> {
  await using handle = await open(file)
  const { size } = await handle.stat()
  let length = BACKWARD_BLOCK_BYTES
  for (let end = size; end > 0; ) {
    const start = Math.max(0, end - length)
    const block = await readBlock(handle, start, end)
    const wholeLines = start === 0 ? 0 : block.indexOf(LINE_FEED) + 1 || block.length
    for (const { bytes } of splitLines(block.subarray(wholeLines), 0).reverse()) yield bytes
    end = start + wholeLines
    length = wholeLines < block.length ? BACKWARD_BLOCK_BYTES : length * 2
  }
}

export async function readLineAt(
  file: string,
  { start, end }: { start: number; end: number },
): Promise<Buffer> {
  await using handle = await open(file)
  return readBlock(handle, start, end)
}

/**
 * Answers the file's size once its last line is whole. A crash can leave a line without its line feed, which the next
 * line would join, or half a line, which nobody was told is stored.
 */
export async function repairLastLine(file: string): Promise<number> {
  await using handle = await open(file)
  const { size } = await handle.stat()
  const start = await findLastLineStart(handle, size)
  if (start === size) return size
  if (parseLine(await readBlock(handle, start, size))) {
    await appendFile(file, '\n')
    return size + 1
  }
  await truncate(file, start)
  return start
}

/** The file's size when its last line has ended. */
async function findLastLineStart(handle: FileHandle, size: number): Promise<number> {
  for (let end = size; end > 0; end -= LAST_BLOCK_BYTES) {
    const start = Math.max(0, end - LAST_BLOCK_BYTES)
    const feed = (await readBlock(handle, start, end)).lastIndexOf(LINE_FEED)
    if (feed >= 0) return start + feed + 1
  }
  return 0
}

async function readBlock(handle: FileHandle, start: number, end: number): Promise<Buffer> {
  const { buffer: block, bytesRead } = await handle.read(
    Buffer.allocUnsafe(end - start),
    0,
    end - start,
    start,
  )
  // A rewrite would drop what is missing for good.
  if (bytesRead < end - start) throw new Error('历史文件读取不完整')
  // Files from elsewhere may end their lines with these. Inside a JSON text they are always escaped.
  for (let at = block.indexOf(CARRIAGE_RETURN); at >= 0; at = block.indexOf(CARRIAGE_RETURN, at + 1)) {
    block[at] = LINE_FEED
  }
  return block
}

/** Not `node:readline`: it also splits at U+2028 and U+2029, which stand in JSON texts as they are. */
function splitLines(bytes: Buffer, firstByte: number): PlacedLine[] {
  const lines: PlacedLine[] = []
  for (let start = 0; start < bytes.length; ) {
    const feed = bytes.indexOf(LINE_FEED, start)
    const end = feed < 0 ? bytes.length : feed
    const line = bytes.subarray(start, end)
    if (line.some((byte) => byte > SPACE)) {
      lines.push({ start: firstByte + start, end: firstByte + end, bytes: line })
    }
    start = end + 1
  }
  return lines
}

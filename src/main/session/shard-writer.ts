import { appendFile, open, truncate } from 'node:fs/promises'
import path from 'node:path'
import { syncToDisk } from '#main/base/durable-files.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { getNextShard, type Shard, summarize, type WriteSummary, writeManifest } from './history-shards.ts'

/** Only a single longer line makes a larger shard. */
export const SESSION_SHARD_TARGET_BYTES = 80 * 1024 * 1024

const WRITE_BLOCK_BYTES = 4 * 1024 * 1024

function formatLine(message: SessionMessage): Buffer {
  return Buffer.from(`${JSON.stringify(message)}\n`)
}

/** The shard that takes the line: the last one, or a new one when that is full. */
function selectShard(shards: Shard[], line: Buffer): Shard {
  const last = shards.at(-1)
  if (last && (last.size === 0 || last.size + line.length <= SESSION_SHARD_TARGET_BYTES)) return last
  const next = getNextShard(shards)
  shards.push(next)
  return next
}

function countLine(shard: Shard, line: Buffer): void {
  if (shard.size === 0 || shard.messageCount > 0) shard.messageCount++
  shard.size += line.length
}

/** The message is on disk, and part of the history, once this has ended. After a failure it is neither. */
export async function appendLine(folder: string, shards: Shard[], message: SessionMessage): Promise<void> {
  const line = formatLine(message)
  const previous = shards.at(-1)
  const shard = selectShard(shards, line)
  const isNew = shard !== previous
  const file = path.join(folder, shard.name)
  const { size } = shard
  try {
    await appendFile(file, line, { flush: true })
    countLine(shard, line)
    await writeManifest(folder, shards)
    if (isNew) await syncToDisk(folder)
  } catch (error) {
    await truncate(file, size).catch(() => {})
    throw error
  }
}

/** Collects the lines of one shard of a new folder into large blocks. */
class ShardWriter {
  readonly #file: string
  #lines: Buffer[] = []
  #bytes = 0

  constructor(folder: string, { name }: Shard) {
    this.#file = path.join(folder, name)
  }

  async write(line: Buffer): Promise<void> {
    this.#lines.push(line)
    this.#bytes += line.length
    if (this.#bytes > WRITE_BLOCK_BYTES) await this.#append(false)
  }

  /** All of the shard is on disk once this has ended. */
  async end(): Promise<void> {
    await this.#append(true)
  }

  async #append(flush: boolean): Promise<void> {
    await appendFile(this.#file, Buffer.concat(this.#lines), { flush })
    this.#lines = []
    this.#bytes = 0
  }
}

/** Fills a new folder. */
export async function writeHistory(
  folder: string,
  messages: AsyncIterable<SessionMessage>,
): Promise<WriteSummary> {
  const shards: Shard[] = []
  let writer: ShardWriter | undefined
  for await (const message of messages) {
    const line = formatLine(message)
    const previous = shards.at(-1)
    const shard = selectShard(shards, line)
    if (shard !== previous) {
      await writer?.end()
      writer = new ShardWriter(folder, shard)
    }
    countLine(shard, line)
    await writer?.write(line)
  }
  await writer?.end()
  await writeManifest(folder, shards)
  return summarize(shards)
}

/** A line that the next version of its shard has in another form, or not at all. */
export interface LineEdit {
  start: number
  end: number
  message?: SessionMessage
}

/** Copies a shard but for some lines, which are given in order. Answers the copy's entry in the manifest. */
export async function copyShard(
  source: string,
  target: string,
  shard: Shard,
  edits: LineEdit[],
  signal?: AbortSignal,
): Promise<Shard> {
  const copy = { ...shard, size: 0 }
  await using reader = await open(path.join(source, shard.name))
  await using writer = await open(path.join(target, shard.name), 'wx')
  const write = async (bytes: Buffer) => {
    signal?.throwIfAborted()
    for (let written = 0; written < bytes.length; ) {
      written += (await writer.write(bytes, written)).bytesWritten
    }
    copy.size += bytes.length
  }
  const block = Buffer.allocUnsafe(WRITE_BLOCK_BYTES)
  const copyBytes = async (start: number, end: number) => {
    for (let position = start; position < end; ) {
      const { bytesRead } = await reader.read(block, 0, Math.min(block.length, end - position), position)
      if (bytesRead === 0) throw new Error('历史文件读取不完整')
      await write(block.subarray(0, bytesRead))
      position += bytesRead
    }
  }

  let position = 0
  for (const { start, end, message } of edits) {
    await copyBytes(position, start)
    if (message) await write(formatLine(message))
    else if (copy.messageCount > 0) copy.messageCount--
    // With its line feed.
    position = end + 1
  }
  await copyBytes(position, shard.size)
  await writer.sync()
  return copy
}

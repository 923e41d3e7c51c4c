import { statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { replaceFile } from '#main/base/durable-files.ts'
import { safeReadFile } from '#main/base/files.ts'
import { parseLine, readLines, readLinesBackward, readMessages } from '#main/base/history-lines.ts'
import type { SessionMessage } from '#main/base/session-message.ts'

const SHARD_NAME = /^shard-\d{6}\.jsonl$/
const MANIFEST_VERSION = 1
const MANIFEST_FORMAT = 'korvane-session-shards'

/** One file of a history. */
export interface Shard {
  name: string
  size: number
  /** 0 also when the lines of a shard haven't been counted. */
  messageCount: number
}

export interface WriteSummary {
  messageCount: number
  shardCount: number
  bytes: number
}

export function getManifestFile(folder: string): string {
  return path.join(folder, 'manifest.json')
}

/** Nothing when the manifest is missing or wrong: the shards themselves then tell what there is. */
export function readManifest(folder: string): Shard[] | undefined {
  try {
    const { version, format, shards } = JSON.parse(safeReadFile(getManifestFile(folder)))
    return version === MANIFEST_VERSION && format === MANIFEST_FORMAT && areShards(shards)
      ? shards
      : undefined
  } catch {
    return undefined
  }
}

function areShards(value: unknown): value is Shard[] {
  const isCount = (count: unknown) => Number.isSafeInteger(count) && Number(count) >= 0
  return (
    Array.isArray(value) &&
    value.every(
      ({ name, size, messageCount }: Shard, index) =>
        SHARD_NAME.test(name) &&
        isCount(size) &&
        isCount(messageCount) &&
        (index === 0 || name > value[index - 1].name),
    )
  )
}

export async function writeManifest(folder: string, shards: Shard[]): Promise<void> {
  const manifest = {
    version: MANIFEST_VERSION,
    format: MANIFEST_FORMAT,
    shards: shards.map(({ name, size, messageCount }) => ({ name, size, messageCount })),
    updatedAt: Date.now(),
  }
  await replaceFile(getManifestFile(folder), JSON.stringify(manifest, null, 2))
}

/** The shards that lie in a folder, whatever its manifest says. */
export async function findShards(folder: string): Promise<Shard[]> {
  if (!statSync(folder, { throwIfNoEntry: false })) return []
  const entries = await readdir(folder, { withFileTypes: true })
  const names = entries.filter((entry) => entry.isFile()).map((entry) => entry.name)
  const shards = names
    .filter((name) => SHARD_NAME.test(name))
    .map((name) => ({ name, size: 0, messageCount: 0 }))
  return measureShards(
    folder,
    shards.sort((a, b) => (a.name < b.name ? -1 : 1)),
  )
}

/** The listed shards that have a file, and the next ones: a manifest from elsewhere may end before they do. */
export function measureShards(folder: string, listed: Shard[]): Shard[] {
  const shards = listed.flatMap((shard) => measureShard(folder, shard) ?? [])
  let next = measureShard(folder, getNextShard(shards))
  while (next) {
    shards.push(next)
    next = measureShard(folder, getNextShard(shards))
  }
  return shards
}

/** A count is kept only while the size is the one it was taken at. */
function measureShard(folder: string, { name, size: knownSize, messageCount }: Shard): Shard | undefined {
  const size = statSync(path.join(folder, name), { throwIfNoEntry: false })?.size
  return size === undefined ? undefined : { name, size, messageCount: size === knownSize ? messageCount : 0 }
}

export function getNextShard(shards: Shard[]): Shard {
  const number = Number(shards.at(-1)?.name.slice(6, 12) ?? 0) + 1
  return { name: `shard-${String(number).padStart(6, '0')}.jsonl`, size: 0, messageCount: 0 }
}

/** Completes the counts that aren't known. */
export async function countLines(folder: string, shards: Shard[]): Promise<Shard[]> {
  const counted: Shard[] = []
  for (const shard of shards) {
    let { messageCount } = shard
    if (messageCount === 0) for await (const _line of readLines(path.join(folder, shard.name))) messageCount++
    counted.push({ ...shard, messageCount })
  }
  return counted
}

/** Every line as it is stored, damaged ones too. */
export async function* readHistoryLines(folder: string, shards: Shard[]): AsyncGenerator<Buffer> {
  for (const { name } of shards) yield* readLines(path.join(folder, name))
}

export async function* readHistory(folder: string, shards: Shard[]): AsyncGenerator<SessionMessage> {
  for (const { name } of shards) yield* readMessages(path.join(folder, name))
}

/** From the newest message to the oldest. */
export async function* readHistoryBackward(folder: string, shards: Shard[]): AsyncGenerator<SessionMessage> {
  for (const { name } of shards.toReversed()) {
    for await (const line of readLinesBackward(path.join(folder, name))) {
      const message = parseLine(line)
      if (message) yield message
    }
  }
}

export function summarize(shards: Shard[]): WriteSummary {
  return {
    messageCount: shards.reduce((sum, { messageCount }) => sum + messageCount, 0),
    shardCount: shards.length,
    bytes: getTotalSize(shards),
  }
}

export function getTotalSize(shards: Shard[]): number {
  return shards.reduce((sum, { size }) => sum + size, 0)
}

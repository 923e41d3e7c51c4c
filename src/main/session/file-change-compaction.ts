import { stat } from 'node:fs/promises'
import path from 'node:path'
import { parseLine, readLineAt, readPlacedLines } from '#main/base/history-lines.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { compactFileChangeLocations, getStepFileChanges, withFileChanges } from '#shared/file-change.ts'
import type { FileChange } from '#types/file-change.ts'
import { rewriteShards } from './history-rewrites.ts'
import type { Shard } from './history-shards.ts'
import type { LineEdit } from './shard-writer.ts'

/** A line with file changes. */
interface ChangeRecord {
  start: number
  end: number
  /** The changed files, once for each change. */
  files: string[]
}

/** The records of a shard, as far as it has been read. */
interface ShardRecords {
  inode: number
  createdAt: number
  size: number
  records: ChangeRecord[]
}

/** What is known of the shards of one history, by their names. */
export type KnownRecords = Map<string, ShardRecords>

/**
 * Leaves one cumulative change for each file, on the answer that changed it last. Only the shards with several changes
 * of one file are written anew. Fails with the signal.
 */
export async function compactFileChanges(
  folder: string,
  shards: Shard[],
  known: KnownRecords,
  signal: AbortSignal,
): Promise<void> {
  const records: (ChangeRecord & { shard: Shard })[] = []
  for (const shard of shards) {
    signal.throwIfAborted()
    records.push(...(await findRecords(folder, shard, known)).map((record) => ({ ...record, shard })))
  }
  const repeated = findRepeated(records.flatMap(({ files }) => files))
  if (repeated.size === 0) return

  const lines: { shard: Shard; start: number; end: number; message: SessionMessage }[] = []
  for (const { shard, start, end, files } of records) {
    if (!files.some((file) => repeated.has(file))) continue
    const message = parseLine(await readLineAt(path.join(folder, shard.name), { start, end }))
    if (!message || String(findChangedFiles(message)) !== String(files)) {
      // Not every file system tells a new file from the old one whose place on the disk it took.
      known.clear()
      throw new Error(`历史分片已被替换: ${shard.name}`)
    }
    lines.push({ shard, start, end, message })
  }
  const compacted = compactFileChangeLocations(
    lines.flatMap(({ message }, messageIndex) =>
      findFileChanges(message).map((change) => ({ ...change, messageIndex })),
    ),
  )
  const edits = new Map<Shard, LineEdit[]>()
  for (const [index, { shard, start, end, message }] of lines.entries()) {
    const edit = { start, end, message: replaceFileChanges(message, compacted.get(index)) }
    edits.set(shard, [...(edits.get(shard) ?? []), edit])
  }
  await rewriteShards(folder, shards, edits, signal)
}

/** Reads only what was added to the shard since the last time. */
async function findRecords(folder: string, { name }: Shard, known: KnownRecords): Promise<ChangeRecord[]> {
  const file = path.join(folder, name)
  const { ino: inode, birthtimeMs: createdAt, size } = await stat(file)
  const previous = known.get(name)
  const hasGrown = previous?.inode === inode && previous.createdAt === createdAt && previous.size <= size
  const records = hasGrown ? [...previous.records] : []
  for await (const { start, end, bytes } of readPlacedLines(file, hasGrown ? previous.size : 0)) {
    // Most lines hold no change, and finding that out is much cheaper than parsing them.
    const message = bytes.includes('"fileChange') ? parseLine(bytes) : undefined
    const files = message ? findChangedFiles(message) : []
    if (files.length > 0) records.push({ start, end, files })
  }
  known.set(name, { inode, createdAt, size, records })
  return records
}

function findRepeated(files: string[]): Set<string> {
  const once = new Set<string>()
  const repeated = new Set<string>()
  for (const file of files) (once.has(file) ? repeated : once).add(file)
  return repeated
}

function findFileChanges({
  executionSteps = [],
}: SessionMessage): { change: FileChange; stepIndex: number }[] {
  return executionSteps.flatMap((step, stepIndex) =>
    getStepFileChanges(step).map((change) => ({ change, stepIndex })),
  )
}

function findChangedFiles(message: SessionMessage): string[] {
  return findFileChanges(message).map(({ change }) => change.filePath)
}

function replaceFileChanges(
  message: SessionMessage,
  changesOfSteps?: Map<number, FileChange[]>,
): SessionMessage {
  const executionSteps = message.executionSteps?.map((step, stepIndex) =>
    withFileChanges(step, changesOfSteps?.get(stepIndex)),
  )
  return { ...message, executionSteps }
}

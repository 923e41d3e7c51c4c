/*
 * Changes, imports and exports whole session histories, which consist of shards and a manifest.
 * Changes and imports are written to a sibling folder lent by withSibling and then put in the
 * history's place, so the current version stays untouched until the new one is complete. Deleting
 * a round edits only the shards concerned when the lines carry their numbers, and otherwise writes
 * the whole history anew. An export goes straight to its destination.
 */
import { copyFile, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { copyFileIfExists, linkOrCopyFile, syncToDisk } from '#main/base/durable-files.ts'
import { readLines, readMessages, readPlacedLines } from '#main/base/history-lines.ts'
import { putInPlace, withSibling } from './history-folder.ts'
import {
  countLines,
  findShards,
  measureShards,
  readHistory,
  readHistoryLines,
  type Shard,
  summarize,
  type WriteSummary,
  writeManifest,
} from './history-shards.ts'
import { areRoundsAscending, numberRounds, orderRounds, readRound } from './round-numbers.ts'
import { copyShard, type LineEdit, writeHistory } from './shard-writer.ts'
import { getTurnCountFile } from './turn-count.ts'

/** Answers how many lines were removed. */
export async function deleteRound(folder: string, shards: Shard[], roundN: number): Promise<number> {
  const removed = new Map<Shard, LineEdit[]>()
  for (const shard of await findShardsOfRound(folder, shards, roundN)) {
    const lines = await findLinesOfRound(folder, shard, roundN)
    // Nothing has been written yet, so the lines found in earlier shards can simply be dropped.
    if (!lines) return deleteInferredRound(folder, shards, roundN)
    if (lines.length > 0) removed.set(shard, lines)
  }
  if (removed.size > 0) await rewriteShards(folder, shards, removed)
  return [...removed.values()].flat().length
}

/** Rounds ascend, though an answer may stand behind the next question: few shards can hold lines of one round. */
async function findShardsOfRound(folder: string, shards: Shard[], roundN: number): Promise<Shard[]> {
  const firstRounds = await Promise.all(shards.map((shard) => readFirstRound(folder, shard)))
  return shards.filter((_, index) => {
    // The round that a shard starts with and the one that the next shard starts with. A missing
    // number falls back to 0 or infinity, so it does not exclude the shard. If shards start with
    // rounds 1, 5 and 9, round 7 is sought only in the second, but round 4 in the first two, as
    // its answer may stand behind question 5.
    const [first = 0, next = Number.POSITIVE_INFINITY] = firstRounds.slice(index)
    return first - 1 <= roundN && next + 1 >= roundN
  })
}

async function readFirstRound(folder: string, { name }: Shard): Promise<number | undefined> {
  for await (const line of readLines(path.join(folder, name))) {
    const round = readRound(line)
    // A line without its number ends the search as well, with undefined, and only lines of round 0
    // are passed over.
    if (round !== 0) return round
  }
  return undefined
}

/** Nothing when questions lack their numbers. */
async function findLinesOfRound(
  folder: string,
  { name }: Shard,
  roundN: number,
): Promise<LineEdit[] | undefined> {
  const lines: LineEdit[] = []
  for await (const { start, end, bytes } of readPlacedLines(path.join(folder, name))) {
    const round = readRound(bytes)
    if (round === undefined) return undefined
    // A place without a message marks the line for removal.
    if (round === roundN) lines.push({ start, end })
  }
  return lines
}

/** For histories whose lines lack their numbers. They have them afterwards. */
async function deleteInferredRound(folder: string, shards: Shard[], roundN: number): Promise<number> {
  let removed = 0
  async function* readOtherRounds() {
    // The numbers are given before the round is left out, so the others keep theirs: without round
    // 2 of three, rounds 1 and 3 remain.
    for await (const message of numberRounds(readHistory(folder, shards))) {
      if (message.roundN === roundN) removed++
      else yield message
    }
  }
  await withSibling(folder, 'rewrite', async (sibling) => {
    await writeHistory(sibling, readOtherRounds())
    // The count is final only now, as writeHistory draws the messages through the generator. When
    // it is 0 the sibling is dropped and the history stays as it was.
    if (removed > 0) await replaceHistory(folder, sibling)
  })
  return removed
}

/** Writes a version of the history in which some lines differ. Only the shards that hold them are copied. */
export async function rewriteShards(
  folder: string,
  shards: Shard[],
  edits: Map<Shard, LineEdit[]>,
  signal?: AbortSignal,
): Promise<void> {
  await withSibling(folder, 'rewrite', async (sibling) => {
    const written: Shard[] = []
    for (const shard of shards) {
      const file = path.join(sibling, shard.name)
      const editsOfShard = edits.get(shard)
      if (!editsOfShard) {
        await linkOrCopyFile(path.join(folder, shard.name), file)
        written.push(shard)
        continue
      }
      const copy = await copyShard(folder, sibling, shard, editsOfShard, signal)
      // A shard that lost all its lines must be neither in the folder nor in the manifest.
      if (copy.size > 0) written.push(copy)
      else await rm(file)
    }
    // Comes after all shards, because a sibling with a manifest is taken for a whole version when
    // a history is recovered.
    await writeManifest(sibling, written)
    await replaceHistory(folder, sibling)
  })
}

async function replaceHistory(folder: string, sibling: string): Promise<void> {
  // The turn count is not part of the shards, so it would be lost with the old folder if it were
  // not copied first.
  await copyFileIfExists(getTurnCountFile(folder), getTurnCountFile(sibling))
  await putInPlace(sibling, folder)
}

export async function importFolder(folder: string, source: string): Promise<WriteSummary> {
  const shards = await findShards(source)
  if (shards.length === 0) throw new Error('无效的 Session 目录：缺少历史分片')
  // Ascending rounds allow the shards to be copied unchanged. Otherwise the messages are read, put
  // in order and written as new shards.
  const isAscending = await areRoundsAscending(readHistoryLines(source, shards))
  return withSibling(folder, 'importing', async (sibling) => {
    const summary = await (isAscending ? copyHistory : copyHistoryInOrder)(source, shards, sibling)
    await putInPlace(sibling, folder)
    return summary
  })
}

async function copyHistoryInOrder(source: string, shards: Shard[], target: string): Promise<WriteSummary> {
  await copyFileIfExists(getTurnCountFile(source), getTurnCountFile(target))
  return writeHistory(target, orderRounds(readHistory(source, shards)))
}

export async function importFile(folder: string, source: string): Promise<WriteSummary> {
  return withSibling(folder, 'importing', async (sibling) => {
    const summary = await writeHistory(sibling, orderRounds(readMessages(source)))
    await putInPlace(sibling, folder)
    return summary
  })
}

/** Replaces whatever lies at the destination, which is gone after a failure. */
export async function exportFolder(folder: string, shards: Shard[], destination: string): Promise<void> {
  // Old shards must not mix with the exported ones. The destination must therefore not be the
  // history's own folder or one above it.
  await rm(destination, { recursive: true, force: true })
  try {
    await copyHistory(folder, shards, destination)
  } catch (error) {
    // A failed clean-up is ignored so that the caller gets the error that broke off the export.
    await rm(destination, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** Copies the shards as they are, with the turn count when there is one. */
export async function copyHistory(source: string, shards: Shard[], target: string): Promise<WriteSummary> {
  await mkdir(target, { recursive: true })
  for (const { name } of shards) {
    await copyFile(path.join(source, name), path.join(target, name))
    // Each copy is brought to the disk before the manifest that vouches for it is written.
    await syncToDisk(path.join(target, name))
  }
  await copyFileIfExists(getTurnCountFile(source), getTurnCountFile(target))
  // Sizes and line counts are taken from the copies, so the manifest describes what really lies in
  // the target.
  const copies = await countLines(target, measureShards(target, shards))
  await writeManifest(target, copies)
  return summarize(copies)
}

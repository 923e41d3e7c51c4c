import { copyFile, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { copyFileIfExists, syncToDisk } from '#main/base/durable-files.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import {
  compactFileChangeLocations,
  type FileChangeLocation,
  getStepFileChanges,
  withFileChanges,
} from '#shared/file-change.ts'
import type { FileChange } from '#types/file-change.ts'
import { putInPlace, withSibling } from './history-folder.ts'
import { parseLine, readMessages } from './history-lines.ts'
import {
  appendLine,
  countLines,
  findShards,
  measureShards,
  readHistory,
  readHistoryLines,
  type Shard,
  summarize,
  type WriteSummary,
  writeHistory,
  writeManifest,
} from './history-shards.ts'
import { numberRounds } from './round-numbers.ts'
import { getTurnCountFile } from './turn-count.ts'

/** Adds an answer that changed files. Afterwards the history holds one cumulative change per file. */
export async function appendWithCompaction(
  folder: string,
  shards: Shard[],
  answer: SessionMessage,
): Promise<void> {
  try {
    await rewriteWithAnswer(folder, shards, answer)
  } catch (error) {
    // The file changes of a history from elsewhere may make no sense. The answer must not be lost for that.
    if (!(error instanceof TypeError)) throw error
    await appendLine(folder, shards, answer)
  }
}

async function rewriteWithAnswer(folder: string, shards: Shard[], answer: SessionMessage): Promise<void> {
  const changes: FileChangeLocation[] = []
  let lineCount = 0
  for await (const line of readHistoryLines(folder, shards)) {
    // Most lines hold no change, and finding that out is much cheaper than parsing them.
    const message = line.includes('"fileChange') ? parseLine(line) : undefined
    if (message) changes.push(...findFileChanges(message, lineCount))
    lineCount++
  }
  changes.push(...findFileChanges(answer, lineCount))
  const compacted = compactFileChangeLocations(changes)

  async function* writeCompacted() {
    let index = 0
    for await (const line of readHistoryLines(folder, shards)) {
      const message = parseLine(line)
      if (message) yield replaceFileChanges(message, compacted.get(index))
      index++
    }
    yield replaceFileChanges(answer, compacted.get(index))
  }
  await withSibling(folder, 'rewrite', async (sibling) => {
    await writeHistory(sibling, writeCompacted())
    await copyFileIfExists(getTurnCountFile(folder), getTurnCountFile(sibling))
    await putInPlace(sibling, folder)
  })
}

function findFileChanges(
  { executionSteps = [] }: SessionMessage,
  messageIndex: number,
): FileChangeLocation[] {
  return executionSteps.flatMap((step, stepIndex) =>
    getStepFileChanges(step).map((change) => ({ change, messageIndex, stepIndex })),
  )
}

function replaceFileChanges(
  message: SessionMessage,
  changesOfSteps?: Map<number, FileChange[]>,
): SessionMessage {
  if (!message.executionSteps) return message
  const executionSteps = message.executionSteps.map((step, stepIndex) =>
    withFileChanges(step, changesOfSteps?.get(stepIndex)),
  )
  return { ...message, executionSteps }
}

/** Answers how many lines were removed. */
export async function deleteRound(folder: string, shards: Shard[], roundN: number): Promise<number> {
  let removed = 0
  async function* readOtherRounds() {
    for await (const message of numberRounds(readHistory(folder, shards))) {
      if (message.roundN === roundN) removed++
      else yield message
    }
  }
  await withSibling(folder, 'delete', async (sibling) => {
    await writeHistory(sibling, readOtherRounds())
    if (removed === 0) return
    await copyFileIfExists(getTurnCountFile(folder), getTurnCountFile(sibling))
    await putInPlace(sibling, folder)
  })
  return removed
}

export async function importFolder(folder: string, source: string): Promise<WriteSummary> {
  const shards = await findShards(source)
  if (shards.length === 0) throw new Error('无效的 Session 目录：缺少历史分片')
  return withSibling(folder, 'importing', async (sibling) => {
    const summary = await copyHistory(source, shards, sibling)
    await putInPlace(sibling, folder)
    return summary
  })
}

export async function importFile(folder: string, source: string): Promise<WriteSummary> {
  return withSibling(folder, 'importing', async (sibling) => {
    const summary = await writeHistory(sibling, numberRounds(readMessages(source)))
    await putInPlace(sibling, folder)
    return summary
  })
}

/** Replaces whatever lies at the destination, which is gone after a failure. */
export async function exportFolder(folder: string, shards: Shard[], destination: string): Promise<void> {
  await rm(destination, { recursive: true, force: true })
  try {
    await copyHistory(folder, shards, destination)
  } catch (error) {
    await rm(destination, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** Copies the shards as they are, with the turn count when there is one. */
export async function copyHistory(source: string, shards: Shard[], target: string): Promise<WriteSummary> {
  await mkdir(target, { recursive: true })
  for (const { name } of shards) {
    await copyFile(path.join(source, name), path.join(target, name))
    await syncToDisk(path.join(target, name))
  }
  await copyFileIfExists(getTurnCountFile(source), getTurnCountFile(target))
  const copies = await countLines(target, measureShards(target, shards))
  await writeManifest(target, copies)
  return summarize(copies)
}

import { statSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { isDirectory, isFile } from '#main/base/files.ts'
import { readMessages, repairLastLine } from '#main/base/history-lines.ts'
import { sendLoadingStatus } from '#main/utils/loading-status.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { findSiblingsOf, isInRewrite, putInPlace, recoverFolder, withSibling } from './history-folder.ts'
import { findShards, measureShards, readManifest, type Shard, writeManifest } from './history-shards.ts'
import { orderRounds } from './round-numbers.ts'
import { writeHistory } from './shard-writer.ts'
import { getTurnCountFile } from './turn-count.ts'

const logger = createLogger('SessionStore')

/** Converting a larger file takes a moment, of which the page is told. */
const LARGE_LEGACY_HISTORY_BYTES = 5 * 1024 * 1024

export interface TabHistoryPaths {
  tabId: string
  folder: string
  /** Older versions kept the whole history in one file, and the turn count beside it. */
  legacyHistory: string
  legacyTurnCount: string
}

export function getTabHistoryPaths(sessionDir: string, tabId: string): TabHistoryPaths {
  // Callers outside the host name tabs too, and the id becomes part of a path.
  if (!tabId || tabId === '.' || tabId === '..' || ['/', '\\', '\0'].some((part) => tabId.includes(part))) {
    throw new Error(`无效的会话 ID: ${JSON.stringify(tabId)}`)
  }
  return {
    tabId,
    folder: path.join(sessionDir, `${tabId}.session`),
    legacyHistory: path.join(sessionDir, `${tabId}.jsonl`),
    legacyTurnCount: path.join(sessionDir, `${tabId}.turn-count.json`),
  }
}

/** Repairs what a crash left unfinished, converts what an older version left, and answers the history's shards. */
export async function openTabHistory(paths: TabHistoryPaths): Promise<Shard[]> {
  const { folder, legacyTurnCount } = paths
  const listed = readManifest(folder) ?? (await restoreManifest(paths))

  const turnCount = getTurnCountFile(folder)
  if (isFile(legacyTurnCount) && !isFile(turnCount)) await rename(legacyTurnCount, turnCount)

  const last = measureShards(folder, listed).at(-1)
  if (last) await repairLastLine(path.join(folder, last.name))
  return measureShards(folder, listed)
}

/** Nothing for a tab without a history, which then gets no folder: it may have been closed. */
export async function openExistingHistory(paths: TabHistoryPaths): Promise<Shard[] | undefined> {
  const { folder, legacyHistory } = paths
  const exists = isDirectory(folder) || isFile(legacyHistory) || (await findSiblingsOf(folder)).length > 0
  return exists ? openTabHistory(paths) : undefined
}

/**
 * Reads a history while its next version is being written, which takes a while with a large one. Answers nothing when
 * there is no whole one, or no longer.
 */
export async function readDuringRewrite<T>(
  folder: string,
  task: (folder: string, shards: Shard[]) => Promise<T>,
): Promise<{ result: T } | undefined> {
  const listed = isInRewrite(folder) && readManifest(folder)
  if (!listed) return undefined
  try {
    const { ino } = statSync(folder)
    const result = await task(folder, measureShards(folder, listed))
    return statSync(folder).ino === ino ? { result } : undefined
  } catch {
    return undefined
  }
}

async function restoreManifest(paths: TabHistoryPaths): Promise<Shard[]> {
  const { folder, legacyHistory } = paths
  await mkdir(folder, { recursive: true })
  const isEmpty = (await findShards(folder)).length === 0
  if (isEmpty && !(await recoverFolder(folder)) && isFile(legacyHistory)) await convertLegacyHistory(paths)

  const restored = readManifest(folder)
  if (restored) return restored
  const shards = await findShards(folder)
  if (shards.length > 0) await writeManifest(folder, shards)
  return shards
}

async function convertLegacyHistory({ tabId, folder, legacyHistory }: TabHistoryPaths): Promise<void> {
  const isLarge = statSync(legacyHistory).size >= LARGE_LEGACY_HISTORY_BYTES
  if (isLarge) sendLoadingStatus('migrating-history', tabId, '历史记录新格式转换中')
  try {
    await withSibling(folder, 'migrating', async (sibling) => {
      const { shardCount } = await writeHistory(sibling, orderRounds(readMessages(legacyHistory)))
      await putInPlace(sibling, folder)
      logger.info(`✅ 旧历史已流式迁移: ${legacyHistory} → ${folder}（${shardCount} 个分片）`)
    })
  } finally {
    if (isLarge) sendLoadingStatus('processing', tabId)
  }
  await rm(legacyHistory).catch(() => {})
}

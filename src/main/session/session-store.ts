import { copyFile, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { Readable, type Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { PRIVATE_FOLDER } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { getErrorMessage, isAbortError } from '#shared/utils/errors.ts'
import { generateMessageId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { compactFileChanges, type KnownRecords } from './file-change-compaction.ts'
import { withFolderLock } from './folder-lock.ts'
import { findSiblings, removeHistoryFolder, removeLeftovers } from './history-folder.ts'
import { copyHistory, deleteRound, exportFolder, importFile, importFolder } from './history-rewrites.ts'
import {
  countLines,
  getManifestFile,
  getTotalSize,
  readHistory,
  readHistoryLines,
  type Shard,
  summarize,
  type WriteSummary,
} from './history-shards.ts'
import { type RoundSelection, readRecentRounds } from './recent-rounds.ts'
import { findHighestRound, numberRounds } from './round-numbers.ts'
import { appendLine } from './shard-writer.ts'
import {
  getTabHistoryPaths,
  openExistingHistory,
  openTabHistory,
  readDuringRewrite,
  type TabHistoryPaths,
} from './tab-history.ts'
import { getTurnCountFile, readTurnCount, writeTurnCount } from './turn-count.ts'

const logger = createLogger('SessionStore')

/** A compaction that stepped aside is tried again after this time. */
const COMPACTION_DELAY = 1000

/** What a history is written to, such as an HTTP response. */
export type HistoryOutput = Writable & { setHeader?(name: string, value: string): unknown }

/** The conversation histories of all tabs: a folder for each, whose operations run one at a time. */
export class SessionStore {
  readonly #sessionDir: string
  /** The tabs whose file changes are being compacted, or will be. */
  readonly #compactions = new Set<string>()
  /** By tab. Spares a compaction reading the whole history. */
  readonly #changeRecords = new Map<string, KnownRecords>()

  constructor(sessionDir: string) {
    this.#sessionDir = expandUserPath(sessionDir)
  }

  async initialize(): Promise<void> {
    try {
      await mkdir(this.#sessionDir, { recursive: true, mode: PRIVATE_FOLDER })
    } catch (error) {
      logger.error('❌ 初始化 session 目录失败:', getErrorMessage(error))
      throw error
    }
    // Large ones take a while, and the histories can be used meanwhile.
    void this.#removeLeftovers()
  }

  /** What broken-off rewrites left behind may hold texts that were deleted. */
  async #removeLeftovers(): Promise<void> {
    try {
      const folders = new Set((await findSiblings(this.#sessionDir)).map(({ folder }) => folder))
      for (const folder of folders)
        await this.#withHistory(path.basename(folder, '.session'), removeLeftovers)
    } catch (error) {
      logger.warn('⚠️ 清理未完成的历史改写失败:', getErrorMessage(error))
    }
  }

  getSessionStoragePath(tabId: string): string {
    return this.#getPaths(tabId).folder
  }

  /** Shown to the agent as the place of its history. */
  getSessionFilePath(tabId: string): string {
    return this.getSessionStoragePath(tabId)
  }

  getManifestPath(tabId: string): string {
    return getManifestFile(this.getSessionStoragePath(tabId))
  }

  getTurnCountFilePath(tabId: string): string {
    return getTurnCountFile(this.getSessionStoragePath(tabId))
  }

  getLegacySessionFilePath(tabId: string): string {
    return this.#getPaths(tabId).legacyHistory
  }

  getLegacyTurnCountFilePath(tabId: string): string {
    return this.#getPaths(tabId).legacyTurnCount
  }

  #getPaths(tabId: string): TabHistoryPaths {
    return getTabHistoryPaths(this.#sessionDir, tabId)
  }

  async withTabLock<T>(tabId: string, task: () => Promise<T>): Promise<T> {
    return withFolderLock(this.getSessionStoragePath(tabId), task)
  }

  /** Takes the locks in the order of the ids, so that two such tasks never wait for each other. */
  async withTabLocks<T>(tabIds: string[], task: () => Promise<T>): Promise<T> {
    const [first, ...others] = [...new Set(tabIds)].sort()
    return first === undefined ? task() : this.withTabLock(first, () => this.withTabLocks(others, task))
  }

  async #withHistory<T>(tabId: string, task: (folder: string, shards: Shard[]) => Promise<T>): Promise<T> {
    const paths = this.#getPaths(tabId)
    return withFolderLock(paths.folder, async () => task(paths.folder, await openTabHistory(paths)))
  }

  /** For what must not make a history anew that was removed meanwhile. */
  async #withExistingHistory<T>(
    tabId: string,
    task: (folder: string, shards: Shard[], awaited: AbortSignal) => Promise<T>,
  ): Promise<T | undefined> {
    const paths = this.#getPaths(tabId)
    return withFolderLock(paths.folder, async (awaited) => {
      const shards = await openExistingHistory(paths)
      return shards && task(paths.folder, shards, awaited)
    })
  }

  /** For tasks that change nothing. */
  async #readHistory<T>(tabId: string, task: (folder: string, shards: Shard[]) => Promise<T>): Promise<T> {
    const paths = this.#getPaths(tabId)
    const { folder } = paths
    const read = await readDuringRewrite(folder, task)
    if (read) return read.result
    return withFolderLock(folder, async () => task(folder, (await openExistingHistory(paths)) ?? []))
  }

  async ensureStorage(tabId: string): Promise<void> {
    await this.#withHistory(tabId, async () => {})
  }

  /** The message is on disk once this has ended. Answers it as it was stored, with its id and its round. */
  async appendMessage(tabId: string, message: SessionMessage): Promise<SessionMessage> {
    return logFailure('❌ 保存消息失败:', () =>
      this.#withHistory(tabId, (folder, shards) => saveMessage(folder, shards, message)),
    )
  }

  async appendMessages(tabId: string, messages: SessionMessage[]): Promise<void> {
    await logFailure('❌ 批量保存消息失败:', () =>
      this.#withHistory(tabId, async (folder, shards) => {
        for (const message of messages) await saveMessage(folder, shards, message)
      }),
    )
  }

  /** For an answer that changed files: the history keeps one cumulative record per file. */
  async appendAssistantMessageWithCompaction(
    tabId: string,
    message: SessionMessage,
  ): Promise<SessionMessage> {
    const saved = await this.appendMessage(tabId, message)
    void this.#compactFileChanges(tabId)
    return saved
  }

  /** Goes on behind the answers. A compaction that is broken off is made up for by the next one. */
  async #compactFileChanges(tabId: string): Promise<void> {
    if (this.#compactions.has(tabId)) return
    this.#compactions.add(tabId)
    try {
      while (!(await this.#tryCompaction(tabId))) await delay(COMPACTION_DELAY, undefined, { ref: false })
    } catch (error) {
      logger.error('❌ 压缩文件修改历史失败:', getErrorMessage(error))
    } finally {
      this.#compactions.delete(tabId)
    }
  }

  /** False when somebody has asked for the history meanwhile, perhaps to add another answer. */
  async #tryCompaction(tabId: string): Promise<boolean> {
    try {
      const isDone = await this.#withExistingHistory(tabId, async (folder, shards, awaited) => {
        const records = this.#changeRecords.get(tabId) ?? new Map()
        this.#changeRecords.set(tabId, records)
        await compactFileChanges(folder, shards, records, awaited)
        return !awaited.aborted
      })
      return isDone ?? true
    } catch (error) {
      if (isAbortError(error)) return false
      throw error
    }
  }

  /** The newest rounds, answered or not. */
  async loadRecentMessages(tabId: string, maxRounds = 100): Promise<SessionMessage[]> {
    return this.#loadRounds(tabId, { maxRounds, answeredOnly: false }, '❌ 加载最近消息失败:')
  }

  /** The newest answered rounds. */
  async loadContextMessages(tabId: string, maxRounds = 10): Promise<SessionMessage[]> {
    return this.#loadRounds(tabId, { maxRounds, answeredOnly: true }, '❌ 加载上下文消息失败:')
  }

  async #loadRounds(
    tabId: string,
    selection: RoundSelection,
    failureText: string,
  ): Promise<SessionMessage[]> {
    const maxRounds = Math.max(1, Math.trunc(selection.maxRounds))
    return logFailure(failureText, () =>
      this.#readHistory(tabId, (folder, shards) =>
        readRecentRounds(folder, shards, { ...selection, maxRounds }),
      ),
    ).catch(() => [])
  }

  /** 0 for an empty history. */
  async getTotalRounds(tabId: string): Promise<number> {
    return this.#readHistory(tabId, findHighestRound)
  }

  async getRoundN(tabId: string, roundN: number): Promise<SessionMessage[]> {
    return this.getRoundRange(tabId, roundN, roundN)
  }

  async getRoundRange(tabId: string, firstRound: number, lastRound: number): Promise<SessionMessage[]> {
    if (firstRound < 1 || lastRound < firstRound) return []
    return this.#readHistory(tabId, async (folder, shards) => {
      const messages: SessionMessage[] = []
      for await (const message of numberRounds(readHistory(folder, shards))) {
        const { role, roundN = 0 } = message
        if (role !== 'system' && roundN >= firstRound && roundN <= lastRound) messages.push(message)
      }
      return messages
    })
  }

  /** Writes the whole history, line by line. Answers how many lines there were. */
  async streamMessages(tabId: string, output: HistoryOutput): Promise<number> {
    return this.#withHistory(tabId, async (folder, shards) => {
      const { messageCount } = summarize(await countLines(folder, shards))
      output.setHeader?.('X-Message-Count', String(messageCount))
      async function* readTexts() {
        for await (const line of readHistoryLines(folder, shards)) yield `${line}\n`
      }
      // Fails as soon as the output has closed, however that came about; the history would stay locked otherwise.
      await pipeline(Readable.from(readTexts()), output, { end: false })
      return messageCount
    })
  }

  async getMessageCount(tabId: string): Promise<number> {
    return logFailure('❌ 获取消息数量失败:', () =>
      this.#readHistory(
        tabId,
        async (folder, shards) => summarize(await countLines(folder, shards)).messageCount,
      ),
    ).catch(() => 0)
  }

  /** In bytes. */
  async getSessionSize(tabId: string): Promise<number> {
    return this.#readHistory(tabId, async (_folder, shards) => getTotalSize(shards)).catch(() => 0)
  }

  async sessionExists(tabId: string): Promise<boolean> {
    return this.#readHistory(tabId, async (_folder, shards) => shards.length > 0)
  }

  async readTurnCount(tabId: string): Promise<number> {
    return this.#readHistory(tabId, readTurnCount).catch(() => 0)
  }

  async writeTurnCount(tabId: string, userTurns: number, allowPruneReset = false): Promise<void> {
    await this.#withExistingHistory(tabId, (folder) => writeTurnCount(folder, userTurns, allowPruneReset))
  }

  async importTurnCountFile(tabId: string, source: string): Promise<void> {
    await this.#withHistory(tabId, (folder) => copyFile(source, getTurnCountFile(folder)))
  }

  async clearRuntimeState(tabId: string): Promise<void> {
    await this.withTabLock(tabId, async () => {
      await rm(this.getTurnCountFilePath(tabId), { force: true }).catch(() => {})
      await rm(this.getLegacyTurnCountFilePath(tabId), { force: true }).catch(() => {})
    })
  }

  /** Answers how many lines were removed. */
  async deleteRound(tabId: string, roundN: number): Promise<number> {
    if (!Number.isInteger(roundN) || roundN < 1) throw new Error(`无效轮次: ${roundN}`)
    return this.#withHistory(tabId, (folder, shards) => deleteRound(folder, shards, roundN))
  }

  async clearSession(tabId: string): Promise<void> {
    await this.withTabLock(tabId, () => this.#removeHistory(tabId))
  }

  async #removeHistory(tabId: string): Promise<void> {
    this.#changeRecords.delete(tabId)
    // The older files first: they would be taken for the tab's history as soon as the folder is gone.
    await this.#removeLegacyFiles(tabId)
    await removeHistoryFolder(this.getSessionStoragePath(tabId))
  }

  async #removeLegacyFiles(tabId: string): Promise<void> {
    await rm(this.getLegacySessionFilePath(tabId), { force: true })
    await rm(this.getLegacyTurnCountFilePath(tabId), { force: true })
  }

  /** The target's history becomes the source's, or empty when there is none. */
  async copySession(sourceTabId: string, targetTabId: string): Promise<void> {
    if (sourceTabId === targetTabId) return
    const source = this.#getPaths(sourceTabId)
    const target = this.#getPaths(targetTabId)
    await this.withTabLocks([sourceTabId, targetTabId], async () => {
      const shards = await openTabHistory(source)
      await this.#removeHistory(targetTabId)
      if (shards.length > 0) await copyHistory(source.folder, shards, target.folder)
    })
  }

  /** False when the tab has no history; the destination is then left alone. */
  async exportSessionDirectory(tabId: string, destination: string): Promise<boolean> {
    return this.#withHistory(tabId, async (folder, shards) => {
      if (shards.length > 0) await exportFolder(folder, shards, destination)
      return shards.length > 0
    })
  }

  /** Replaces the tab's history by an exported one. */
  async importSessionDirectory(tabId: string, source: string): Promise<WriteSummary> {
    return this.#withHistory(tabId, async (folder) => {
      const summary = await importFolder(folder, source)
      await this.#removeLegacyFiles(tabId).catch(() => {})
      return summary
    })
  }

  /** Replaces the tab's history by the lines of a file. */
  async importHistoryFile(tabId: string, source: string): Promise<WriteSummary> {
    return this.#withHistory(tabId, async (folder) => {
      const summary = await importFile(folder, source)
      const { shardCount, messageCount } = summary
      logger.info(`✅ 导入历史并拆分完成: tabId=${tabId}, shards=${shardCount}, messages=${messageCount}`)
      return summary
    })
  }
}

async function saveMessage(
  folder: string,
  shards: Shard[],
  message: SessionMessage,
): Promise<SessionMessage> {
  const { id = generateMessageId(), ...fields } = message
  const saved: SessionMessage = { id, ...fields }
  if (saved.role !== 'system' && saved.roundN === undefined) {
    const highest = await findHighestRound(folder, shards)
    saved.roundN = saved.role === 'user' ? highest + 1 : Math.max(highest, 1)
  }
  await appendLine(folder, shards, saved)
  return saved
}

async function logFailure<T>(text: string, task: () => Promise<T>): Promise<T> {
  try {
    return await task()
  } catch (error) {
    logger.error(text, getErrorMessage(error))
    throw error
  }
}

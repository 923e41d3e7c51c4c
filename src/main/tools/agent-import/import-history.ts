/*
 * Moves the history of an unpacked package into the temporary folder and puts the project's new
 * path in place of the old one on the way. `prepareHistory` works out which of two layouts the
 * package has, a `session` folder of shards or a single `session.json`, and lists the copies to
 * make. `copyWithNewPath` then has a worker thread rewrite them, or merely renames them when there
 * is nothing to replace. Results go into the caller's `prepared` object step by step, so what was
 * made before a failure is still known there.
 */
import { mkdir, readdir, rename } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { copyFileIfExists } from '#main/base/durable-files.ts'
import { isDirectory, isFile } from '#main/base/files.ts'
import { type PackageWorkOptions, runPackageThread } from '#main/tools/agent-export/package-thread.ts'
import type { HistoryProjectPathReplacement } from '#types/operations/tabs.ts'
import type { HistoryTask } from './history-worker.ts'
import { createPathReplacements } from './project-path-replacement.ts'

const SILENCE = { maxSilence: 30_000, silenceText: '历史记录处理超时' }

/** Files that outlive the import, until the histories have taken them over. */
export interface PreparedHistory {
  /**
   * Filled for the sharded layout alone, while the next two belong to the single file. What the
   * package lacks stays as the caller set it.
   */
  _sessionSourcePath: string | null
  _historySourcePath: string | null
  _turnCountSourcePath: string | null
  historyProjectPathReplacement: HistoryProjectPathReplacement | null
}

/** Makes the history of an unpacked package ready for its new tab, in which the project lies elsewhere. */
export async function prepareHistory(
  unpacked: string,
  oldProjectPath: string | null,
  newProjectPath: string | null,
  prepared: PreparedHistory,
  work: PackageWorkOptions,
): Promise<void> {
  // The purpose keeps the names of one import apart, even within the same millisecond.
  const getTemporary = (purpose: string, extension: string) =>
    path.join(tmpdir(), `korvane-agent-${purpose}-${process.pid}-${Date.now()}${extension}`)
  const [shards, single] = [path.join(unpacked, 'session'), path.join(unpacked, 'session.json')]
  const files: HistoryTask['files'] = []
  if (isDirectory(shards)) {
    // The numbers have six digits, so plain text order is also numeric order: `shard-000002` comes
    // before `shard-000010`.
    const names = (await readdir(shards)).filter((name) => /^shard-\d{6}\.jsonl$/.test(name)).sort()
    if (names.length === 0) throw new Error('无效的 Agent 包：session 目录缺少历史分片')
    const folder = getTemporary('session', '.session')
    // Noted before the folder exists, so that the caller can find it even if a later step throws.
    prepared._sessionSourcePath = folder
    await mkdir(folder, { mode: 0o700 })
    files.push(...names.map((name) => ({ source: path.join(shards, name), target: path.join(folder, name) })))
    for (const name of ['manifest.json', 'turn-count.json']) {
      await copyFileIfExists(path.join(shards, name), path.join(folder, name))
    }
  } else {
    if (isFile(single)) {
      prepared._historySourcePath = getTemporary('history', '.jsonl')
      files.push({ source: single, target: prepared._historySourcePath })
    }
    const turnCount = path.join(unpacked, 'turn-count.json')
    if (isFile(turnCount)) {
      prepared._turnCountSourcePath = getTemporary('turn-count', '.json')
      await rename(turnCount, prepared._turnCountSourcePath)
    }
  }
  if (files.length > 0) {
    prepared.historyProjectPathReplacement = await copyWithNewPath(
      files,
      oldProjectPath,
      newProjectPath,
      work,
    )
  }
}

async function copyWithNewPath(
  files: HistoryTask['files'],
  oldProjectPath: string | null,
  newProjectPath: string | null,
  work: PackageWorkOptions,
): Promise<HistoryProjectPathReplacement> {
  // `/a/b` to `/c/d` yields two pairs, one with slashes and one with backslashes, as the third
  // would repeat the first. A missing path or two equal ones yield none.
  const pairs = oldProjectPath && newProjectPath ? createPathReplacements(oldProjectPath, newProjectPath) : []
  let counts: number[] = []
  if (newProjectPath && pairs.length > 0) {
    const task: HistoryTask = { files, pairs, newProjectPath }
    counts = await runPackageThread(new URL('./history-worker.ts', import.meta.url), task, SILENCE, work)
  } else {
    // Both lie in the temporary folder.
    for (const { source, target } of files) await rename(source, target)
  }
  const totalMatches = counts.reduce((sum, count) => sum + count, 0)
  // The first obstacle wins: without a new path, nothing is said about a missing old one.
  let skippedReason: string | null = null
  if (!newProjectPath) skippedReason = '未导入项目目录'
  else if (!oldProjectPath) skippedReason = '导出包缺少旧项目路径，请用新版重新导出后再导入测试'
  else if (totalMatches === 0) skippedReason = '旧项目路径未在历史记录中命中'
  return {
    oldProjectPath,
    newProjectPath,
    totalMatches,
    replaced: totalMatches > 0,
    skippedReason,
    pairs: pairs.map((pair, index) => ({ ...pair, matches: counts[index] ?? 0 })),
  }
}

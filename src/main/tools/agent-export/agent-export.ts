/*
 * Turns an agent's settings, skills, memory, history and project folder into one zip archive.
 * exportAgent makes a temporary staging folder, lets collectContents find the sources or write
 * them there, and hands their paths to a worker thread, which writes to a name ending in .part.
 * That file gets its final name once the thread has finished, so a half-written archive doesn't
 * show up under it. The staging folder must outlive the thread, which reads the manifest and the
 * history from it.
 */
import { mkdtemp, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { isDirectory, isFile } from '#main/base/files.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { getAllSkillPaths } from '#main/config/skill-paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getMemoryFilePath } from '#main/tools/memory-tool/memory-files.ts'
import { type AgentPackageManifest, replaceReservedCharacters, sanitizePathSegment } from './agent-package.ts'
import type { ExportTask } from './export-worker.ts'
import type { PackageContent } from './package-files.ts'
import { type PackageWorkOptions, runPackageThread } from './package-thread.ts'

/**
 * In milliseconds, and a limit on standstill rather than on the whole export: runPackageThread
 * looks every 250 ms and starts counting anew when bytes have moved, so this takes 120 checks in a
 * row without progress.
 */
const SILENCE = { maxSilence: 30_000, silenceText: '导出超时' }

export interface AgentExportOptions {
  name: string
  workPrompt?: string
  /**
   * One that can't be found fails the whole export.
   */
  skillNames?: string[]
  /** Whose memory, history and project folder are meant. */
  tabId?: string
  /**
   * Without a tabId, memory and history are quietly left out, whereas asking for the project
   * folder then throws.
   */
  includeMemory?: boolean
  includeHistory?: boolean
  includeProjectDirectory?: boolean
  password?: string
  /** Without it, the archive lies in the system's temporary folder. */
  savePath?: string
}

/** Packs an agent for another machine and answers where the archive lies. A failure or a cancel leaves nothing behind. */
export async function exportAgent(
  options: AgentExportOptions,
  work: PackageWorkOptions = {},
): Promise<string> {
  const name = options.name?.trim()
  if (!name) throw new Error('Agent 名字不能为空')
  // Only the file name is altered: "a/b" gives "a_b-agent-….zip", while the manifest keeps "a/b".
  const fileName = `${replaceReservedCharacters(name)}-agent-${Date.now()}.zip`
  const archive = options.savePath || path.join(tmpdir(), fileName)
  // Lies beside the archive, so that the rename stays within one file system.
  const unfinished = `${archive}.part`
  const staging = await mkdtemp(path.join(tmpdir(), `korvane-agent-export-${Date.now()}-`))
  try {
    const contents = await collectContents({ ...options, name }, staging)
    // Collecting doesn't watch the signal, so a cancel during it takes effect here, before a
    // thread is started.
    work.signal?.throwIfAborted()
    const task: ExportTask = {
      target: unfinished,
      contents,
      // The archive may be saved into the very folder that is packed.
      skipped: await Promise.all([staging, archive, unfinished].map(resolvePlace)),
      password: options.password || undefined,
    }
    await runPackageThread(new URL('./export-worker.ts', import.meta.url), task, SILENCE, work)
    await rename(unfinished, archive)
    return archive
  } finally {
    // After a successful rename this name is gone already, which `force` lets pass.
    await rm(unfinished, { force: true })
    await rm(staging, { recursive: true, force: true })
  }
}

/** The real path of a file that needn't exist yet. */
async function resolvePlace(file: string): Promise<string> {
  // realpath fails on a missing file, so only its folder is resolved, and that has to exist.
  // findFiles compares real paths; with a link in the temporary folder's path, an unresolved one
  // would not match.
  return path.join(await realpath(path.dirname(file)), path.basename(file))
}

async function collectContents(options: AgentExportOptions, staging: string): Promise<PackageContent[]> {
  const { name, workPrompt = '', skillNames = [], tabId } = options
  const skills = skillNames.map((skill) => ({ name: `skills/${skill}`, source: findSkillFolder(skill) }))
  const memory = options.includeMemory && tabId ? findOwnMemory(tabId) : undefined
  const project = options.includeProjectDirectory ? findProjectFolder(tabId) : undefined
  const history = path.join(staging, 'session')
  // Undefined when there is no gateway instance, hence the comparison with true in the manifest.
  const hasHistory =
    options.includeHistory && tabId
      ? await getGatewayInstance()?.getSessionManager().exportSessionDirectory(tabId, history)
      : false

  // The flags tell what was found, not what was asked for: a tab without a memory file gives
  // includeMemory false even if the option was set. Fields that are undefined vanish in
  // JSON.stringify.
  const manifest: AgentPackageManifest = {
    version: 1,
    type: 'korvane-agent',
    name,
    workPrompt,
    skills: skillNames,
    includeMemory: memory !== undefined,
    includeHistory: hasHistory === true,
    historyFormat: hasHistory ? 'sharded' : undefined,
    includeProjectDirectory: project !== undefined,
    projectDirectoryName: project && sanitizePathSegment(path.basename(project), 'project-directory'),
    projectDirectoryOriginalPath: project,
    exportedAt: Date.now(),
  }
  const manifestFile = path.join(staging, 'agent.json')
  await writeFile(manifestFile, JSON.stringify(manifest, null, 2))
  return [
    { name: 'agent.json', source: manifestFile },
    ...skills,
    ...(memory ? [{ name: 'memory.md', source: memory }] : []),
    ...(hasHistory ? [{ name: 'session', source: history }] : []),
    ...(project ? [{ name: 'project-directory', source: project }] : []),
  ]
}

/** The name becomes part of a path, so it has to be a single one. */
function findSkillFolder(name: string): string {
  // A refused name gets no folders to search, and so ends in the same error as an unknown skill.
  const isSegment = /^[^/\\\0]+$/.test(name) && name !== '.' && name !== '..'
  const folders = isSegment ? getAllSkillPaths().map((folder) => path.join(folder, name)) : []
  // The first match in the order of getAllSkillPaths wins; a folder without SKILL.md doesn't
  // count.
  const found = folders.find((folder) => isFile(path.join(folder, 'SKILL.md')))
  if (!found) throw new Error(`Skill "${name}" 不存在`)
  return found
}

function findOwnMemory(tabId: string): string | undefined {
  if (!SystemConfigStore.getInstance().getTabConfig(tabId)?.memoryFile) return undefined
  const file = getMemoryFilePath(tabId)
  return isFile(file) ? file : undefined
}

function findProjectFolder(tabId: string | undefined): string {
  if (!tabId) throw new Error('导出项目目录需要 Tab ID')
  const folder = SystemConfigStore.getInstance().getTabConfig(tabId)?.boundFolder
  if (!folder || !isDirectory(folder)) throw new Error('当前智能体未绑定可导出的项目目录')
  return folder
}

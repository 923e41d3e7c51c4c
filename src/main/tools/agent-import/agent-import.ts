/*
 * Unpacks an agent's package into a temporary folder by way of a worker thread, checks its
 * manifest and puts the parts where they belong. The project's folder is reserved first, because
 * rewriting the history needs its new path; the skills and the project's files are moved in
 * afterwards. New folders are noted in `placed` and the history's files in `history`, so a failure
 * at any step can undo both. On success the history's files pass to the caller, while the unpacked
 * folder is removed either way.
 */
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { isDirectory, isFile } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { getDefaultSkillPath } from '#main/config/skill-paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { type AgentPackageManifest, sanitizePathSegment } from '#main/tools/agent-export/agent-package.ts'
import { type PackageWorkOptions, runPackageThread } from '#main/tools/agent-export/package-thread.ts'
import type { ImportedParts } from '#types/operations/tabs.ts'
import { type PreparedHistory, prepareHistory } from './import-history.ts'
import type { UnpackTask } from './unpack-worker.ts'

/**
 * Ends the work after 40 checks of 250 ms in a row without progress.
 */
const SILENCE = { maxSilence: 10_000, silenceText: '解压失败：文件可能已损坏' }
const MAX_PROJECT_NUMBER = 999

export interface AgentImportRequest {
  zipPath: string
  password?: string
  existingTabNames: string[]
}

/** The fields that begin with an underscore are for the caller alone, who makes the tab and removes the files. */
export interface AgentImportResult extends ImportedParts, PreparedHistory {
  /** One that no tab has yet. */
  name: string
  workPrompt: string
  _memoryContent: string | null
}

/** Unpacks an agent's package and puts its skills and its project in place. A failure or a cancel leaves nothing behind. */
export async function importAgent(
  { zipPath, password, existingTabNames }: AgentImportRequest,
  work: PackageWorkOptions = {},
): Promise<AgentImportResult> {
  if (!isFile(zipPath)) throw new Error('文件不存在')
  const unpacked = await mkdtemp(path.join(tmpdir(), `korvane-agent-import-${Date.now()}-`))
  // prepareHistory fills this object instead of returning one, so the catch block also knows the
  // files of a call that failed halfway.
  const history: PreparedHistory = {
    _sessionSourcePath: null,
    _historySourcePath: null,
    _turnCountSourcePath: null,
    historyProjectPathReplacement: null,
  }
  /** What goes again when a later step fails. */
  const placed: string[] = []
  try {
    const task: UnpackTask = { archive: zipPath, folder: unpacked, password: password || undefined }
    await runPackageThread(new URL('./unpack-worker.ts', import.meta.url), task, SILENCE, getHalf(work, 0))
    const manifest = await readManifest(unpacked, Boolean(password))
    const { name, workPrompt, projectDirectoryOriginalPath: oldPath } = manifest

    const project = path.join(unpacked, 'project-directory')
    // The manifest's word alone isn't enough: the folder must have been unpacked too.
    const hasProject = manifest.includeProjectDirectory === true && isDirectory(project)
    const projectPath = hasProject ? await reserveProjectFolder(manifest) : null
    if (projectPath) placed.push(projectPath)
    await prepareHistory(
      unpacked,
      typeof oldPath === 'string' && oldPath ? oldPath : null,
      projectPath,
      history,
      getHalf(work, 0.5),
    )
    const memory = path.join(unpacked, 'memory.md')
    const memoryContent = isFile(memory) ? await readFile(memory, 'utf8') : null

    const skills = await placeSkills(path.join(unpacked, 'skills'), placed)
    // Left until the history and the skills are done; up to here the reserved folder is empty.
    if (projectPath) await moveFolder(project, projectPath)
    // The last point at which a cancel counts. It lies inside the try, so everything placed is
    // taken away again.
    work.signal?.throwIfAborted()
    return {
      name: findFreeName(name, existingTabNames),
      workPrompt: typeof workPrompt === 'string' ? workPrompt : '',
      ...skills,
      memoryImported: memoryContent !== null,
      historyImported: Boolean(history._sessionSourcePath ?? history._historySourcePath),
      projectDirectoryImported: projectPath !== null,
      projectDirectoryPath: projectPath,
      ...history,
      _memoryContent: memoryContent,
    }
  } catch (error) {
    // The cleanup swallows its own errors, so the caller gets the one that stopped the import.
    await Promise.all([...placed, ...getTemporaryFiles(history)].map(cleanupImportedHistorySource))
    throw error
  } finally {
    await cleanupImportedHistorySource(unpacked)
  }
}

/** Unpacking is one half of the work, and rewriting the history the other one. */
function getHalf({ signal, onProgress }: PackageWorkOptions, start: number): PackageWorkOptions {
  // With a start of 0.5, a `done` of 0.4 is reported as 0.7.
  return { signal, onProgress: (done) => onProgress?.(start + done / 2) }
}

export function getTemporaryFiles(history: PreparedHistory): (string | null)[] {
  return [history._sessionSourcePath, history._historySourcePath, history._turnCountSourcePath]
}

/** Never fails. */
export async function cleanupImportedHistorySource(source?: string | null): Promise<void> {
  if (source) await rm(source, { recursive: true, force: true }).catch(() => {})
}

/**
 * `hasPassword` only picks the message: with a password, a missing or unreadable manifest most
 * likely means a wrong one. Beyond type and name nothing is checked, so users of the other fields
 * must test them first.
 */
async function readManifest(unpacked: string, hasPassword: boolean): Promise<AgentPackageManifest> {
  const file = path.join(unpacked, 'agent.json')
  if (!isFile(file)) {
    throw new Error(
      hasPassword
        ? '解压失败：密码错误或压缩包已损坏，未能读取 agent.json，请检查密码后重试'
        : '无效的 Agent 包：缺少 agent.json',
    )
  }
  let manifest: AgentPackageManifest | null
  try {
    manifest = JSON.parse(await readFile(file, 'utf8'))
  } catch {
    throw new Error(
      hasPassword
        ? '解压失败：密码错误或压缩包已损坏，请检查密码后重试'
        : '无效的 Agent 包：agent.json 格式错误',
    )
  }
  // The file may hold a bare `null`, which parses without an error.
  if (manifest?.type !== 'korvane-agent' || typeof manifest.name !== 'string' || !manifest.name) {
    throw new Error('无效的 Agent 包：非 Korvane Agent 格式')
  }
  return manifest
}

function findFreeName(name: string, existingNames: string[]): string {
  const taken = new Set(existingNames.map((existing) => existing.toLowerCase()))
  let free = name
  // Each number is added to the original name, so "Wren (1) (1)" can't arise from "Wren".
  for (let number = 1; taken.has(free.toLowerCase()); number++) free = `${name} (${number})`
  return free
}

/** Skills that are installed already stay as they are. */
async function placeSkills(
  source: string,
  placed: string[],
): Promise<Pick<AgentImportResult, 'skills' | 'skippedSkills'>> {
  const skills: string[] = []
  const skippedSkills: string[] = []
  if (!isDirectory(source)) return { skills, skippedSkills }
  const skillFolder = getDefaultSkillPath()
  await mkdir(skillFolder, { recursive: true })
  // Loose files beside the skill folders are ignored.
  for (const name of (await readdir(source)).filter((entry) => isDirectory(path.join(source, entry)))) {
    const target = path.join(skillFolder, name)
    if (await tryMakeFolder(target)) {
      // Noted before the move, so that a half-copied skill is removed as well. Only folders made
      // here get into the list; a skill that was there before must never be, or a failed import
      // would delete it.
      placed.push(target)
      await moveFolder(path.join(source, name), target)
      skills.push(name)
    } else {
      skippedSkills.push(name)
    }
  }
  return { skills, skippedSkills }
}

/** The project never goes back to the path that it had on the other machine. */
async function reserveProjectFolder({ name, projectDirectoryName }: AgentPackageManifest): Promise<string> {
  const workspace = expandUserPath(SystemConfigStore.getInstance().getWorkspaceSettings().workspaceDir)
  await mkdir(workspace, { recursive: true })
  // The fallback comes back uncleaned and contains the agent's name, hence the second pass: for an
  // agent "a/b" without a folder name, the first gives "a/b-project" and the second "a_b-project".
  const wanted = sanitizePathSegment(String(projectDirectoryName ?? ''), `${name}-project`)
  const folder = path.join(workspace, sanitizePathSegment(wanted, 'project-directory'))
  // Tries the plain name, then " (1)" to " (999)".
  for (let number = 0; number <= MAX_PROJECT_NUMBER; number++) {
    const numbered = number === 0 ? folder : `${folder} (${number})`
    if (await tryMakeFolder(numbered)) return numbered
  }
  throw new Error('主安全边界下已存在过多同名项目目录')
}

/** False when something of that name is there. */
async function tryMakeFolder(folder: string): Promise<boolean> {
  try {
    // Making the folder is itself the test, which leaves no gap between looking and taking. It
    // must not be `recursive`, since that succeeds on an existing folder.
    await mkdir(folder)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** Into an empty folder, which may lie on another disk. */
async function moveFolder(source: string, emptyFolder: string): Promise<void> {
  try {
    // POSIX lets a folder replace an empty one, but a rename can't cross disks. After a copy the
    // source remains, and goes with the unpacked folder.
    await rename(source, emptyFolder)
  } catch {
    await cp(source, emptyFolder, { recursive: true })
  }
}

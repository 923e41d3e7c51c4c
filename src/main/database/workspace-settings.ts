/*
 * Keeps the folders that the app works with, as rows of the `workspace_settings` group in the
 * key-value store. Reading lays the stored rows over defaults that depend on the mode: in a
 * container the defaults win outright, on the desktop they fill the gaps. The `save…` functions
 * write rows directly, while adding, removing and choosing a default go through one transaction
 * that reads, checks, saves and answers the new settings. The knowledge-base folder stands apart,
 * since the environment can claim it.
 */
import { accessSync, constants, mkdirSync } from 'node:fs'
import path from 'node:path'
import { getDockerDataDir, getDockerWorkspaceDir, isDockerMode } from '#main/base/container.ts'
import { getUserHomeDir } from '#main/base/paths.ts'
import { safeJsonParse } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { WorkspaceSettings } from '#types/config.ts'
import type { Database } from './database.ts'
import { getKeyValueBatch, setKeyValue } from './key-value.ts'

const logger = createLogger('SystemConfigStore')
const readLogger = createLogger('WorkspaceConfig')

/**
 * The managed flag is worked out from the environment at each read, so it has no row.
 */
type StoredField = Exclude<keyof WorkspaceSettings, 'knowledgeBaseDirManaged'>

/**
 * The type refuses a wrong name here but doesn't notice a missing one. A new field also needs its
 * line in `readWorkspaceSettings` and in `saveWorkspaceSettings`.
 */
const STORED_FIELDS: readonly StoredField[] = [
  'workspaceDir',
  'workspaceDirs',
  'scriptDir',
  'skillDirs',
  'defaultSkillDir',
  'imageDir',
  'memoryDir',
  'sessionDir',
  'knowledgeBaseDir',
]

/** The folders of the current mode when nothing is stored. */
export function getDefaultWorkspaceSettings(): WorkspaceSettings {
  return isDockerMode() ? getContainerSettings() : getDesktopDefaults()
}

function getContainerSettings(): WorkspaceSettings {
  const workspaceDir = getDockerWorkspaceDir()
  const skillDir = getDockerDataDir('SKILLS_DIR', '/data/skills')
  return {
    workspaceDir,
    workspaceDirs: [workspaceDir],
    scriptDir: getDockerDataDir('SCRIPTS_DIR', '/data/scripts'),
    skillDirs: [skillDir],
    defaultSkillDir: skillDir,
    imageDir: getDockerDataDir('IMAGES_DIR', '/data/images'),
    memoryDir: getDockerDataDir('MEMORY_DIR', '/data/memory'),
    sessionDir: getDockerDataDir('SESSIONS_DIR', '/data/sessions'),
    knowledgeBaseDir: getDockerDataDir('KNOWLEDGE_BASE_DIR', '/data/knowledge-base'),
    knowledgeBaseDirManaged: Boolean(process.env.KNOWLEDGE_BASE_DIR),
  }
}

function getDesktopDefaults(): WorkspaceSettings {
  const home = getUserHomeDir()
  // Trimmed, expanded, then resolved: ` ~/kb ` becomes `kb` in the home folder, and a relative
  // value counts from the working directory.
  const managedKnowledgeBaseDir = getManagedKnowledgeBaseDir()
  const skillDir = path.join(home, '.agents', 'skills')
  return {
    workspaceDir: home,
    workspaceDirs: [home],
    scriptDir: path.join(home, '.korvane', 'scripts'),
    skillDirs: [skillDir],
    defaultSkillDir: skillDir,
    imageDir: path.join(home, '.korvane', 'generated-images'),
    memoryDir: path.join(home, '.korvane', 'memory'),
    sessionDir: path.join(home, '.korvane', 'sessions'),
    knowledgeBaseDir: managedKnowledgeBaseDir
      ? path.resolve(expandLeadingTilde(managedKnowledgeBaseDir))
      : path.join(home, '.korvane', 'knowledge-base'),
    knowledgeBaseDirManaged: managedKnowledgeBaseDir !== '',
  }
}

/** Empty when the user may choose the folder. */
function getManagedKnowledgeBaseDir(): string {
  return process.env.KNOWLEDGE_BASE_DIR?.trim() ?? ''
}

/** Unlike elsewhere, `~name` becomes a folder beside the home folder. */
function expandLeadingTilde(folder: string): string {
  // Passed as a function, the home folder is inserted literally; as a replacement string, a `$` in
  // it could be taken for a pattern.
  return folder.replace(/^~/, getUserHomeDir)
}

/** The defaults when the read fails. */
export function getWorkspaceSettings(db: Database): WorkspaceSettings {
  try {
    return readWorkspaceSettings(db)
  } catch (error) {
    readLogger.error('获取安全边界目录配置失败:', error)
    return getDefaultWorkspaceSettings()
  }
}

/** Changes of a list start from here: the defaults in place of a failed read would overwrite the stored list. */
function readWorkspaceSettings(db: Database): WorkspaceSettings {
  const defaults = getDefaultWorkspaceSettings()
  if (isDockerMode()) {
    readLogger.info('🐳 Docker 模式：使用固定路径 /data/*')
    return defaults
  }
  const stored = getKeyValueBatch(db, 'workspace_settings', STORED_FIELDS)
  // Stands in for the whole list when no usable one is stored, and for the main folder when the
  // list is empty.
  const singleWorkspaceDir = stored.workspaceDir ?? defaults.workspaceDir
  const workspaceDirs = parseFolders(stored.workspaceDirs, [singleWorkspaceDir])
  // The list outranks the single row: with `/one` in the row and `/two`, `/three` in the list, the
  // main folder is `/two`. A stored knowledge-base folder is passed over while the environment
  // names one, but its row remains and counts again afterwards.
  return {
    workspaceDir: workspaceDirs[0] || singleWorkspaceDir,
    workspaceDirs,
    scriptDir: stored.scriptDir ?? defaults.scriptDir,
    skillDirs: parseFolders(stored.skillDirs, defaults.skillDirs),
    defaultSkillDir: stored.defaultSkillDir ?? defaults.defaultSkillDir,
    imageDir: stored.imageDir ?? defaults.imageDir,
    memoryDir: stored.memoryDir ?? defaults.memoryDir,
    sessionDir: stored.sessionDir ?? defaults.sessionDir,
    knowledgeBaseDir:
      (defaults.knowledgeBaseDirManaged ? null : stored.knowledgeBaseDir) ?? defaults.knowledgeBaseDir,
    knowledgeBaseDirManaged: defaults.knowledgeBaseDirManaged,
  }
}

function parseFolders(text: string | null, fallback: string[]): string[] {
  const value = text ? safeJsonParse<unknown>(text, fallback) : fallback
  // All or nothing: `["/a", 1]` loses `/a` too. An empty list passes, so it isn't replaced by the
  // fallback.
  return Array.isArray(value) && value.every((folder) => typeof folder === 'string') ? value : fallback
}

/** Writes field by field; the knowledge-base folder, the only one that may be refused, comes last. */
export function saveWorkspaceSettings(db: Database, settings: WorkspaceSettings): void {
  // Lasts only if the list is empty; otherwise the next call overwrites this row with the list's
  // first folder.
  saveField(db, 'workspaceDir', settings.workspaceDir)
  saveWorkspaceDirs(db, settings.workspaceDirs)
  saveScriptDir(db, settings.scriptDir)
  saveSkillDirs(db, settings.skillDirs)
  saveDefaultSkillDir(db, settings.defaultSkillDir)
  saveImageDir(db, settings.imageDir)
  saveMemoryDir(db, settings.memoryDir)
  saveSessionDir(db, settings.sessionDir)
  // While the environment decides, the given folder is neither checked nor created, and the row
  // keeps its earlier value.
  if (!getManagedKnowledgeBaseDir()) saveKnowledgeBaseDir(db, settings.knowledgeBaseDir)
}

function saveField(db: Database, field: StoredField, value: string | string[]): void {
  // Lists are stored as JSON, which `parseFolders` undoes; single folders are stored as bare text
  // and read back without parsing.
  setKeyValue(db, 'workspace_settings', field, typeof value === 'string' ? value : JSON.stringify(value))
}

/** The first folder is the main workspace folder. */
export function saveWorkspaceDirs(db: Database, folders: string[]): void {
  saveField(db, 'workspaceDirs', folders)
  if (folders[0] !== undefined) saveField(db, 'workspaceDir', folders[0])
  logger.info('✅ 安全边界目录列表已保存:', folders)
}

/**
 * Stored as given: a leading tilde is expanded neither here nor on reading.
 */
export function saveScriptDir(db: Database, folder: string): void {
  saveField(db, 'scriptDir', folder)
  logger.info('✅ Python 脚本目录已保存:', folder)
}

/**
 * Doesn't compare the list with the default folder; `removeSkillDir` and `setDefaultSkillDir` do
 * that before they save.
 */
export function saveSkillDirs(db: Database, folders: string[]): void {
  saveField(db, 'skillDirs', folders)
  logger.info('✅ Skill 目录列表已保存:', folders)
}

export function saveDefaultSkillDir(db: Database, folder: string): void {
  saveField(db, 'defaultSkillDir', folder)
  logger.info('✅ 默认 Skill 目录已保存:', folder)
}

export function saveImageDir(db: Database, folder: string): void {
  saveField(db, 'imageDir', folder)
  logger.info('✅ 图片生成目录已保存:', folder)
}

export function saveMemoryDir(db: Database, folder: string): void {
  saveField(db, 'memoryDir', folder)
  logger.info('✅ 记忆管理目录已保存:', folder)
}

export function saveSessionDir(db: Database, folder: string): void {
  saveField(db, 'sessionDir', folder)
  logger.info('✅ Session 目录已保存:', folder)
}

/** Creates the folder. Fails when it is relative, can't be created or can't be read and written. */
export function saveKnowledgeBaseDir(db: Database, folder: string): void {
  // Must come before the check, because `~/notes` isn't absolute until it is expanded.
  const expanded = expandLeadingTilde(folder)
  if (!path.isAbsolute(expanded)) throw new Error('知识库目录必须是绝对路径')
  const knowledgeBaseDir = path.resolve(expanded)
  mkdirSync(knowledgeBaseDir, { recursive: true })
  // Creating a folder that exists already succeeds whatever its permissions, so access needs its
  // own check. The row is written only after it, and a refused folder leaves the former one in
  // place.
  accessSync(knowledgeBaseDir, constants.R_OK | constants.W_OK)
  saveField(db, 'knowledgeBaseDir', knowledgeBaseDir)
  logger.info('✅ 知识库目录已保存:', knowledgeBaseDir)
}

export function addSkillDir(db: Database, folder: string): WorkspaceSettings {
  return changeWorkspaceSettings(db, (settings) => {
    // Compares plain text, so `/skills` and `/skills/` count as two folders.
    if (settings.skillDirs.includes(folder)) throw new Error(`Skill 目录已存在: ${folder}`)
    const skillDirs = [...settings.skillDirs, folder]
    saveSkillDirs(db, skillDirs)
    return { skillDirs }
  })
}

export function removeSkillDir(db: Database, folder: string): WorkspaceSettings {
  return changeWorkspaceSettings(db, (settings) => {
    // Checked first, so the default is refused even if the list lacks it. As long as the list
    // holds the default, removing can't empty it.
    if (folder === settings.defaultSkillDir) {
      throw new Error('不能删除默认 Skill 目录，请先设置其他目录为默认目录')
    }
    if (!settings.skillDirs.includes(folder)) throw new Error(`Skill 目录不存在: ${folder}`)
    const skillDirs = withoutFirst(settings.skillDirs, folder)
    saveSkillDirs(db, skillDirs)
    return { skillDirs }
  })
}

export function setDefaultSkillDir(db: Database, folder: string): WorkspaceSettings {
  return changeWorkspaceSettings(db, (settings) => {
    if (!settings.skillDirs.includes(folder)) throw new Error(`Skill 目录不在列表中: ${folder}`)
    saveDefaultSkillDir(db, folder)
    return { defaultSkillDir: folder }
  })
}

export function addWorkspaceDir(db: Database, folder: string): WorkspaceSettings {
  return changeWorkspaceSettings(db, ({ workspaceDirs }) => {
    if (workspaceDirs.includes(folder)) throw new Error(`安全边界目录已存在: ${folder}`)
    // Appending keeps the main folder, unless the list was empty: then the new one becomes it.
    return replaceWorkspaceDirs(db, [...workspaceDirs, folder])
  })
}

export function removeWorkspaceDir(db: Database, folder: string): WorkspaceSettings {
  return changeWorkspaceSettings(db, ({ workspaceDirs }) => {
    if (workspaceDirs.length <= 1) throw new Error('至少需要保留一个工作目录')
    if (!workspaceDirs.includes(folder)) throw new Error(`工作目录不存在: ${folder}`)
    // Removing the first folder promotes the next: `/a`, `/b` without `/a` makes `/b` the main
    // one.
    return replaceWorkspaceDirs(db, withoutFirst(workspaceDirs, folder))
  })
}

function replaceWorkspaceDirs(db: Database, workspaceDirs: string[]): Partial<WorkspaceSettings> {
  saveWorkspaceDirs(db, workspaceDirs)
  // Saving has changed both rows, so both are answered; otherwise the merged settings would still
  // show the old main folder. Both callers pass at least one folder.
  return { workspaceDirs, workspaceDir: workspaceDirs[0] }
}

/** Answers the settings with what `change` has saved. Nobody else can write between its reading and its saving. */
function changeWorkspaceSettings(
  db: Database,
  change: (settings: WorkspaceSettings) => Partial<WorkspaceSettings>,
): WorkspaceSettings {
  // `transaction` only wraps the function; the call at the end runs it.
  return db.transaction(() => {
    const settings = readWorkspaceSettings(db)
    // `change` does its own saving, and what it returns replaces the old values, which spares a
    // second read.
    return { ...settings, ...change(settings) }
  })()
}

function withoutFirst(folders: string[], folder: string): string[] {
  // Works on a copy and drops one occurrence: `/a`, `/b`, `/a` without `/a` leaves `/b`, `/a`. The
  // folder must be in the list, since an index of -1 would remove the last entry; callers check
  // that first.
  return folders.toSpliced(folders.indexOf(folder), 1)
}

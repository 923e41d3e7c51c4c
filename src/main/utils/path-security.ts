import { AsyncLocalStorage } from 'node:async_hooks'
import { realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { getDbDir, isDockerMode } from '#main/base/container.ts'
import { isFile } from '#main/base/files.ts'
import { canonicalizePathForBoundary, getUserHomeDir, isPathInsideBoundary } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'

// Nothing is cached here: a changed boundary, project folder or access mode holds from the next check on.

/** Databases with keys and private texts. No agent may touch them, wherever they lie and whatever its access mode. */
export const SENSITIVE_FILES: readonly string[] = [
  'system-config.db',
  'system-config.db-wal',
  'system-config.db-shm',
  'scheduled-tasks.db',
]

const MAX_SESSION_ALLOWED_FILES = 200

/** Real paths by tab, oldest first. */
const sessionAllowedFiles = new Map<string, Set<string>>()
const pathSecuritySession = new AsyncLocalStorage<string>()

/** Path checks inside the callback, and in all that it starts, are those of this tab unless they name another. */
export function runWithPathSecuritySession<Result>(tabId: string, callback: () => Result): Result {
  return pathSecuritySession.run(tabId, callback)
}

/** Lets the tab read the files in a list as the page sent it. Answers the real paths that are new to the tab. */
export function grantSessionFileAccess(tabId: string, files: unknown): string[] {
  if (!tabId || !Array.isArray(files)) return []
  const allowed = sessionAllowedFiles.get(tabId) ?? new Set()
  const granted: string[] = []
  for (const file of files) {
    const realPath = resolveGrantedFile(file)
    if (!realPath || allowed.has(realPath)) continue
    allowed.add(realPath)
    granted.push(realPath)
  }
  for (const oldest of allowed) {
    if (allowed.size <= MAX_SESSION_ALLOWED_FILES) break
    allowed.delete(oldest)
  }
  if (allowed.size > 0) sessionAllowedFiles.set(tabId, allowed)
  return granted
}

function resolveGrantedFile(file: unknown): string | undefined {
  if (typeof file !== 'string' || !file.trim()) return undefined
  const resolved = expandHomePath(file.trim())
  const realPath = getRealPath(resolved)
  return realPath && isFile(realPath) && !isSensitivePath(resolved) ? realPath : undefined
}

export function getSessionAllowedFiles(tabId = pathSecuritySession.getStore()): string[] {
  return [...((tabId && sessionAllowedFiles.get(tabId)) || [])]
}

export function clearSessionFileAccess(tabId: string): void {
  sessionAllowedFiles.delete(tabId)
}

/** Every folder as configured, followed by its real path where that differs. */
export function getAllowedDirectoriesForTab(tabId = pathSecuritySession.getStore()): string[] {
  const settings = SystemConfigStore.getInstance().getWorkspaceSettings()
  const tab = readTab(tabId)
  const folders = [
    ...(tab?.workspaceDirs?.length ? tab.workspaceDirs : settings.workspaceDirs),
    tab?.boundFolder,
    getDbDir(),
    settings.scriptDir,
    ...settings.skillDirs,
    settings.imageDir,
    settings.memoryDir,
    settings.sessionDir,
    settings.knowledgeBaseDir,
    tmpdir(),
    ...getTemporaryFolders(),
  ]
  const resolved = folders.flatMap((folder) => (folder?.trim() ? expandHomePath(folder) : []))
  return [...new Set(resolved.flatMap((folder) => [folder, getRealPath(folder) ?? folder]))]
}

function getTemporaryFolders(): (string | undefined)[] {
  if (process.platform === 'darwin') return ['/tmp', '/private/tmp']
  if (process.platform !== 'win32') return ['/tmp', '/var/tmp']
  return [process.env.TEMP || process.env.TMP, 'C:\\Windows\\Temp', 'C:\\Temp']
}

/** Without a readable tab, the global boundary holds. */
function readTab(tabId: string | undefined): TabConfig | undefined {
  if (!tabId) return undefined
  try {
    return SystemConfigStore.getInstance().getTabConfig(tabId) ?? undefined
  } catch {
    return undefined
  }
}

/**
 * True for a database file, also under a link's harmless name. Its name may stand before the end of the path: Windows
 * opens the file as `….db::$DATA` too, and macOS as `….db/..namedfork/data`.
 */
export function isSensitivePath(target: string): boolean {
  const resolved = expandHomePath(target)
  const names = `${resolved}/${canonicalizePathForBoundary(resolved)}`.toLowerCase().split(/[\\/:]/)
  return names.some((name) => SENSITIVE_FILES.includes(name))
}

export function isPathAllowedForTab(target: string, tabId = pathSecuritySession.getStore()): boolean {
  if (isSensitivePath(target)) return false
  if (isDockerMode() || readTab(tabId)?.fullAccess === true) return true

  const canonical = canonicalizePathForBoundary(expandHomePath(target))
  return (
    getSessionAllowedFiles(tabId).includes(canonical) ||
    getAllowedDirectoriesForTab(tabId).some((folder) =>
      isPathInsideBoundary(canonical, canonicalizePathForBoundary(folder)),
    )
  )
}

/** Fails with a text that tells the user where the tab may go. */
export function assertPathAllowed(target: string, tabId = pathSecuritySession.getStore()): void {
  if (isPathAllowedForTab(target, tabId)) return
  const isEnglish = SystemConfigStore.getInstance().getAppSetting('language') === 'en'
  const listPaths = (paths: string[]) => paths.map((entry) => `  - ${entry}`)
  const files = getSessionAllowedFiles(tabId)
  const allowed = [
    ...listPaths(getAllowedDirectoriesForTab(tabId)),
    ...(files.length > 0 ? ['用户附件与引用文件：', ...listPaths(files)] : []),
  ]
  const requested = expandHomePath(target)
  const lines = isEnglish
    ? [
        'Security restriction: Can only access files within configured directories',
        'Allowed directories:',
        ...allowed,
        `Requested path: ${requested}`,
        'Tip: Configure security boundary directories in Settings or bind a project directory to this Agent',
      ]
    : [
        '安全限制：只能访问已授权目录及其子目录内的文件',
        '允许的目录：',
        ...allowed,
        `请求路径: ${requested}`,
        '提示：请在系统设置中配置安全边界，或为当前 Agent 绑定项目目录',
      ]
  throw new Error(lines.join('\n'))
}

/** Unlike a setting, a tool's path isn't trimmed: blanks at its ends belong to the file's name. */
function expandHomePath(target: string): string {
  return path.resolve(target.replace(/^~(?=$|[/\\])/, getUserHomeDir))
}

function getRealPath(target: string): string | undefined {
  try {
    return realpathSync.native(target)
  } catch {
    return undefined
  }
}

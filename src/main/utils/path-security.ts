import { AsyncLocalStorage } from 'node:async_hooks'
import { constants, realpathSync } from 'node:fs'
import { type FileHandle, lstat, open, realpath } from 'node:fs/promises'
import path from 'node:path'
import { type Boundary, readBoundary } from '#main/base/boundary.ts'
import { getDockerWorkspaceDir, isDockerMode } from '#main/base/container.ts'
import { isDirectory } from '#main/base/files.ts'
import { getGrantedFiles } from '#main/base/granted-files.ts'
import { canonicalizePathForBoundary, expandHomePath, isPathInsideBoundary } from '#main/base/paths.ts'
import { isSensitivePath } from '#main/base/sensitive-files.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'

export { clearSessionFileAccess, grantSessionFileAccess } from '#main/base/granted-files.ts'
export { expandHomePath } from '#main/base/paths.ts'
export { isSensitivePath, SENSITIVE_FILE_PATTERNS } from '#main/base/sensitive-files.ts'

// Nothing is cached here: a changed boundary, project folder or access mode holds from the next check on. Where a
// tab is optional, leaving it out means the tab of the running tool call, and `null` or an empty id means no tab.

type TabId = string | null

const pathSecuritySession = new AsyncLocalStorage<string>()

/** Path checks inside the callback, and in all that it starts, are those of this tab unless they name another. */
export function runWithPathSecuritySession<Result>(tabId: string, callback: () => Result): Result {
  return pathSecuritySession.run(tabId, callback)
}

/** For many checks in a row, which then share one reading of the settings. */
export function getBoundaryForTab(tabId: TabId | undefined = pathSecuritySession.getStore()): Boundary {
  return readBoundary(SystemConfigStore.getInstance(), tabId)
}

export function getSessionAllowedFiles(tabId: TabId | undefined = pathSecuritySession.getStore()): string[] {
  return getGrantedFiles(tabId ?? undefined)
}

/** Every folder as configured, followed by its real path where that differs. */
export function getAllowedDirectoriesForTab(tabId?: TabId): string[] {
  return [...getBoundaryForTab(tabId).folders]
}

/** Those of the global boundary. */
export function getAllowedDirectories(): string[] {
  return getAllowedDirectoriesForTab(null)
}

export function isPathAllowedForTab(target: string, tabId?: TabId): boolean {
  return getBoundaryForTab(tabId).allows(target)
}

export function isPathAllowed(target: string): boolean {
  return isPathAllowedForTab(target)
}

/** Whatever the tab's access: only these folders count. */
export function isPathInDirs(target: string, folders: readonly string[]): boolean {
  const canonical = canonicalizePathForBoundary(expandHomePath(target))
  const isInside = (folder: string) => isPathInsideBoundary(canonical, canonicalizePathForBoundary(folder))
  return !isSensitivePath(target) && folders.some(isInside)
}

/** Fails with a text that tells the user where the tab may go. */
export function assertPathAllowed(target: string, tabId?: TabId): void {
  const { allows, folders, files } = getBoundaryForTab(tabId)
  if (allows(target)) return
  const isEnglish = SystemConfigStore.getInstance().getAppSetting('language') === 'en'
  const listPaths = (paths: readonly string[]) => paths.map((entry) => `  - ${entry}`)
  const allowed = [
    ...listPaths(folders),
    ...(files.length > 0 ? ['用户附件与引用文件：', ...listPaths(files)] : []),
  ]
  const requested = path.resolve(expandHomePath(target))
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

/** Opens a file for reading where the tab may. */
export async function openAllowedFile(target: string, tabId?: TabId): Promise<FileHandle> {
  assertPathAllowed(target, tabId)
  // Not waiting for a writer, in case it is a pipe.
  const file = await open(target, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    await assertOpenedFileAllowed(file, target, tabId)
    return file
  } catch (error) {
    await file.close()
    throw error
  }
}

/**
 * A link on the way to a file may change between check and opening, so what was opened must be the file that an
 * allowed path names. A folder, a pipe or a device is refused: reading that may never end.
 */
export async function assertOpenedFileAllowed(
  file: FileHandle,
  target: string,
  tabId?: TabId,
): Promise<void> {
  const realPath = await realpath(target)
  assertPathAllowed(realPath, tabId)
  const [opened, named] = await Promise.all([file.stat({ bigint: true }), lstat(realPath, { bigint: true })])
  if (opened.dev !== named.dev || opened.ino !== named.ino) throw new Error(`文件在打开时被替换: ${target}`)
  if (!opened.isFile()) throw new Error(`不是普通文件: ${target}`)
}

/** A file that the user chose may lie anywhere, but no database is handed over. */
export function assertUserSelectedPathAllowed(target: string): void {
  if (isSensitivePath(target)) {
    throw new Error(`安全限制：禁止读取敏感文件 ${path.resolve(expandHomePath(target))}`)
  }
}

/** The real path of a folder that a tab may be bound to. */
export function resolveBoundFolderPath(candidate: unknown): string | null {
  if (typeof candidate !== 'string' || !candidate.trim()) return null
  try {
    const folder = realpathSync.native(path.resolve(expandHomePath(candidate.trim())))
    const mayBeBound =
      !isDockerMode() || isPathInsideBoundary(folder, canonicalizePathForBoundary(getDockerWorkspaceDir()))
    return mayBeBound && isDirectory(folder) ? folder : null
  } catch {
    return null
  }
}

export function isFullAccessEnabled(tabId?: TabId): boolean {
  return readTab(tabId)?.fullAccess === true
}

export function getTabBoundFolder(tabId?: TabId): string | null {
  return readTab(tabId)?.boundFolder ?? null
}

function readTab(tabId: TabId | undefined = pathSecuritySession.getStore()): TabConfig | null {
  try {
    return tabId ? SystemConfigStore.getInstance().getTabConfig(tabId) : null
  } catch {
    return null
  }
}

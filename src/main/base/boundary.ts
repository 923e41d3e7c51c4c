import { realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import type { WorkspaceSettings } from '#types/config.ts'
import { getDbDir, isDockerMode } from './container.ts'
import { getGrantedFiles } from './granted-files.ts'
import { canonicalizePathForBoundary, expandHomePath, isPathInsideBoundary, isPathTooLong } from './paths.ts'
import { findOwnDatabases, isSensitiveFile } from './sensitive-files.ts'

/** Where one tab may go. It shows the settings as they were when it was read, so read it anew for each call. */
export interface Boundary {
  /** Every folder as configured, followed by its real path where that differs. */
  readonly folders: readonly string[]
  /** Real paths of single files that the user handed over. */
  readonly files: readonly string[]
  allows(target: string): boolean
}

interface TabSettings {
  workspaceDirs?: string[]
  boundFolder?: string | null
  fullAccess?: boolean
  connectorId?: string
}

/** What is read of the configuration store. */
export interface BoundarySettings {
  getWorkspaceSettings(): WorkspaceSettings
  getTabConfig(tabId: string): TabSettings | null
}

/** Without a tab, or when its settings can't be read, the global boundary holds. */
export function readBoundary(settings: BoundarySettings, tabId: string | null | undefined): Boundary {
  const tab = tabId ? readTab(settings, tabId) : undefined
  const workspace = settings.getWorkspaceSettings()
  const configured = listFolders(workspace, tab)
  const realPaths = configured.map((folder) => getRealPath(folder))
  const folders = [...new Set(configured.flatMap((folder, index) => [folder, realPaths[index] ?? folder]))]
  const places = [
    ...new Set(configured.map((folder, index) => realPaths[index] ?? canonicalizePathForBoundary(folder))),
  ]
  const files = getGrantedFiles(tabId ?? undefined)
  const hasFullAccess = isDockerMode() || tab?.fullAccess === true
  const ownDatabases = findOwnDatabases()
  const isHidden = tab?.connectorId === CUSTOMER_SERVICE_ID ? createCustomerCheck(workspace) : () => false

  const allows = (target: string): boolean => {
    const resolved = path.resolve(expandHomePath(target))
    if (isPathTooLong(resolved)) return false
    const canonical = canonicalizePathForBoundary(resolved)
    if (isSensitiveFile(resolved, canonical, ownDatabases)) return false
    if (files.includes(canonical)) return true
    if (isHidden(canonical)) return false
    return hasFullAccess || places.some((folder) => isPathInsideBoundary(canonical, folder))
  }
  return { folders, files, allows }
}

/**
 * Outside customers drive the agent of such a tab. It sees nothing of what the system keeps for its owner, but the
 * pictures and documents that are made to be shown, and no skill's keys.
 */
function createCustomerCheck(settings: WorkspaceSettings): (canonical: string) => boolean {
  const canonicalize = (folders: string[]) =>
    folders.filter(Boolean).map((folder) => canonicalizePathForBoundary(expandHomePath(folder)))
  const shown = canonicalize([settings.imageDir, settings.knowledgeBaseDir])
  const hidden = canonicalize([getDbDir(), settings.memoryDir, settings.sessionDir, '/proc', '/sys', '/dev'])
  return (canonical) => {
    const isInside = (folder: string) => isPathInsideBoundary(canonical, folder)
    const names = canonical.split(path.sep)
    if (names.at(-1) === '.env') return true
    return (names.includes('.korvane') || hidden.some(isInside)) && !shown.some(isInside)
  }
}

function readTab(settings: BoundarySettings, tabId: string): TabSettings | undefined {
  try {
    return settings.getTabConfig(tabId) ?? undefined
  } catch {
    return undefined
  }
}

function listFolders(settings: WorkspaceSettings, tab: TabSettings | undefined): string[] {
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
  return [
    ...new Set(folders.flatMap((folder) => (folder?.trim() ? path.resolve(expandHomePath(folder)) : []))),
  ]
}

function getTemporaryFolders(): (string | undefined)[] {
  if (process.platform === 'darwin') return ['/tmp', '/private/tmp']
  if (process.platform !== 'win32') return ['/tmp', '/var/tmp']
  return [process.env.TEMP || process.env.TMP, 'C:\\Windows\\Temp', 'C:\\Temp']
}

function getRealPath(target: string): string | undefined {
  try {
    return realpathSync.native(target)
  } catch {
    return undefined
  }
}

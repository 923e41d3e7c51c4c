import { isFile } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { isPathAllowedForTab } from './path-security.ts'

/** The absolute path, when the tab's users may reach it. */
export function resolveAllowedFileDrawerPath(candidate: unknown, tabId?: string): string | undefined {
  if (typeof candidate !== 'string' || !candidate.trim()) return undefined
  const resolved = expandUserPath(candidate)
  return isPathAllowedForTab(resolved, tabId) ? resolved : undefined
}

export function isAllowedFileDrawerFile(candidate: unknown, tabId?: string): boolean {
  const resolved = resolveAllowedFileDrawerPath(candidate, tabId)
  return resolved !== undefined && isFile(resolved)
}

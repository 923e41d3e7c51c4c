import { isFile } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import { isPathAllowedForTab } from './path-security.ts'

/** The absolute path, when the tab's users may reach it. It isn't the real path, which only the check goes by. */
export function resolveAllowedFileDrawerPath(candidate: unknown, tabId?: string | null): string | null {
  if (typeof candidate !== 'string' || !candidate.trim()) return null
  const resolved = expandUserPath(candidate)
  return isPathAllowedForTab(resolved, tabId) ? resolved : null
}

export function isAllowedFileDrawerFile(candidate: unknown, tabId?: string | null): boolean {
  const resolved = resolveAllowedFileDrawerPath(candidate, tabId)
  return resolved !== null && isFile(resolved)
}

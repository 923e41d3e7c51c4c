/*
 * Keeps in memory, by tab, the real paths of files that the page has granted. A grant resolves
 * each entry, skips what can't be granted and adds the rest; the list lasts until it is cleared
 * for the tab.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { isFile } from './files.ts'
import { expandHomePath } from './paths.ts'
import { isSensitivePath } from './sensitive-files.ts'

const MAX_SESSION_ALLOWED_FILES = 200

/** Real paths by tab, oldest first. */
const sessionAllowedFiles = new Map<string, Set<string>>()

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
  // A Set iterates in the order of insertion, so the first entries are the oldest: with 200 held
  // and 3 added, the first 3 go. Granting a file again doesn't move it back.
  for (const oldest of allowed) {
    if (allowed.size <= MAX_SESSION_ALLOWED_FILES) break
    allowed.delete(oldest)
  }
  if (allowed.size > 0) sessionAllowedFiles.set(tabId, allowed)
  return granted
}

function resolveGrantedFile(file: unknown): string | undefined {
  if (typeof file !== 'string' || !file.trim()) return undefined
  const resolved = path.resolve(expandHomePath(file.trim()))
  try {
    // Throws for a missing file, which then just isn't granted.
    const realPath = realpathSync.native(resolved)
    return isFile(realPath) && !isSensitivePath(resolved) ? realPath : undefined
  } catch {
    return undefined
  }
}

export function getGrantedFiles(tabId: string | undefined): string[] {
  // A copy, so callers can't change the tab's own set.
  return [...((tabId && sessionAllowedFiles.get(tabId)) || [])]
}

export function clearSessionFileAccess(tabId: string): void {
  sessionAllowedFiles.delete(tabId)
}

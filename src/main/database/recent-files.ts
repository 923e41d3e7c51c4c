/*
 * Each tab has a list of files it last touched, stored as one row per tab and path. An entry must
 * look like a file path, lie within the tab's boundary and exist on disk, and this is checked both
 * when it is added and whenever the list is read. Reading therefore also deletes: entries that no
 * longer pass are dropped. The clean-up for the start checks only the form of the paths, so it
 * needs neither the disk nor the settings.
 */
import path from 'node:path'
import { type Boundary, readBoundary } from '#main/base/boundary.ts'
import { isFile } from '#main/base/files.ts'
import { expandUserPath } from '#main/base/paths.ts'
import type { RecentFileAction, RecentFileRecord } from '#types/config.ts'
import type { Database } from './database.ts'
import { getTabConfig } from './tab-config.ts'
import { getWorkspaceSettings } from './workspace-settings.ts'

function pathRules(filePath: string): path.PlatformPath {
  // A drive with a slash, or a server with a share, is read by Windows rules on any system.
  // Elsewhere the basename of 'C:\\data\\a.txt' would be the whole text instead of 'a.txt'.
  const isWindowsLike = /^(?:[a-z]:[\\/]|\\\\[^\\/]+[\\/][^\\/]+)/i.test(filePath.trim())
  return isWindowsLike ? path.win32 : path
}

/** Whether the text looks like the path of a file worth listing. Nothing is looked up on disk. */
export function isValidFilePath(filePath: unknown): boolean {
  if (typeof filePath !== 'string') return false
  const text = filePath.trim()
  if (text.length < 2) return false
  const rules = pathRules(text)
  // Relative paths are refused: apart from the Windows forms, a path starts at the root or the
  // home folder.
  if (rules !== path.win32 && !/^[/~]/.test(text)) return false
  // Wildcards, pipes and shell variables suggest a piece of a command rather than a file:
  // '/$HOME/a' is refused.
  if (/[|<>*?$`!]/.test(text) || hasControlCharacter(text)) return false
  if (/^\/(?:dev|proc|sys)\//.test(text)) return false
  // The last part needs a Latin letter or a digit. '/tmp/---' fails, and so does '/', whose last
  // part is empty.
  return /[a-z0-9]/i.test(rules.basename(text))
}

function hasControlCharacter(text: string): boolean {
  // Everything before the space in the character table is a control character, line breaks and
  // tabs included; DEL stands apart at 0x7F.
  return [...text].some((character) => character < ' ' || character === '\x7F')
}

function readTabBoundary(db: Database, tabId: string): Boundary {
  // Binds the database to the two getters, since readBoundary takes a settings object.
  const settings = {
    getWorkspaceSettings: () => getWorkspaceSettings(db),
    getTabConfig: (id: string) => getTabConfig(db, id),
  }
  return readBoundary(settings, tabId)
}

/** Whether the tab's list may hold the file. */
function isRecentFileTarget(filePath: string, { allows }: Boundary): boolean {
  const resolved = expandUserPath(filePath)
  // The form is judged on the text as given, boundary and disk on the expanded path. The order
  // matters: isFile is asked only about paths that the boundary allows.
  return isValidFilePath(filePath) && allows(resolved) && isFile(resolved)
}

/** False when the path may not be listed. */
export function upsertRecentFile(
  db: Database,
  tabId: string,
  filePath: string,
  action: RecentFileAction,
): boolean {
  if (!isRecentFileTarget(filePath, readTabBoundary(db, tabId))) return false
  // A conflict updates the row in place, so its id survives a repeated use of the file.
  const upsert = db.prepare(`
    INSERT INTO recent_files (tab_id, file_path, file_name, action, updated_at) VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (tab_id, file_path) DO UPDATE SET
      file_name = excluded.file_name, action = excluded.action, updated_at = excluded.updated_at
  `)
  const fileName = pathRules(filePath).basename(filePath)
  db.withoutFlush(() => upsert.run(tabId, filePath, fileName, action, Date.now()))
  return true
}

/** The tab's latest files. Those that are gone or out of reach by now leave the list for good. */
export function getRecentFiles(db: Database, tabId: string, limit = 30): RecentFileRecord[] {
  // The limit applies before the check below, so the answer can be shorter than the limit even
  // when older usable files exist.
  const files = db
    .prepare<RecentFileRecord>(`
      SELECT id, tab_id AS tabId, file_path AS filePath, file_name AS fileName, action,
        updated_at AS updatedAt
      FROM recent_files WHERE tab_id = ? ORDER BY updated_at DESC LIMIT ?
    `)
    .all(tabId, limit)
  // Read once for the whole list instead of once per file.
  const boundary = readTabBoundary(db, tabId)
  return files.filter((file) => {
    const isUsable = isRecentFileTarget(file.filePath, boundary)
    // All rows are already in memory, so deleting here doesn't disturb the query.
    if (!isUsable) deleteRecentFile(db, file.id)
    return isUsable
  })
}

/** Only the paths' form is checked, while the store starts. Answers how many rows were deleted. */
export function cleanupInvalidRecentFiles(db: Database): number {
  const invalid = db
    .prepare<{ id: number; file_path: string }>('SELECT id, file_path FROM recent_files')
    .all()
    .filter((row) => !isValidFilePath(row.file_path))
  if (invalid.length > 0) {
    // One transaction for all deletions: either every invalid row goes or none does.
    db.transaction(() => {
      for (const { id } of invalid) deleteRecentFile(db, id)
    })()
  }
  return invalid.length
}

export function deleteRecentFile(db: Database, id: number): void {
  db.prepare('DELETE FROM recent_files WHERE id = ?').run(id)
}

export function deleteRecentFileByPath(db: Database, tabId: string, filePath: string): void {
  // The path must equal the stored text; nothing is trimmed or expanded.
  db.prepare('DELETE FROM recent_files WHERE tab_id = ? AND file_path = ?').run(tabId, filePath)
}

export function clearRecentFiles(db: Database, tabId: string): void {
  db.prepare('DELETE FROM recent_files WHERE tab_id = ?').run(tabId)
}

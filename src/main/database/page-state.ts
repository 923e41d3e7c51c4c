import type { Database } from './database.ts'
import { deleteRecord, setKeyValue } from './key-value.ts'

const PREFIX = 'page:'

/** What the page keeps beyond its own life, as texts by their names. */
export function getPageState(db: Database): Record<string, string> {
  const rows = db
    .prepare<{ key: string; value: string }>(`SELECT key, value FROM workspace_settings WHERE key GLOB ?`)
    .all(`${PREFIX}*`)
  return Object.fromEntries(rows.map(({ key, value }) => [key.slice(PREFIX.length), value]))
}

/** Null removes what was kept. */
export function savePageState(db: Database, entries: Record<string, string | null>): void {
  const save = db.transaction(() => {
    for (const [name, text] of Object.entries(entries)) {
      const key = PREFIX + name
      if (text === null) deleteRecord(db, 'workspace_settings', 'key = ?', [key])
      else setKeyValue(db, 'workspace_settings', key, text)
    }
  })
  // Drafts come while the user types.
  db.withoutFlush(save)
}

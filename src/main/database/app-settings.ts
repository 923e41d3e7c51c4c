import type { Database } from './database.ts'
import { setKeyValue } from './key-value.ts'

/** Null when the key was never stored. */
export function getAppSetting(db: Database, key: string): string | null {
  const row = db
    .prepare<{ value: string }>('SELECT value FROM workspace_settings WHERE key = ?')
    .get(`app:${key}`)
  return row?.value ?? null
}

/** A setting is cleared by storing the empty text. */
export function setAppSetting(db: Database, key: string, value: string): void {
  setKeyValue(db, 'workspace_settings', `app:${key}`, value)
}

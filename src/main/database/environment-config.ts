/*
 * Keeps the outcome of the last check of each outside program in `environment_config`. A save
 * writes a whole row, while lookup and deletion go by name rather than id. Failures aren't caught
 * here and reach the caller.
 */
import type { Database } from './database.ts'
import { replaceRow } from './replace-row.ts'

/** The outcome of the last check of an outside program. */
export interface EnvironmentConfigRecord {
  id: string
  name: string
  isInstalled: boolean
  version: string | null
  path: string | null
  lastChecked: number
  error: string | null
}

interface EnvironmentRow {
  id: string
  name: string
  is_installed: number
  version: string | null
  path: string | null
  last_checked: number
  error: string | null
}

/**
 * Only the stored number 1 counts as installed.
 */
function fromRow(row: EnvironmentRow): EnvironmentConfigRecord {
  return {
    id: row.id,
    name: row.name,
    isInstalled: row.is_installed === 1,
    version: row.version,
    path: row.path,
    lastChecked: row.last_checked,
    error: row.error,
  }
}

/** Replaces the record with the same id or the same name. */
export function saveEnvironmentConfig(db: Database, config: EnvironmentConfigRecord): void {
  // Nothing of an earlier record is merged in: a check that finds no version clears the one stored
  // before. Empty texts are stored as null, so a `version` of '' reads back as null.
  replaceRow(db, 'environment_config', {
    id: config.id,
    name: config.name,
    is_installed: config.isInstalled ? 1 : 0,
    version: config.version || null,
    path: config.path || null,
    last_checked: config.lastChecked,
    error: config.error || null,
  })
}

/**
 * Null when no record has this name.
 */
export function getEnvironmentConfig(db: Database, name: string): EnvironmentConfigRecord | null {
  const row = db.prepare<EnvironmentRow>('SELECT * FROM environment_config WHERE name = ?').get(name)
  return row ? fromRow(row) : null
}

export function getAllEnvironmentConfigs(db: Database): EnvironmentConfigRecord[] {
  return db.prepare<EnvironmentRow>('SELECT * FROM environment_config ORDER BY name').all().map(fromRow)
}

/**
 * A name without a record is no error.
 */
export function deleteEnvironmentConfig(db: Database, name: string): void {
  db.prepare('DELETE FROM environment_config WHERE name = ?').run(name)
}

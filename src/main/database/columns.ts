import type { Database } from './database.ts'

export function hasColumn(db: Database, table: string, column: string): boolean {
  return db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined
}

/** Answers whether the column was missing. */
export function addMissingColumn(
  db: Database,
  table: string,
  column: string,
  type: string,
  beforeAdding?: () => void,
): boolean {
  if (hasColumn(db, table, column)) return false
  beforeAdding?.()
  try {
    db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`)
    return true
  } catch (error) {
    // Another process that starts on the same file may have been faster.
    if (hasColumn(db, table, column)) return false
    throw error
  }
}

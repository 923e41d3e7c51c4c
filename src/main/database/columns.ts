import type { Database } from '#types/config.ts'

export function hasColumn(db: Database, table: string, column: string): boolean {
  return (
    db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined
  )
}

/** `definition` begins with the column's name. */
export function addMissingColumn(db: Database, table: string, definition: string): void {
  const [column = ''] = definition.split(' ')
  if (!hasColumn(db, table, column)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${definition}`)
}

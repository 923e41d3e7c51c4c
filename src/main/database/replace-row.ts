import type { Database, SqlValue } from './database.ts'

/** Inserts the row, replacing any that has the same key. Columns that it doesn't name get their defaults. */
export function replaceRow(
  db: Database,
  tableName: string,
  row: Readonly<Record<string, SqlValue | undefined>>,
): void {
  const columns = Object.keys(row)
  const places = columns.map(() => '?')
  db.prepare(`INSERT OR REPLACE INTO ${tableName} (${columns.join(', ')}) VALUES (${places.join(', ')})`).run(
    ...Object.values(row),
  )
}

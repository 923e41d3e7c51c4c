import type { Database, SqlValue } from './database.ts'

// Table names and conditions are constants of the program; values are always bound.

/** The value of every requested key; null when the row is missing or holds the empty text. */
export function getKeyValueBatch<Key extends string>(
  db: Database,
  tableName: string,
  keys: readonly Key[],
): Record<Key, string | null> {
  const statement = db.prepare<{ value: string }>(`SELECT value FROM ${tableName} WHERE key = ?`)
  const entries = keys.map((key) => [key, statement.get(key)?.value || null])
  return Object.fromEntries(entries)
}

export function setKeyValue(db: Database, tableName: string, key: string, value: string): void {
  db.prepare(`INSERT OR REPLACE INTO ${tableName} (key, value) VALUES (?, ?)`).run(key, value)
}

export function setKeyValueBatch(
  db: Database,
  tableName: string,
  entries: readonly { key: string; value: string }[],
): void {
  db.transaction(() => {
    for (const { key, value } of entries) setKeyValue(db, tableName, key, value)
  })()
}

export function getSingleRecord<Row = Record<string, SqlValue>>(
  db: Database,
  tableName: string,
  condition: string,
  values: SqlValue[] = [],
): Row | null {
  return db.prepare<Row>(`SELECT * FROM ${tableName} WHERE ${condition}`).get(...values) ?? null
}

/** Answers how many rows were deleted. */
export function deleteRecord(
  db: Database,
  tableName: string,
  condition: string,
  values: SqlValue[] = [],
): number {
  return db.prepare(`DELETE FROM ${tableName} WHERE ${condition}`).run(...values).changes
}

import { DatabaseSync, type StatementSync } from 'node:sqlite'

export type SqlValue = string | number | bigint | null | Uint8Array

/** Values bind to the `?` placeholders in order; an undefined one binds as null. */
export interface Statement<Row = Record<string, SqlValue>> {
  get(...values: (SqlValue | undefined)[]): Row | undefined
  all(...values: (SqlValue | undefined)[]): Row[]
  run(...values: (SqlValue | undefined)[]): { changes: number }
}

/** How long a call waits while another process writes to the same file. Waiting blocks the host. */
export const BUSY_TIMEOUT_MS = 100

/** One open SQLite file. Every call is synchronous; failures are thrown with the engine's message. */
export class Database {
  readonly #connection: DatabaseSync

  /** Creates the file when it is missing; its folder must exist. */
  constructor(filePath: string) {
    this.#connection = new DatabaseSync(filePath, {
      enableForeignKeyConstraints: true,
      timeout: BUSY_TIMEOUT_MS,
    })
  }

  exec(sql: string): this {
    this.#connection.exec(sql)
    return this
  }

  /** The result row when there is exactly one, else the list of rows. */
  pragma(text: string): unknown {
    const rows = this.prepare(`PRAGMA ${text}`).all()
    return rows.length === 1 ? rows[0] : rows
  }

  prepare<Row = Record<string, SqlValue>>(sql: string): Statement<Row> {
    return new PreparedStatement<Row>(this.#connection.prepare(sql))
  }

  /**
   * Wraps `body` so that all of its statements take effect or none. No other process can write between what it reads
   * and what it writes. Transactions don't nest.
   */
  transaction<Values extends unknown[], Result>(
    body: (...values: Values) => Result,
  ): (...values: Values) => Result {
    return (...values) => {
      this.exec('BEGIN IMMEDIATE')
      try {
        const result = body(...values)
        this.exec('COMMIT')
        return result
      } catch (error) {
        // After some failures (a full disk) the engine has rolled back by itself.
        if (this.#connection.isTransaction) this.exec('ROLLBACK')
        throw error
      }
    }
  }

  /**
   * For what needn't outlive a crash of the machine itself: its changes don't wait for the disk, which with a slow one
   * would hold up all agents. Not for the inside of a transaction.
   */
  withoutFlush<Result>(body: () => Result): Result {
    this.exec('PRAGMA synchronous = NORMAL')
    try {
      return body()
    } finally {
      this.exec('PRAGMA synchronous = FULL')
    }
  }

  close(): void {
    this.#connection.close()
  }
}

class PreparedStatement<Row> implements Statement<Row> {
  readonly #statement: StatementSync

  constructor(statement: StatementSync) {
    this.#statement = statement
    // Otherwise a single number that JavaScript can't hold makes its whole list unreadable.
    statement.setReadBigInts(true)
  }

  get(...values: (SqlValue | undefined)[]): Row | undefined {
    const row = this.#statement.get(...bindable(values))
    return row && toPlainRecord<Row>(row)
  }

  all(...values: (SqlValue | undefined)[]): Row[] {
    return this.#statement.all(...bindable(values)).map((row) => toPlainRecord<Row>(row))
  }

  run(...values: (SqlValue | undefined)[]): { changes: number } {
    return { changes: Number(this.#statement.run(...bindable(values)).changes) }
  }
}

function bindable(values: (SqlValue | undefined)[]): SqlValue[] {
  return values.map((value = null) => {
    const isNumber = typeof value === 'number' || typeof value === 'bigint'
    if (isNumber && Math.abs(Number(value)) > Number.MAX_SAFE_INTEGER) {
      throw new RangeError(`数值超出可保存的范围: ${value}`)
    }
    return value
  })
}

/** The engine's rows have no prototype, which structured clones and deep comparisons stumble over. */
function toPlainRecord<Row>(row: Record<string, unknown>): Row {
  const record = { ...row }
  for (const [column, value] of Object.entries(record)) {
    if (typeof value === 'bigint') record[column] = toSafeInteger(value)
  }
  return record as Row
}

/** The nearest number that JavaScript holds exactly. */
function toSafeInteger(value: bigint): number {
  return Math.max(Number.MIN_SAFE_INTEGER, Math.min(Number(value), Number.MAX_SAFE_INTEGER))
}

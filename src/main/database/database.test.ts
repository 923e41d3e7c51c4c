/*
 * Tests the `Database` wrapper and the key/value helpers on a real SQLite engine in memory, new
 * for each test, so that constraint, commit and syntax failures are the engine's own. Some rows
 * are written as SQL text on purpose, which goes around the checks that bound values pass through.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Database } from './database.ts'
import { deleteRecord, getKeyValueBatch, getSingleRecord, setKeyValueBatch } from './key-value.ts'

let db: Database

beforeEach(() => {
  db = new Database(':memory:')
  // The deferred foreign key is checked at the commit, not at the insert. That gives the
  // transaction test a body that succeeds and a commit that fails.
  db.exec(`
    CREATE TABLE parents (id INTEGER PRIMARY KEY, name TEXT);
    CREATE TABLE children (
      parent_id INTEGER REFERENCES parents (id) ON DELETE CASCADE DEFERRABLE INITIALLY DEFERRED
    );
    CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  `)
})

afterEach(() => db.close())

const names = () => db.prepare<{ name: string | null }>('SELECT name FROM parents').all()

test('a transaction takes effect whole or not at all', () => {
  const add = db.transaction((name: string) => db.prepare('INSERT INTO parents (name) VALUES (?)').run(name))
  expect(add('kept')).toEqual({ changes: 1 })

  // Each of these runs inside a transaction that has already inserted 'lost'. In the nested case
  // the inner BEGIN fails before its own `try`, so it rolls nothing back and the outer transaction
  // does.
  const failures: [() => void, RegExp][] = [
    [
      () => {
        throw new Error('from the body')
      },
      /from the body/,
    ],
    [() => add('nested'), /within a transaction/],
    // Fails at the commit, which leaves the engine's transaction open.
    [() => db.exec('INSERT INTO children VALUES (99)'), /FOREIGN KEY/],
  ]
  for (const [fail, message] of failures) {
    const body = db.transaction(() => {
      db.exec("INSERT INTO parents (name) VALUES ('lost')")
      fail()
    })
    expect(body).toThrow(message)
    expect(names()).toEqual([{ name: 'kept' }])
  }
  // A transaction left open by a failure would make the BEGIN of this call fail.
  add('after the failures')
  expect(names()).toHaveLength(2)
})

test('what follows a change that was not flushed is flushed again, also after a failure', () => {
  const mode = () => Object.values(db.pragma('synchronous') as object)
  const flushed = mode()
  expect(db.withoutFlush(mode)).not.toEqual(flushed)
  expect(() => db.withoutFlush(() => db.exec('nonsense'))).toThrow()
  expect(mode()).toEqual(flushed)
})

test('rows are plain records, and an undefined value is stored as null', () => {
  db.prepare('INSERT INTO parents (id, name) VALUES (?, ?)').run(1, undefined)
  const row = db.prepare('SELECT * FROM parents').get()
  // The strict comparison also looks at the type of the object, so a row without a prototype would
  // fail here.
  expect(row).toStrictEqual({ id: 1, name: null })
  expect(db.prepare('SELECT * FROM parents WHERE id = 2').get()).toBeUndefined()
})

test('a number that JavaScript cannot hold is refused, and read as the nearest one where it is stored', () => {
  const insert = db.prepare('INSERT INTO parents (id) VALUES (?)')
  // The limit is 2 ** 53 - 1 in both directions. `-(2 ** 53)` and `2n ** 53n` lie just one beyond
  // it, and the largest safe number itself is accepted below.
  for (const number of [1e17, -(2 ** 53), 2n ** 53n, Infinity])
    expect(() => insert.run(number)).toThrow(RangeError)
  insert.run(Number.MAX_SAFE_INTEGER)
  // Numbers within the SQL text aren't bound, so values out of range can get into the table.
  db.exec('INSERT INTO parents (id) VALUES (5), (-100000000000000000), (100000000000000000)')
  const ids = db.prepare<{ id: number }>('SELECT id FROM parents ORDER BY parents.id').all()
  const { MIN_SAFE_INTEGER, MAX_SAFE_INTEGER } = Number
  // -100000000000000000 reads as the smallest safe number. 100000000000000000 reads as the
  // largest, the same as the row that really holds it, so two different ids look alike.
  expect(ids.map(({ id }) => id)).toEqual([MIN_SAFE_INTEGER, 5, MAX_SAFE_INTEGER, MAX_SAFE_INTEGER])
})

test('deleting a row removes the rows that belong to it', () => {
  // The cascade works only because the constructor turns foreign keys on for the connection.
  db.exec('INSERT INTO parents (id) VALUES (1); INSERT INTO children VALUES (1); DELETE FROM parents')
  expect(db.prepare('SELECT * FROM children').all()).toEqual([])
})

test('a pragma answers its single row or the list of rows', () => {
  // One row comes back as an object; the two columns of `settings` and the missing table come back
  // as lists, the latter empty.
  expect(db.pragma('foreign_keys')).toEqual({ foreign_keys: 1 })
  expect(db.pragma('table_info(settings)')).toHaveLength(2)
  expect(db.pragma('table_info(missing)')).toEqual([])
})

test('key/value rows that are missing or empty read as null', () => {
  setKeyValueBatch(db, 'settings', [
    { key: 'a', value: '1' },
    { key: 'b', value: '' },
  ])
  expect(getKeyValueBatch(db, 'settings', ['a', 'b', 'c'])).toEqual({ a: '1', b: null, c: null })
  expect(deleteRecord(db, 'settings', 'key = ?', ['a'])).toBe(1)
  expect(getSingleRecord(db, 'settings', 'key = ?', ['a'])).toBeNull()
})

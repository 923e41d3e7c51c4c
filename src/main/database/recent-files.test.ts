/*
 * Real files in a temporary home folder, a new database and a fake clock check which paths may
 * enter a tab's list, how that list is ordered and when entries leave it. Form checks are tested
 * on texts alone, the list itself on files that are created and removed.
 */
import { rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createConfigDatabase, provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import type { Database } from './database.ts'
import {
  cleanupInvalidRecentFiles,
  getRecentFiles,
  isValidFilePath,
  upsertRecentFile,
} from './recent-files.ts'

const home = provideTemporaryHome()
let db: Database

beforeEach(() => {
  // Entries are ordered by time, so the clock stands still until a test moves it, which makes the
  // order and the expected times exact.
  vi.useFakeTimers({ now: 1000 })
  db = createConfigDatabase()
})

afterEach(() => {
  vi.useRealTimers()
  db.close()
})

test('only texts that look like files are worth listing', () => {
  // The last one passes because spaces around it are ignored and 'md' supplies the Latin letters
  // that its name lacks.
  const accepted = [
    '/tmp/report (1).md',
    '~/notes/a.txt',
    'C:\\data\\a.txt',
    'd:/data/a.txt',
    '\\\\server\\share\\a.txt',
    ' /tmp/报告.md ',
  ]
  // '/tmp/报告' has no Latin letter or digit in its last part, and '\\\\server' names no share.
  const refused = [
    ['', ' ', 'null', 'undefined', 'NaN', undefined, 5],
    ['notes/a.txt', '/a\n.txt', '/a|b', '/$HOME/a', '/', '//', '~', '~/'],
    ['/dev/null', '/dev/shm/a', '/proc/1/a', '/sys/a', '/tmp/---', '/tmp/报告', '\\\\server', '/a\x7F'],
  ].flat()
  // Comparing the filtered lists makes a failure show the very texts that were judged wrongly.
  expect(accepted.filter((filePath) => !isValidFilePath(filePath))).toEqual([])
  expect(refused.filter((filePath) => isValidFilePath(filePath))).toEqual([])
})

test('a tab lists each file once, the latest first, until it is gone', () => {
  const [a, b] = ['a.txt', 'b.txt'].map((name) => path.join(home.folder, name)) as [string, string]
  for (const file of [a, b]) writeFileSync(file, '')
  upsertRecentFile(db, 'tab-1', a, 'write')
  vi.setSystemTime(2000)
  upsertRecentFile(db, 'tab-1', b, 'write')
  upsertRecentFile(db, 'tab-2', a, 'write')
  vi.setSystemTime(3000)
  // The same path in the same tab updates row 1, which keeps its id and moves ahead of b with the
  // time 3000. The entry of tab-2 is a row of its own.
  expect(upsertRecentFile(db, 'tab-1', a, 'edit')).toBe(true)
  expect(upsertRecentFile(db, 'tab-1', OUTSIDE_FILE, 'edit')).toBe(false)
  expect(getRecentFiles(db, 'tab-1')).toEqual([
    { id: 1, tabId: 'tab-1', filePath: a, fileName: 'a.txt', action: 'edit', updatedAt: 3000 },
    { id: 2, tabId: 'tab-1', filePath: b, fileName: 'b.txt', action: 'write', updatedAt: 2000 },
  ])

  rmSync(a)
  // The limit counts rows before they are checked: the one row read is a, which is gone, so
  // nothing is left although b still exists.
  expect(getRecentFiles(db, 'tab-1', 1)).toEqual([])
  writeFileSync(a, '')
  // That read deleted the row of a, and creating the file again doesn't bring it back.
  expect(getRecentFiles(db, 'tab-1').map((file) => file.id)).toEqual([2])
})

test('the clean-up at start-up asks for no access', () => {
  db.exec(`
    INSERT INTO recent_files (tab_id, file_path, file_name, updated_at)
    VALUES ('locked', '/w/a.txt', 'a.txt', 1), ('locked', 'a.txt', 'a.txt', 1)
  `)
  // '/w/a.txt' stays without being looked up on disk, while the relative path is deleted for its
  // form.
  expect(cleanupInvalidRecentFiles(db)).toBe(1)
  expect(db.prepare('SELECT file_path FROM recent_files').all()).toEqual([{ file_path: '/w/a.txt' }])
})

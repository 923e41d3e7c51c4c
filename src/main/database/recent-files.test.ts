import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createConfigDatabase } from '#test/support/config-store.ts'
import type { Database } from './database.ts'
import {
  cleanupInvalidRecentFiles,
  getRecentFiles,
  isValidFilePath,
  setFileDrawerCheck,
  upsertRecentFile,
} from './recent-files.ts'

let db: Database
let reachable: Set<string>
let previousCheck: Parameters<typeof setFileDrawerCheck>[0]

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  db = createConfigDatabase()
  reachable = new Set(['/w/a.txt', '/w/b.txt'])
  previousCheck = setFileDrawerCheck((filePath, tabId) => tabId !== 'locked' && reachable.has(filePath))
})

afterEach(() => {
  setFileDrawerCheck(previousCheck)
  vi.useRealTimers()
  db.close()
})

test('only texts that look like files are worth listing', () => {
  const accepted = [
    '/tmp/report (1).md',
    '~/notes/a.txt',
    'C:\\data\\a.txt',
    'd:/data/a.txt',
    '\\\\server\\share\\a.txt',
    ' /tmp/报告.md ',
  ]
  const refused = [
    ['', ' ', 'null', 'undefined', 'NaN', undefined, 5],
    ['notes/a.txt', '/a\n.txt', '/a|b', '/$HOME/a', '/', '//', '~', '~/'],
    ['/dev/null', '/dev/shm/a', '/proc/1/a', '/sys/a', '/tmp/---', '/tmp/报告', '\\\\server', '/a\x7F'],
  ].flat()
  expect(accepted.filter((filePath) => !isValidFilePath(filePath))).toEqual([])
  expect(refused.filter((filePath) => isValidFilePath(filePath))).toEqual([])
})

test('a tab lists each file once, the latest first, until it is gone', () => {
  upsertRecentFile(db, 'tab-1', '/w/a.txt', 'write')
  vi.setSystemTime(2000)
  upsertRecentFile(db, 'tab-1', '/w/b.txt', 'write')
  upsertRecentFile(db, 'tab-2', '/w/a.txt', 'write')
  vi.setSystemTime(3000)
  expect(upsertRecentFile(db, 'tab-1', '/w/a.txt', 'edit')).toBe(true)
  expect(upsertRecentFile(db, 'locked', '/w/a.txt', 'edit')).toBe(false)
  expect(getRecentFiles(db, 'tab-1')).toEqual([
    { id: 1, tabId: 'tab-1', filePath: '/w/a.txt', fileName: 'a.txt', action: 'edit', updatedAt: 3000 },
    { id: 2, tabId: 'tab-1', filePath: '/w/b.txt', fileName: 'b.txt', action: 'write', updatedAt: 2000 },
  ])

  reachable.delete('/w/a.txt')
  expect(getRecentFiles(db, 'tab-1', 1)).toEqual([])
  reachable.add('/w/a.txt')
  expect(getRecentFiles(db, 'tab-1').map((file) => file.id)).toEqual([2])
})

test('the clean-up at start-up asks for no access', () => {
  db.exec(`
    INSERT INTO recent_files (tab_id, file_path, file_name, updated_at)
    VALUES ('locked', '/w/a.txt', 'a.txt', 1), ('locked', 'a.txt', 'a.txt', 1)
  `)
  expect(cleanupInvalidRecentFiles(db)).toBe(1)
  expect(db.prepare('SELECT file_path FROM recent_files').all()).toEqual([{ file_path: '/w/a.txt' }])
})

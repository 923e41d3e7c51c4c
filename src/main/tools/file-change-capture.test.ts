/*
 * Checks on real files what a snapshot holds at and beyond its limits, how missing or unreadable
 * paths are told, and how two snapshots become a change. The last test captures a file before and
 * after it is written, then uses the same pair in both directions.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { captureFileSnapshot, createFileChange } from './file-change-capture.ts'

const home = provideTemporaryHome()
const MEGABYTE = 1024 * 1024

// Limits are tested in pairs, the last value that fits and the next. 4999 newlines make 5000
// lines, as the empty piece behind the last one counts. UTF-16 is taken for binary because `a` is
// stored as 61 00, with a zero byte.
test.each<[what: string, content: string | Uint8Array, expected: object]>([
  ['an empty file', '', { size: 0, lineCount: 0, content: '' }],
  ['text of just 1 MiB', 'a'.repeat(MEGABYTE), { lineCount: 1, content: 'a'.repeat(MEGABYTE) }],
  ['a byte more', 'a'.repeat(MEGABYTE + 1), { limitation: 'too-large' }],
  ['5000 lines', 'a\n'.repeat(4999), { lineCount: 5000, content: 'a\n'.repeat(4999) }],
  ['a line more', 'a\n'.repeat(5000), { lineCount: 5001, limitation: 'too-many-lines' }],
  ['UTF-16', Buffer.from('ab', 'utf16le'), { limitation: 'binary' }],
])('a snapshot of %s', (_, content, expected) => {
  const file = path.join(home.folder, 'a.txt')
  writeFileSync(file, content)
  const size = Buffer.byteLength(content)
  const snapshot = captureFileSnapshot(file)
  // Compares the whole object, so text left in a snapshot with a limitation would fail here.
  expect(snapshot).toEqual({ exists: true, size, modifiedAt: expect.any(Number), ...expected })
})

test('what is no file is told', () => {
  // A missing file is an ordinary state without a limitation, as it is what precedes an added one.
  expect(captureFileSnapshot(path.join(home.folder, 'none'))).toEqual({ exists: false, size: 0 })
  // Node refuses a path with a null character with another code than ENOENT, so it isn't mistaken
  // for a missing file.
  expect(captureFileSnapshot(`${home.folder}/\0`)).toMatchObject({ limitation: 'read-error' })
  mkdirSync(path.join(home.folder, 'folder'))
  expect(captureFileSnapshot(path.join(home.folder, 'folder'))).toMatchObject({
    exists: true,
    limitation: 'read-error',
    error: '目标不是普通文件',
  })
})

test('a change tells what became of the file', () => {
  const file = path.join(home.folder, 'a.txt')
  const missing = captureFileSnapshot(file)
  writeFileSync(file, 'one\ntwo\n')
  const present = captureFileSnapshot(file)
  // Nothing below needs the file any more: a change is made from the snapshots alone.
  rmSync(file)

  const added = createFileChange('call', 'a.txt', file, missing, present)
  // Two additions, though the snapshot counts 3 lines: the empty piece behind the last newline is
  // no added line.
  expect(added).toMatchObject({
    status: 'added',
    additions: 2,
    deletions: 0,
    displayPath: 'a.txt',
    filePath: file,
  })
  expect(added.id).toBe(`call-${added.createdAt}`)
  const deleted = createFileChange('call', 'a.txt', file, present, missing, 2)
  expect(deleted).toMatchObject({ status: 'deleted', additions: 0, deletions: 2 })
  expect(deleted.id).toBe(`call-${deleted.createdAt}-2`)
})

import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { captureFileSnapshot, createFileChange } from './file-change-capture.ts'

const home = provideTemporaryHome()
const MEGABYTE = 1024 * 1024

test.each<[what: string, content: string | Uint8Array, expected: object]>([
  ['an empty file', '', { size: 0, lineCount: 0, content: '' }],
  ['text of just 1 MiB', 'a'.repeat(MEGABYTE), { lineCount: 1, content: 'a'.repeat(MEGABYTE) }],
  ['a byte more', 'a'.repeat(MEGABYTE + 1), { limitation: 'too-large' }],
  ['5000 lines', 'a\n'.repeat(4999), { lineCount: 5000, content: 'a\n'.repeat(4999) }],
  ['a line more', 'a\n'.repeat(5000), { lineCount: 5001, limitation: 'too-many-lines' }],
  ['UTF-16', Buffer.from('ab', 'utf16le'), { limitation: 'binary' }],
])('a snapshot of %s', async (_, content, expected) => {
  const file = path.join(home.folder, 'a.txt')
  writeFileSync(file, content)
  const size = Buffer.byteLength(content)
  const snapshot = await captureFileSnapshot(file)
  expect(snapshot).toEqual({ exists: true, size, modifiedAt: expect.any(Number), ...expected })
})

test('what is no file, or lies outside the boundary, is told and not read', async () => {
  expect(await captureFileSnapshot(path.join(home.folder, 'none'))).toEqual({ exists: false, size: 0 })
  expect(await captureFileSnapshot(`${home.folder}/\0`)).toMatchObject({ limitation: 'read-error' })
  mkdirSync(path.join(home.folder, 'folder'))
  expect(await captureFileSnapshot(path.join(home.folder, 'folder'))).toMatchObject({
    exists: true,
    limitation: 'read-error',
    error: '目标不是普通文件',
  })
  const link = path.join(home.folder, 'link')
  symlinkSync(OUTSIDE_FILE, link)
  const hidden = await captureFileSnapshot(link)
  expect(hidden).toMatchObject({ exists: true, limitation: 'read-error' })
  expect(hidden.content).toBeUndefined()
})

test('a change tells what became of the file', async () => {
  const file = path.join(home.folder, 'a.txt')
  const missing = await captureFileSnapshot(file)
  writeFileSync(file, 'one\ntwo\n')
  const present = await captureFileSnapshot(file)
  rmSync(file)

  const added = createFileChange('call', 'a.txt', file, missing, present)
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

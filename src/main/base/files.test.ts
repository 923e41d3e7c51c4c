/*
 * Tries the file helpers on a real disk: each test gets a temporary folder of its own, which is
 * removed with all its contents afterwards.
 */
import { execFileSync } from 'node:child_process'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  copyDirectory,
  copyFilePreservingArchive,
  ensureDirectoryExists,
  isDirectory,
  isFile,
  safeReadFile,
  safeRemove,
  safeWriteFile,
} from './files.ts'

let folder: string
const inFolder = (...parts: string[]) => path.join(folder, ...parts)

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-files-'))
})
afterEach(() => {
  // Otherwise a silenced `console.warn` would stay silent in the tests that follow.
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

test('ensureDirectoryExists tells whether the folder was there, and fails when a file is in the way', () => {
  expect(ensureDirectoryExists(inFolder('a/b'))).toBe(false)
  expect(ensureDirectoryExists(inFolder('a/b'))).toBe(true)
  writeFileSync(inFolder('file'), '')
  // Nothing exists below a plain file, so the call goes on to create the folder, and the system's
  // error must reach the caller.
  expect(() => ensureDirectoryExists(inFolder('file/b'))).toThrow()
})

test('reading and asking never fail', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  writeFileSync(inFolder('a.txt'), '文')
  expect(safeReadFile(inFolder('a.txt'))).toBe('文')
  expect(safeReadFile(inFolder('none'), 'default')).toBe('default')
  expect(warn).not.toHaveBeenCalled()
  // A missing file gets the default without a word. A folder exists but can't be read as text, so
  // it gets the default and a warning.
  expect(safeReadFile(folder, 'default')).toBe('default')
  expect(warn.mock.calls[0]?.[0]).toContain(`[FS Utils] 读取文件失败: ${folder}`)
  expect([isFile(inFolder('a.txt')), isFile(folder), isFile(inFolder('a.txt/x'))]).toEqual([
    true,
    false,
    false,
  ])
  // Node throws for a path with a null byte even when told not to throw for missing entries; that
  // must come out as false too.
  expect([isDirectory(folder), isDirectory(inFolder('a.txt')), isDirectory('\0')]).toEqual([
    true,
    false,
    false,
  ])
})

test('safeWriteFile replaces a file in one step, behind a link too', () => {
  safeWriteFile(inFolder('new/state.json'), 'old', 'utf8', 0o600)
  if (process.platform !== 'win32') {
    expect(statSync(inFolder('new/state.json')).mode & 0o777).toBe(0o600)
    symlinkSync('new/state.json', inFolder('link'))
    // No mode is given, so the 0o600 of the replaced file has to carry over. The write must land
    // on the link's real target: a rename onto `link` itself would replace the link and leave the
    // old text in `new/state.json`.
    safeWriteFile(inFolder('link'), Buffer.from([0xff]))
    expect([...readFileSync(inFolder('new/state.json'))]).toEqual([0xff])
    expect(statSync(inFolder('new/state.json')).mode & 0o777).toBe(0o600)
  }
  mkdirSync(inFolder('taken'))
  expect(() => safeWriteFile(inFolder('taken'), 'x')).toThrow()
  // The rename onto a folder fails after the temporary file was written beside it, so this listing
  // would show a leftover.
  expect(readdirSync(folder).filter((name) => name.includes('.tmp'))).toEqual([])
})

test('safeRemove removes trees and broken links, but not what a link names', () => {
  mkdirSync(inFolder('tree/a'), { recursive: true })
  mkdirSync(inFolder('kept/b'), { recursive: true })
  symlinkSync(inFolder('kept'), inFolder('tree/link'))
  symlinkSync(inFolder('kept'), inFolder('link'))
  symlinkSync(inFolder('none'), inFolder('broken'))
  // `path.join` keeps the slash of `link/`, the form that could lead on into `kept`. The second
  // `tree` finds nothing any more, hence the false at the end.
  const removed = ['tree', 'link/', 'broken', 'tree'].map((name) => safeRemove(inFolder(name)))
  expect(removed).toEqual([true, true, true, false])
  // `kept/b` is still there although two links named `kept`, one of them inside the removed tree.
  expect(readdirSync(folder, { recursive: true })).toEqual(['kept', 'kept/b'])
})

test('copies are whole', () => {
  mkdirSync(inFolder('source/sub'), { recursive: true })
  writeFileSync(inFolder('source/sub/a.bin'), Buffer.from([0, 255]))
  symlinkSync('sub/a.bin', inFolder('source/link'))
  copyDirectory(inFolder('source'), inFolder('target'))
  copyFilePreservingArchive(inFolder('target/sub/a.bin'), inFolder('b.bin'))
  // With the source gone, the reads below succeed only if no copy leads back to it.
  rmSync(inFolder('source'), { recursive: true })
  expect([...readFileSync(inFolder('b.bin'))]).toEqual([0, 255])
  expect([...readFileSync(inFolder('target/link'))]).toEqual([0, 255])
})

test.skipIf(process.platform === 'win32')('a named pipe is refused instead of waited for', () => {
  execFileSync('mkfifo', [inFolder('pipe')])
  // The check has to come before the pipe is opened: a synchronous open would block the thread,
  // and no test timeout could fire.
  expect(() => copyFilePreservingArchive(inFolder('pipe'), inFolder('copy'))).toThrow('不是普通文件')
})

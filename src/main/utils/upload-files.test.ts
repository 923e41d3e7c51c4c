/*
 * Checks the naming of uploads: first the cleaning of a name, which touches no disk, then the
 * search for a free name in a real temporary folder.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { getAvailableUploadPath, sanitizeUploadFileName } from './upload-files.ts'

/**
 * Set by the test that makes a folder; the others leave nothing to remove.
 */
let folder: string | undefined
afterEach(() => {
  if (folder) rmSync(folder, { recursive: true })
  folder = undefined
})

test('a name from outside stays in its folder and close to itself', () => {
  // With 3 bytes per 通 and a limit of 240, `.pdf` leaves 236 bytes for the stem: 78 characters
  // take 234, and the one cut in two is dropped. After `1.` the long rest is no extension, so 2 +
  // 79 × 3 = 239 bytes remain.
  const cases: [string, string, NodeJS.Platform?][] = [
    ['../../etc/passwd', 'passwd'],
    [' 年度  报告\u3000v2.pdf ', '年度 报告 v2.pdf'],
    ['a:b?.txt', 'a_b_.txt'],
    ['..\\..\\a.txt', '.._.._a.txt'],
    ['a:b?.txt', 'b_.txt', 'win32'],
    ['C:\\x\\a.txt', 'a.txt', 'win32'],
    ['a\n\0b', 'a__b'],
    [`${'通'.repeat(100)}.pdf`, `${'通'.repeat(78)}.pdf`],
    [`1.${'通'.repeat(100)}`, `1.${'通'.repeat(79)}`],
    ['..', 'file'],
    ['', 'file'],
  ]
  // The platform is passed in, so the Windows cases give the same result on any system.
  for (const [name, safeName, platform = 'linux'] of cases) {
    expect(sanitizeUploadFileName(name, 'file', platform as NodeJS.Platform)).toBe(safeName)
  }
})

test('a taken name gets a number, also when only a broken link holds it', () => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-upload-'))
  writeFileSync(path.join(folder, 'a.tar.gz'), '')
  // The link's target doesn't exist, so a check that follows links would call this name free.
  symlinkSync('/no-such-folder/x', path.join(folder, 'a.tar (1).gz'))
  const fileName = 'a.tar (2).gz'
  expect(getAvailableUploadPath(folder, 'a.tar.gz')).toEqual({
    fileName,
    filePath: path.join(folder, fileName),
  })
})

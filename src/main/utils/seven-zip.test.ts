/*
 * Checks the order and the merging of the places where 7-Zip is looked for, with a faked registry
 * and environment.
 */
import { expect, test } from 'vitest'
import { findWindowsSevenZipExecutable, getWindowsSevenZipCandidates } from './seven-zip.ts'

test('7-Zip is looked for where it was set, registered and installed, then on the search path', async () => {
  // The failing user key must not spoil the results of the two machine keys.
  const readOutput = async (_program: string, [, key = '']: string[]) => {
    if (key.startsWith('HKCU')) throw new Error('no such key')
    return '\r\n    Path64    REG_SZ    D:\\Apps\\7-Zip\\\r\n    Version    REG_SZ    25\r\n'
  }
  // The empty first variable gives way to the quoted second one. `d:\apps` leads to the registered
  // folder in another case, and the search path repeats `C:\bin`, so both duplicates must vanish.
  const env = {
    SEVEN_ZIP_PATH: '',
    SEVENZIP_PATH: ' "E:\\Tools\\7za.exe" ',
    ProgramFiles: 'd:\\apps',
    USERPROFILE: 'C:\\Users\\me',
    Path: 'C:\\bin;;c:\\BIN; F:\\x ',
  }
  const candidates = await getWindowsSevenZipCandidates(env, readOutput)
  expect(candidates.filter((candidate) => /7za\.exe$/.test(candidate))).toEqual([
    'E:\\Tools\\7za.exe',
    'D:\\Apps\\7-Zip\\7za.exe',
    'C:\\Program Files (x86)\\7-Zip\\7za.exe',
    'C:\\Users\\me\\scoop\\apps\\7zip\\current\\7za.exe',
    'C:\\bin\\7za.exe',
    'F:\\x\\7za.exe',
  ])
  expect(candidates.slice(1, 4)).toEqual(
    ['7z.exe', '7za.exe', '7zz.exe'].map((name) => `D:\\Apps\\7-Zip\\${name}`),
  )
})

test.skipIf(process.platform === 'win32')('7-Zip is a matter of Windows alone', async () => {
  expect(await findWindowsSevenZipExecutable({ SEVEN_ZIP_PATH: process.execPath })).toBeUndefined()
})

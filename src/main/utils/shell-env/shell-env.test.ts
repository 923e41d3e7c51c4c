/*
 * Checks how the user's environment is put together from the login shell, the host, skills and
 * start-up files, and on Windows from the registry. Small scripts play the login shell, so that
 * its output, failure and delay can be chosen. The environment is cached in a module variable, so
 * the tests reset it before and after themselves.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { readLoginShell } from './login-shell.ts'
import { getShellEnvFromLoginShell, getShellPathFromLoginShell, resetShellPathCache } from './shell-env.ts'
import { getWindowsMergedPath, normalizeWindowsPathEnv } from './windows-path.ts'

const home = provideTemporaryHome()

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // A set value would outrank the `.nvm` folder in the temporary home.
  vi.stubEnv('NVM_DIR', undefined)
  // Tests of other files may have filled it.
  resetShellPathCache()
})

afterEach(() => {
  resetShellPathCache()
  vi.restoreAllMocks()
})

function writeHomeFile(name: string, text: string, mode?: number): string {
  const file = path.join(home.folder, name)
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, text, { mode })
  return file
}

/** A login shell that runs this script instead of what it is asked for. */
const writeShell = (script: string) => writeHomeFile('shell', `#!/bin/sh\n${script}\n`, 0o755)

test('the login shell, the host, the skills and the start-up files complete each other in this order', async () => {
  // The files are there to create their folders: a folder that doesn't exist is left out of the
  // search path.
  const [programs, nvm] = ['bin', '.nvm/versions/node/v24.11.1/bin'].map((name) => {
    writeHomeFile(`${name}/tool`, '')
    return path.join(home.folder, name)
  })
  writeHomeFile('.nvm/alias/default', '24\n')
  // The skill's `FILE` outranks the start-up file's, but its `HOST` loses to the shell's.
  writeHomeFile('.agents/skills/one/.env', "SKILL='from skill'\nFILE=from skill\nHOST=from skill\nBAD = 1")
  writeHomeFile(
    '.zprofile',
    'export FILE=from file\nexport LATER=first\nexport HOST=from file\nNOT_EXPORTED=1',
  )
  // `.zshrc` is read after `.zprofile`, so its `LATER` wins. `$(cmd)` isn't run and stays as text,
  // the commented line is skipped, and `none` drops out as a missing folder.
  writeHomeFile(
    '.zshrc',
    'export LATER="$HOME"\nexport RUN=$(cmd)\n# export OFF=1\nPATH="$HOME/bin:$HOME/none:$PATH"',
  )
  // The greeting shares the first entry with `SHELL_ONLY` and must be cut at the line break before
  // the name. The value itself holds an equals sign and a line break, which must both survive.
  const shell = writeShell(`printf 'Welcome\\nSHELL_ONLY=a=b\\nc\\0HOST=from shell\\0PATH=/shell:/host\\0'`)

  const env = { SHELL: shell, HOST: 'from host', EMPTY: '', PATH: '/host:/usr/bin' }
  const expected = {
    SHELL: shell,
    SHELL_ONLY: 'a=b\nc',
    HOST: 'from shell',
    EMPTY: '',
    SKILL: 'from skill',
    FILE: 'from skill',
    LATER: home.folder,
    RUN: '$(cmd)',
    PATH: ['/host', '/usr/bin', '/shell', programs, nvm].join(':'),
  }
  expect(await getShellEnvFromLoginShell({ env })).toMatchObject(expected)
  // The other search path is ignored, because the first call has already filled the cache.
  expect(await getShellPathFromLoginShell({ env: { PATH: '/other' } })).toBe(expected.PATH)

  // The shell now fails, which shows only after the reset; then `/shell` is gone from the search
  // path and the host's value returns.
  writeShell('exit 3')
  expect((await getShellEnvFromLoginShell({ env })).HOST).toBe('from shell')
  resetShellPathCache()
  const fallback = await getShellEnvFromLoginShell({ env })
  expect(fallback).toMatchObject({ HOST: 'from host', SKILL: 'from skill', LATER: home.folder })
  expect(fallback.PATH).toBe(['/host', '/usr/bin', programs, nvm].join(':'))
})

test('a profile may print, start programs that stay, or hang', async () => {
  // The background `sleep` keeps the output open for three seconds, longer than the limit of two,
  // so waiting for it would fail.
  const shell = writeShell(`printf 'Welcome\\nPATH=/a\\0'; sleep 3 &`)
  expect(await readLoginShell({ SHELL: shell }, 2000)).toEqual({ PATH: '/a' })
  writeShell('sleep 20')
  await expect(readLoginShell({ SHELL: shell }, 50)).rejects.toThrow('50ms')
  // Endless output runs into the size limit well before the default time limit.
  writeShell('exec yes')
  await expect(readLoginShell({ SHELL: shell })).rejects.toThrow('过大')
  await expect(readLoginShell({ SHELL: '/none' })).rejects.toThrow('ENOENT')
  // Without `SHELL` the system's `/bin/sh` is started.
  expect(await readLoginShell({ MINE: 'x', HOME: home.folder })).toMatchObject({ MINE: 'x' })
})

test('on Windows the registry completes the search path', async () => {
  const readOutput = async (_program: string, [, key = '']: string[]) => {
    if (key.startsWith('HKCU')) throw new Error('no such key')
    // `%SystemRoot%` is filled in from the given environment, and the unknown `%NONE%` becomes an
    // empty entry that is dropped.
    return '\r\nHKEY_LOCAL_MACHINE\\SYSTEM\r\n    Path    REG_EXPAND_SZ    %SystemRoot%\\system32;C:\\Tools;%NONE%\r\n'
  }
  const searchPath = await getWindowsMergedPath(
    'c:\\tools;D:\\mine',
    { SystemRoot: 'C:\\Windows' },
    readOutput,
  )
  // The registry's folders lead, so its `C:\Tools` stays and the host's `c:\tools` is the
  // duplicate.
  expect(searchPath).toBe('C:\\Windows\\system32;C:\\Tools;D:\\mine')
  expect(normalizeWindowsPathEnv({ PATH: 'a', Path: 'b', HOME: 'c', none: undefined }, 'd')).toEqual({
    HOME: 'c',
    Path: 'd',
  })
})

/*
 * Pins down how the environment decides on container mode, the database folder and the workspace
 * folder. Variables are stubbed per test and restored after it, so the functions must read them at
 * the call, not when their module loads.
 */
import { mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { getDbDir, getDockerWorkspaceDir, isDockerMode } from './container.ts'

afterEach(() => vi.unstubAllEnvs())

test('only the exact text true selects container mode', () => {
  for (const value of ['TRUE', '1', '']) {
    vi.stubEnv('KORVANE_DOCKER', value)
    expect(isDockerMode()).toBe(false)
  }
  vi.stubEnv('KORVANE_DOCKER', 'true')
  vi.stubEnv('DB_DIR', '')
  expect(isDockerMode()).toBe(true)
  expect(getDbDir()).toBe('/data/db')
})

test('the databases lie in the home folder of the desktop', () => {
  vi.stubEnv('KORVANE_DOCKER', undefined)
  vi.stubEnv('HOME', '')
  vi.stubEnv('USERPROFILE', '/users/me')
  expect(getDbDir()).toBe(path.join('/users/me', '.korvane'))
  vi.stubEnv('USERPROFILE', undefined)
  expect(getDbDir()).toBe(path.join('~', '.korvane'))
})

test.skipIf(process.platform === 'win32')('a container folder must really lie in the data folders', () => {
  // /tmp can itself be a link, as on macOS; with its real path the expected values match.
  const folder = realpathSync(mkdtempSync('/tmp/korvane-container-'))
  try {
    symlinkSync('/etc', path.join(folder, 'etc'))
    symlinkSync('/srv/none', path.join(folder, 'broken'))
    // Pairs of the configured folder and the one expected in use. /data2/ws merely shares its
    // first letters with /data, /data/../etc resolves to /etc, and the two links lead outside; all
    // four fall back to /data/workspace.
    const cases: [string, string][] = [
      ['/data', '/data'],
      ['/data//ws/', '/data/ws/'],
      [`${folder}/new/ws`, `${folder}/new/ws`],
      ['/data2/ws', '/data/workspace'],
      ['/data/../etc', '/data/workspace'],
      [`${folder}/etc`, '/data/workspace'],
      [`${folder}/broken`, '/data/workspace'],
    ]
    for (const [value, used] of cases) {
      vi.stubEnv('WORKSPACE_DIR', value)
      expect(getDockerWorkspaceDir(), value).toBe(used)
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
})

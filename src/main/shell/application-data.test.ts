import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applicationDataFolder } from './application-data.ts'

let home: string

beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'korvane-home-'))
  vi.stubEnv('HOME', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

test.each([
  ['linux', {}, '.config/korvane'],
  ['linux', { XDG_CONFIG_HOME: 'relative' }, '.config/korvane'],
  ['linux', { XDG_CONFIG_HOME: '<home>/configuration' }, 'configuration/korvane'],
  ['darwin', {}, 'Library/Application Support/korvane'],
  ['win32', { APPDATA: '<home>/Roaming' }, 'Roaming/korvane'],
] as const)('%s with %j', (platform, variables, expected) => {
  const environment = Object.fromEntries(
    Object.entries(variables).map(([name, value]) => [name, value.replace('<home>', home)]),
  )
  const folder = applicationDataFolder(platform, environment)
  expect(folder).toBe(path.join(home, expected))
  expect(statSync(folder).mode & 0o777).toBe(0o700)
})

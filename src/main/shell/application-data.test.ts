/*
 * Checks which folder is picked for each platform. Platform and variables are passed as arguments,
 * while the home folder comes from a HOME variable that is stubbed before each test.
 */
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applicationDataFolder } from './application-data.ts'

const home = '/home/ada'

beforeEach(() => {
  vi.stubEnv('HOME', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
})

test.each([
  ['linux', {}, '.config/korvane'],
  ['linux', { XDG_CONFIG_HOME: 'relative' }, '.config/korvane'],
  ['linux', { XDG_CONFIG_HOME: '<home>/configuration' }, 'configuration/korvane'],
  ['darwin', {}, 'Library/Application Support/korvane'],
  ['win32', { APPDATA: '<home>/Roaming' }, 'Roaming/korvane'],
] as const)('%s with %j', (platform, variables, expected) => {
  // `<home>/Roaming` becomes `/home/ada/Roaming`, so a row can name an absolute path under the
  // stubbed home.
  const environment = Object.fromEntries(
    Object.entries(variables).map(([name, value]) => [name, value.replace('<home>', home)]),
  )
  expect(applicationDataFolder(platform, environment)).toBe(path.join(home, expected))
})

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { settingOperations } from './settings.ts'

const save = settingOperations['app-setting:save']
const get = settingOperations['app-setting:get']

let home: string

beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'korvane-config-'))
  vi.stubEnv('HOME', home)
  vi.stubEnv('KORVANE_DOCKER', '')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(() => {
  SystemConfigStore.resetInstance()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(home, { recursive: true })
})

describe('app settings', () => {
  it('are kept across starts', () => {
    expect(get({ key: 'language' })).toEqual({ success: true, value: null })
    expect(save({ key: 'language', value: 'en' })).toEqual({ success: true })
    SystemConfigStore.resetInstance()
    expect(get({ key: 'language' })).toEqual({ success: true, value: 'en' })
  })

  it('refuse anything but a text and keep what was stored', () => {
    save({ key: 'language', value: 'en' })
    for (const value of [undefined, null, 1, { a: 1 }]) {
      expect(save({ key: 'language', value: value as never })).toEqual({
        success: false,
        error: expect.stringMatching(/^TypeError: /),
      })
    }
    expect(get({ key: 'language' }).value).toBe('en')
  })

  it('answer a failure when the store cannot be opened', () => {
    writeFileSync(path.join(home, '.korvane'), 'a file in place of the folder')
    expect(save({ key: 'language', value: 'en' })).toMatchObject({ success: false })
    expect(get({ key: 'language' })).toEqual({ success: false, value: null })
  })
})

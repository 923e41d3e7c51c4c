/*
 * Tests the app settings and the agent's name by calling the operations directly, with the store
 * in a temporary home folder. The store is a singleton, so HOME has to be stubbed before its first
 * use and the instance dropped after each test. The test of names runs first without a gateway and
 * then with a fake one, covering both ways in which a name reaches the main tab.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig } from '#test/support/config-store.ts'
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
  // Dropped while its folder still exists; the next test then opens a store in a folder of its
  // own.
  SystemConfigStore.resetInstance()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(home, { recursive: true })
})

describe('app settings', () => {
  it('are kept across starts', () => {
    expect(get({ key: 'language' })).toEqual({ success: true, value: null })
    expect(save({ key: 'language', value: 'en' })).toEqual({ success: true })
    // Plays the part of a restart: the next read has to come from the disk instead of the old
    // instance.
    SystemConfigStore.resetInstance()
    expect(get({ key: 'language' })).toEqual({ success: true, value: 'en' })
  })

  it('refuse anything but a text and keep what was stored', () => {
    save({ key: 'language', value: 'en' })
    for (const value of [undefined, null, 1, { a: 1 }]) {
      // String(error) puts the error's name in front of its message, hence the prefix matched
      // here.
      expect(save({ key: 'language', value: value as never })).toEqual({
        success: false,
        error: expect.stringMatching(/^TypeError: /),
      })
    }
    expect(get({ key: 'language' }).value).toBe('en')
  })

  it('answer a failure when the store cannot be opened', () => {
    // A plain file where the folder belongs keeps the store from opening. This must come before
    // the first use of the store, or an open instance would already be there.
    writeFileSync(path.join(home, '.korvane'), 'a file in place of the folder')
    expect(save({ key: 'language', value: 'en' })).toMatchObject({ success: false })
    expect(get({ key: 'language' })).toEqual({ success: false, value: null })
  })
})

describe('names', () => {
  const saveName = settingOperations['name-config:save-agent-name']
  const getTabName = settingOperations['name-config:get-tab-agent-name']

  it("the agent's name is the main tab's, whether that is open or not", () => {
    const store = SystemConfigStore.getInstance()
    store.saveTabConfig(createTabConfig('default', { title: 'Korvane' }))
    store.saveTabConfig(createTabConfig('tab-1'))

    // The name is trimmed, and the answer gives the stored form. As no gateway is set, it goes
    // straight into the main tab's configuration, as title and agent name alike.
    expect(saveName({ agentName: ' Ada ' })).toEqual({ success: true, agentName: 'Ada' })
    expect(store.getTabConfig('default')).toMatchObject({ title: 'Ada', agentName: 'Ada' })
    expect(getTabName({ tabId: 'default' })).toMatchObject({ agentName: 'Ada', userName: 'user' })
    expect(getTabName({ tabId: 'tab-1' })).toMatchObject({ agentName: 'Korvane' })

    const updateTabIdentity = vi.fn()
    const invalidateSessionSystemPrompt = vi.fn()
    // Any object will do for the tab, since the code only asks whether the main tab is open.
    const getTabManager = () => ({ getTab: () => ({}), updateTabIdentity })
    setGlobalGatewayInstance({ getTabManager, invalidateSessionSystemPrompt } as unknown as Gateway)
    saveName({ agentName: 'Eve' })
    expect(updateTabIdentity).toHaveBeenCalledWith('default', 'Eve', 'Eve')
    expect(invalidateSessionSystemPrompt).toHaveBeenCalledWith('default')
    // Emptied by hand, as afterEach does not touch the gateway slot.
    setGlobalGatewayInstance(undefined)
  })

  it('a name that breaks the rules fails the call', () => {
    // Eleven characters are one over the limit. The name operations throw instead of answering a
    // failure, so the call is wrapped in a function.
    expect(() => saveName({ agentName: 'x'.repeat(11) })).toThrow('智能体名字过长（11 字符），最多 10 个字符')
    expect(() => saveName({})).toThrow('智能体名字不能为空')
  })
})

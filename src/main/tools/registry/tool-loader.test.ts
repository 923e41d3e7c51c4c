import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getBoundaryForTab } from '#main/utils/path-security.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { type ChatPlatform, hasEnabledConnectorPlatform } from './connected-platforms.ts'
import type { ToolPlugin } from './tool-interface.ts'
import type { ToolListRow } from './tool-list.ts'
import { ToolLoader } from './tool-loader.ts'

const home = provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

const createPlugin = (create: ToolPlugin['create']): ToolPlugin => ({
  metadata: { id: 'test', name: '', description: '', version: '1.0.0' },
  create,
})

const load = async (list: ToolListRow[], store?: SystemConfigStore) =>
  (await new ToolLoader(home.folder, 'tab-1', undefined, list).loadAllTools(store)).map(({ name }) => name)

test('a tab gets the tools whose conditions hold, up to the first plugin that fails', async () => {
  const store = SystemConfigStore.getInstance()
  store.setToolDisabled('browser', true)
  store.setToolDisabled('bash', true)
  const list: ToolListRow[] = [
    { plugin: createPlugin(async () => createTool('bash')) },
    {
      plugin: createPlugin(() => createTool('browser')),
      isAvailable: ({ isSwitchedOn }) => isSwitchedOn('browser'),
    },
    { plugin: createPlugin(() => []) },
    { plugin: createPlugin(() => ['api_get_name', 'api_approve_pairing'].map((name) => createTool(name))) },
    {
      plugin: createPlugin(() => createTool('feishu')),
      isAvailable: ({ isConnected }) => isConnected('feishu'),
    },
    { plugin: createPlugin(() => Promise.reject(new Error('坏'))) },
    { plugin: createPlugin(() => createTool('never')) },
  ]
  expect(await load(list, store)).toEqual(['bash', 'api_get_name'])
  expect(await load(list)).toEqual(['bash', 'browser', 'api_get_name'])
  store.saveConnectorConfig('feishu-2', '', { appId: 'a', appSecret: 'b', botName: 'c' }, true)
  expect(await load(list, store)).toEqual(['bash', 'api_get_name', 'api_approve_pairing', 'feishu'])
})

test.each<[ChatPlatform, string, Record<string, unknown>, boolean]>([
  ['feishu', 'feishu', { appId: 'a', appSecret: 'b', botName: '' }, false],
  ['wechat', 'wechat-3', {}, true],
  ['wecom', 'wecom-2', { botId: 'a', secret: 'b', botName: 'c' }, true],
  ['smart-kf', 'smart-kf', { wsUrl: 'a', wsKey: 'b' }, true],
  ['smart-kf', 'smart-kf-2', { wsUrl: 'a', wsKey: 'b' }, false],
])('%s is connected by %s with %o: %s', (platform, connectorId, config, isConnected) => {
  const store = SystemConfigStore.getInstance()
  store.saveConnectorConfig(connectorId, '', config, false)
  expect(hasEnabledConnectorPlatform(store, platform)).toBe(false)
  store.setConnectorEnabled(connectorId, true)
  expect(hasEnabledConnectorPlatform(store, platform)).toBe(isConnected)
})

test('what a tool starts is checked by the rules of its own tab', async () => {
  const store = SystemConfigStore.getInstance()
  store.saveTabConfig(createTabConfig('tab-1'))
  store.updateTabBoundFolder('tab-1', '/项目')
  const tool = createTool('read', async () => {
    await Promise.resolve()
    return { content: [], details: { isAllowed: getBoundaryForTab().allows('/项目/a') } }
  })
  for (const [tabId, isAllowed] of [
    ['tab-1', true],
    ['', false],
  ] as const) {
    const loader = new ToolLoader(home.folder, tabId, undefined, [{ plugin: createPlugin(() => tool) }])
    const [bound] = await loader.loadAllTools(store)
    expect((await bound!.execute('1', {})).details).toEqual({ isAllowed })
  }
})

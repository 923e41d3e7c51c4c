import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { messageOperations } from './messages.ts'
import { modelConfigOperations } from './model-config.ts'
import { tabSettingOperations } from './tab-settings.ts'
import { tabOperations } from './tabs.ts'
import { workspaceOperations } from './workspace.ts'

provideTemporaryHome()
const call = serveToPage({
  ...messageOperations,
  ...modelConfigOperations,
  ...tabOperations,
  ...tabSettingOperations,
  ...workspaceOperations,
})
let gateway: Gateway
let sent: (name: string) => unknown[]

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  const pageEvents = new PageEvents()
  const send = vi.spyOn(pageEvents, 'send').mockReturnValue(true)
  sent = (name) => send.mock.calls.filter(([event]) => event === name).map(([, payload]) => payload)
  setPageEvents(pageEvents)
  gateway = new Gateway(pageEvents)
  setGlobalGatewayInstance(gateway)
})
afterEach(async () => {
  await gateway.destroyAsync()
  setGlobalGatewayInstance(undefined)
  setPageEvents(undefined)
  vi.restoreAllMocks()
})

const openChat = (connectorId: string, conversationId = 'c') =>
  gateway.createTab({ type: 'connector', connectorId, conversationId })

test('before there is a gateway, calls that need it fail', async () => {
  setGlobalGatewayInstance(undefined)
  for (const name of [
    'message:send',
    'message:stop',
    'tab:create',
    'tab:get-all',
    'skill-manager',
  ] as const) {
    await expect(call(name, {})).rejects.toThrow('Gateway 未初始化')
  }
  expect(await call('tab:rename', { tabId: 'a', title: 'b' })).toEqual({
    success: false,
    error: 'Gateway 未初始化',
  })
  expect(await call('task-completion:unread-get')).toEqual({ success: true, tabIds: [] })
  expect(await call('system-prompt:invalidate')).toBeUndefined()
})

test('agents are created, listed, opened, put in order and closed', async () => {
  const created = await call('tab:create', { title: '甲' })
  const id = created.success ? created.tab.id : ''
  expect(created).toMatchObject({ tab: { title: '甲', messages: [], messagesLoaded: false } })
  expect(await call('tab:create', { title: 1 as never })).toMatchObject({ success: false })
  expect(await call('tab:get-all')).toMatchObject({ tabs: [{ id }, { id: 'default' }] })
  expect(await call('tab:switch', { tabId: id, activate: false })).toEqual({ success: true, messages: [] })
  expect(await call('tab:switch', { tabId: 'gone' })).toEqual({ success: false, error: 'Tab 不存在: gone' })

  await call('tab:save-sort-order', { tabOrders: [{ id, sortOrder: 5 }] })
  expect(await call('tab:get-all')).toMatchObject({ tabs: [{ id: 'default' }, { id }] })
  expect(await call('tab:save-sort-order', { tabOrders: [{ id, sortOrder: Number.NaN }] })).toMatchObject({
    success: false,
  })
  expect(await call('tab:close', { tabId: id })).toEqual({ success: true })
  expect(await call('tab:close', { tabId: 'default' })).toEqual({ success: false, error: '不能关闭默认窗口' })
})

test('a title is checked, kept apart from others and marked with its platform', async () => {
  await gateway.createTab({ title: '乙' })
  const chat = await openChat('feishu-1')
  const rename = (title: string, tabId = chat.id) => call('tab:rename', { tabId, title })
  for (const [title, answer] of [
    ['  ', { success: false, error: '名称不能为空' }],
    ['字'.repeat(17), { success: false, error: '名称不能超过 16 个字符' }],
    ['销售', { success: true, title: 'FS-销售' }],
    ['FS-销售', { success: true, title: 'FS-销售' }],
  ] as const) {
    expect(await rename(title)).toEqual(answer)
  }
  expect(await rename('乙', 'default')).toEqual({ success: false, error: '名称 "乙" 已被其他 Tab 使用' })
  expect(sent('name-config:updated').at(-1)).toEqual({
    tabId: chat.id,
    title: 'FS-销售',
    agentName: 'FS-销售',
  })
})

test("a chat account's work prompt reaches all its conversations, its folders only the next ones", async () => {
  const [one, two, other] = [
    await openChat('dingtalk-1', 'a'),
    await openChat('dingtalk-1', 'b'),
    await openChat('dingtalk-2'),
  ]
  await call('tab:set-work-prompt', { tabId: one.id, workPrompt: 'x'.repeat(12_000) })
  const prompts = [one, two, other].map(
    ({ id }) => SystemConfigStore.getInstance().getTabConfig(id)?.workPrompt?.length,
  )
  expect(prompts).toEqual([10_000, 10_000, undefined])
  const setting = (key: string) => SystemConfigStore.getInstance().getAppSetting(key)
  expect(setting('dingtalk_work_prompt_dingtalk-1')).toHaveLength(10_000)
  await call('tab:set-work-prompt', { tabId: one.id, workPrompt: '' })
  expect(await call('tab:get-work-prompt', { tabId: two.id })).toEqual({ success: true, workPrompt: '' })

  const kf = await openChat('smart-kf', 'user||kf-7')
  await call('tab:set-workspace-dirs', { tabId: kf.id, dirs: ['/a'] })
  expect(setting('smart_kf_workspace_dirs_kf-7')).toBe('["/a"]')
  expect(await call('tab:get-workspace-dirs', { tabId: kf.id })).toEqual({
    success: true,
    workspaceDirs: ['/a'],
  })
  await call('tab:set-workspace-dirs', { tabId: kf.id, dirs: [] })
  expect(setting('smart_kf_workspace_dirs_kf-7')).toBe('[]')
  expect(await call('tab:get-workspace-dirs', { tabId: kf.id })).toEqual({
    success: true,
    workspaceDirs: null,
  })
})

test('full access is granted only on purpose, and never in a container', async () => {
  const tabId = 'default'
  const read = async () => (await call('tab:get-security-boundary', { tabId })).fullAccess
  await call('tab:set-full-access', { tabId, fullAccess: 'yes' as never })
  expect(await read()).toBe(false)
  await call('tab:set-full-access', { tabId, fullAccess: true })
  expect(await read()).toBe(true)
  vi.stubEnv('KORVANE_DOCKER', 'true')
  expect(await read()).toBe(false)
  vi.stubEnv('KORVANE_DOCKER', undefined)
})

test('models get their missing limits, and a refused list changes nothing', async () => {
  const profile = {
    providerType: 'custom',
    providerId: 'custom',
    providerName: '',
    baseUrl: 'https://m.example',
    modelId: 'unknown-model',
    apiKey: 'k',
    contextWindow: 64_000,
  }
  expect(await call('model-config:get')).toEqual({ success: true, data: { success: true } })
  await call('model-config:profiles:save', { profiles: [profile] })
  const stored = await call('model-config:profiles:get')
  expect(stored).toMatchObject({ data: { profiles: [{ contextWindow: 64_000, maxTokens: 32_000 }] } })
  expect(sent('model-config:updated')).toHaveLength(1)
  expect(await call('model-config:profiles:save', { profiles: [] })).toEqual({
    success: true,
    data: { success: false, error: '至少需要保留一个模型配置。' },
  })
  expect(await call('model-config:profiles:get')).toEqual(stored)
})

test('folders are saved whole or not at all', async () => {
  const before = await call('workspace:get-settings')
  expect(await call('workspace:save-settings', { workspaceDir: '/a' })).toMatchObject({ success: false })
  const noFolder = { dir: {} } as unknown as { dir: string }
  expect(await call('workspace:add-workspace-dir', noFolder)).toMatchObject({ success: false })
  expect(await call('workspace:get-settings')).toEqual(before)
  expect(await call('workspace:add-workspace-dir', { dir: '/b' })).toMatchObject({
    settings: { workspaceDirs: [expect.any(String), '/b'] },
  })
  expect(await call('workspace:add-workspace-dir', { dir: '/b' })).toEqual({
    success: false,
    error: '安全边界目录已存在: /b',
  })
})

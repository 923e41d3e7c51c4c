/*
 * Drives the connector operations the way the page does, through `call`, against a real settings
 * store in a temporary home. Gateway and page events live in global slots: a test that needs them
 * puts in a stub, and `afterEach` empties both, so the next test starts without them. The
 * expectations look at the answers, at what the store holds afterwards and at the calls the stubs
 * received.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { connectorOperations } from './connectors.ts'

provideTemporaryHome()
const call = serveToPage(connectorOperations)

beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  setGlobalGatewayInstance(undefined)
  setPageEvents(undefined)
  vi.restoreAllMocks()
})

test('a failure travels inside the envelope', async () => {
  // No gateway is set here, so `requireGateway` throws. The outer `success` only says that the
  // call got through; the operation's own result is in `data`.
  expect(await call('connector:direct-reply', { tabId: 'tab-1', content: 'Hi' })).toEqual({
    success: true,
    data: { success: false, error: 'Gateway 未初始化' },
  })
  // The damaged text makes `JSON.parse` throw, and `dirs: null` then comes from the `fields` given
  // to `answerFailure`.
  SystemConfigStore.getInstance().setAppSetting('folders', '{damaged')
  expect(await call('connector:get-kf-workspace-dirs', { settingKey: 'folders' })).toMatchObject({
    data: { success: false, dirs: null },
  })
})

test('the page learns how many users still wait for an approval', async () => {
  const store = SystemConfigStore.getInstance()
  const send = vi.fn()
  setPageEvents(new PageEvents({ isDestroyed: () => false, send }))
  for (const code of ['111111', '222222']) store.savePairingRecord('feishu-1', `user-${code}`, code)

  await call('connector:approve-pairing', { pairingCode: '111111' })
  // An unknown code approves nobody, yet the count is sent again. Two users wait at first: the
  // approval leaves 1, this call still 1, the deletion 0.
  await call('connector:approve-pairing', { pairingCode: 'unknown' })
  await call('connector:delete-pairing', { connectorId: 'feishu-1', userId: 'user-222222' })
  expect(send.mock.calls.map(([name, { pendingCount }]) => [name, pendingCount])).toEqual(
    [1, 1, 0].map((count) => ['connector:pending-count-updated', count]),
  )
})

test('prompt and folders of an account or connector reach its open tabs and no others', async () => {
  const store = SystemConfigStore.getInstance()
  // Tabs `a` and `b` share a connector and differ only in the account after `||`; `c` belongs to
  // another connector and `d` to none.
  const tabs = [
    { id: 'a', connectorId: 'smart-kf', conversationId: 'user||one' },
    { id: 'b', connectorId: 'smart-kf', conversationId: 'user||two' },
    { id: 'c', connectorId: 'wecom-1' },
    { id: 'd' },
  ]
  for (const { id } of tabs) store.saveTabConfig(createTabConfig(id, { type: 'connector' }))
  const invalidateSessionSystemPrompt = vi.fn()
  const destroySessionRuntime = vi.fn()
  const gateway = { getAllTabs: () => tabs, invalidateSessionSystemPrompt, destroySessionRuntime }
  setGlobalGatewayInstance(gateway as unknown as Gateway)
  const read = (field: 'workPrompt' | 'workspaceDirs') =>
    tabs.map(({ id }) => store.getTabConfig(id)?.[field])

  const prompt = { settingKey: 'smart_kf_work_prompt_one', connectorId: 'smart-kf' }
  // One character above the limit, so the last is cut off. The end of the key, `one`, picks tab
  // `a` and spares `b`.
  await call('connector:save-work-prompt', { ...prompt, workPrompt: 'x'.repeat(10_001) })
  expect(read('workPrompt').map((text) => text?.length)).toEqual([10_000, undefined, undefined, undefined])
  expect(store.getAppSetting('smart_kf_work_prompt_one')).toHaveLength(10_000)
  expect(invalidateSessionSystemPrompt.mock.calls).toEqual([['a']])

  const folders = { settingKey: 'wecom_workspace_dirs_wecom-1', connectorId: 'wecom-1' }
  await call('connector:save-kf-workspace-dirs', { ...folders, dirs: ['/work'] })
  // This connector has no accounts, so its id alone selects tab `c`.
  expect(read('workspaceDirs')).toEqual([undefined, undefined, ['/work'], undefined])
  expect(await call('connector:get-kf-workspace-dirs', folders)).toMatchObject({ data: { dirs: ['/work'] } })
  await call('connector:save-kf-workspace-dirs', { ...folders, dirs: null })
  expect(store.getTabConfig('c')?.workspaceDirs).toBeUndefined()
  // One call for setting the folders and one for clearing them.
  expect(destroySessionRuntime.mock.calls).toEqual([['c'], ['c']])
})

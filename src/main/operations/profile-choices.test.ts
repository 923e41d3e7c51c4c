/*
 * Checks how a tab's choice of model, image tool and video tool profile is stored and answered,
 * calling the operations through serveToPage and looking into the SystemConfigStore afterwards. A
 * fake gateway offers two open tabs, one persistent and one not, and a mocked
 * updateSessionModelConfig shows when the agent is told. Each test saves its own profiles, since
 * the fallback to a default depends on them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { profileChoiceOperations } from './profile-choices.ts'

provideTemporaryHome()
const call = serveToPage(profileChoiceOperations)
/**
 * Shared by all tests, so afterEach has to clear it: later tests count its calls.
 */
const updateSessionModelConfig = vi.fn()

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  // Only the first tab is persistent. The second lacks the flag and so must not get a stored
  // configuration.
  const tabs: Partial<AgentTab>[] = [
    { id: 'tab-1', title: 'Chat', type: 'connector', connectorId: 'feishu-1', isPersistent: true },
    { id: 'task-tab-1', title: 'Run' },
  ]
  const open = tabs.map((tab) => ({ createdAt: 1, lastActiveAt: 2, ...tab }))
  const getTab = (id: string) => open.find((tab) => tab.id === id)
  // Has just the members that the operations touch. The cast hides the rest, so a new gateway call
  // in that code needs an addition here.
  const gateway = { getTabManager: () => ({ getTab }), updateSessionModelConfig }
  setGlobalGatewayInstance(gateway as unknown as Gateway)
})
afterEach(() => {
  setGlobalGatewayInstance(undefined)
  vi.restoreAllMocks()
  updateSessionModelConfig.mockClear()
})

/**
 * Only the id main is marked as default, which makes it the profile that the model fallbacks below
 * lead to.
 */
const draft = (id: string) => ({
  id,
  isDefault: id === 'main',
  providerType: 'custom',
  providerId: 'custom',
  providerName: 'Custom',
  baseUrl: 'https://model.example',
  modelId: `model-${id}`,
  apiKey: 'key',
})

test("a tab's model is stored with the tab and given to its agent", async () => {
  const choose = (tabId: string, selectedModelConfigId: string | null) =>
    call('tab:set-selected-model-config', { tabId, selectedModelConfigId })
  // No profile is stored yet, so there is not even a default one to answer.
  expect(await choose('tab-1', null)).toEqual({ success: true, selectedModelConfigId: null })

  const store = SystemConfigStore.getInstance()
  store.saveModelConfigProfiles([draft('main'), draft('other')])
  expect(await choose('tab-1', 'other')).toEqual({ success: true, selectedModelConfigId: 'other' })
  // Title, type and connector come from the open tab: choosing a profile has stored the whole tab,
  // not just the id.
  expect(store.getTabConfig('tab-1')).toMatchObject({
    title: 'Chat',
    type: 'connector',
    connectorId: 'feishu-1',
    isPersistent: true,
    selectedModelConfigId: 'other',
  })
  expect(updateSessionModelConfig).toHaveBeenLastCalledWith(
    'tab-1',
    expect.objectContaining({ modelId: 'model-other' }),
  )

  // A profile that is gone stands for the default one, as does none.
  expect(await choose('tab-1', 'gone')).toEqual({ success: true, selectedModelConfigId: 'main' })
  // The id of the profile that was found is stored, not the one asked for.
  expect(store.getTabConfig('tab-1')?.selectedModelConfigId).toBe('main')
  expect(await choose('tab-1', null)).toEqual({ success: true, selectedModelConfigId: 'main' })
  // Choosing none stores no id, although the answer names main. The tab then follows the default
  // profile, whereas the call before tied it to main.
  expect(store.getTabConfig('tab-1')?.selectedModelConfigId).toBeUndefined()
  expect(await call('tab:get-selected-model-config', { tabId: 'tab-1' })).toMatchObject({
    selectedModelConfigId: 'main',
    profile: { modelId: 'model-main' },
  })
})

test('the run of a scheduled task takes its model without being stored', async () => {
  const store = SystemConfigStore.getInstance()
  store.saveModelConfigProfiles([draft('main'), draft('other')])
  const input = { tabId: 'task-tab-1', selectedModelConfigId: 'other' }
  expect(await call('tab:set-selected-model-config', input)).toMatchObject({ selectedModelConfigId: 'other' })
  // The tab is not persistent, so it is not stored first, and saving the choice creates no
  // configuration for it. The agent is still told once.
  expect(store.getTabConfig('task-tab-1')).toBeNull()
  expect(updateSessionModelConfig).toHaveBeenCalledOnce()
})

test('image and video tools have choices of their own', async () => {
  const store = SystemConfigStore.getInstance()
  const tool = (id: string) => ({ id, model: id, apiUrl: 'https://tool.example', apiKey: 'key' })
  // The ids of the two kinds don't overlap, so a mix-up between image and video profiles would
  // show.
  store.saveImageToolConfigProfiles([tool('a'), tool('b')])
  store.saveVideoToolConfigProfiles([tool('c'), tool('d')])
  const tabId = 'tab-1'
  await call('tab:set-selected-image-tool-config', { tabId, selectedImageToolConfigId: 'b' })
  await call('tab:set-selected-video-tool-config', { tabId, selectedVideoToolConfigId: 'd' })
  // Both ids are there after the second call, so setting one choice leaves the other alone.
  expect(store.getTabConfig(tabId)).toMatchObject({
    selectedImageToolConfigId: 'b',
    selectedVideoToolConfigId: 'd',
  })
  expect(await call('tab:get-selected-image-tool-config', { tabId })).toMatchObject({ profile: { id: 'b' } })
  expect(await call('tab:get-selected-video-tool-config', { tabId })).toMatchObject({ profile: { id: 'd' } })
  // Tool choices are stored only; the session's model is not touched by them.
  expect(updateSessionModelConfig).not.toHaveBeenCalled()
})

/*
 * Drives the settings by keys, clicks and typed text against a fake host that keeps its model
 * profiles in memory. The tests build a host, open the model page by its shortcut, and then
 * compare what is drawn, what the toasts said and what the host has stored. A test can change the
 * host's fields midway to make the next read, save or model trial turn out differently. Toasts and
 * local storage are shared by the tests, so both are emptied after each one.
 */
import { act, useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { publishUpdateInfo } from '#renderer/state/workbench/update-info.ts'
import { subscribeToasts, type ToastRecord } from '#renderer/toast/toast.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { ModelConfigProfile, ModelConfigProfileDraft } from '#types/config.ts'
import type { ModelProblem } from '#types/operations/model-config.ts'
import { getKeptModelEdits, keepModelEdits } from '../settings/model/kept-model-edits.ts'
import { SystemSettings } from './SystemSettings.tsx'

/**
 * The id doubles as name and model id, so the Model ID field alone tells which profile is shown.
 * `fields` is spread last and wins over the defaults.
 */
const createProfile = (id: string, fields: Partial<ModelConfigProfile> = {}): ModelConfigProfile => ({
  id,
  name: id,
  modelId: id,
  providerType: 'custom',
  providerId: 'custom',
  providerName: '自定义',
  baseUrl: 'https://models.example/v1',
  apiType: 'openai-completions',
  apiKey: 'not-a-real-key',
  isDefault: false,
  sortOrder: 0,
  createdAt: 1,
  updatedAt: 1,
  ...fields,
})

/** The host with its stored profiles. `isReadable` turned off, it can't tell them. */
function createHost(profiles: ModelConfigProfileDraft[]) {
  // The bridge reads this object anew at each call, so a field set after the page is drawn takes
  // effect with the next request.
  const host = {
    profiles,
    isReadable: true,
    saves: 0,
    refusal: '',
    trial: { success: true, problem: undefined as ModelProblem | undefined },
  }
  // Success has two layers: the outer one belongs to the call, the one inside `data` to the
  // operation. A refused save is therefore a success outside and a failure inside.
  const answer = (data: object) => ({ success: true, data })
  const listeners = new Map<string, (payload: unknown) => void>()
  const bridge = {
    getAppSetting: async () => ({ success: true, value: null }),
    // Hands out a clone, so edits in the page can't reach the stored profiles without a save.
    getModelConfigProfiles: async () =>
      answer(
        host.isReadable
          ? { success: true, profiles: structuredClone(host.profiles) }
          : { success: false, error: 'locked' },
      ),
    // A refusal returns before anything is counted or stored, so `saves` counts just the accepted
    // ones. An empty or zero context window is stored as 1000, a value by which a test can tell
    // that the page shows what the host made of its draft.
    saveModelConfigProfiles: async (drafts: ModelConfigProfileDraft[]) => {
      if (host.refusal) return answer({ success: false, error: host.refusal })
      host.saves += 1
      host.profiles = drafts.map((draft) => ({ ...draft, contextWindow: draft.contextWindow || 1000 }))
      return answer({ success: true })
    },
    tryModelConfig: async () => host.trial,
    // The selected model has the same id as the agent: agent 'b' has chosen profile 'b'. That is
    // how a test picks the profile it starts with.
    getTabSelectedModelConfig: async (tabId: string) => ({
      success: true,
      selectedModelConfigId: tabId,
      profile: null,
    }),
  }
  stubBridge(bridge as unknown as KorvaneBridge, {
    invoke: async (channel) => {
      // The last test needs this failure to reach the retry label; other channels succeed.
      if (channel === 'update:download') throw new Error('offline')
      return answer({ success: true })
    },
    on: (name, listener) => {
      // Keeps one listener per event name; a later one replaces the earlier.
      listeners.set(name, listener)
      return listener
    },
    removeListener: () => {},
  })
  return { host, tell: (name: string, payload: unknown) => listeners.get(name)?.(payload) }
}

/**
 * Holds `isOpen` in place of the app, because the settings only ask for opening and closing
 * through callbacks. The desktop runtime matters too: without it there is no shortcuts page to
 * switch to.
 */
function Page({ activeTabId }: { activeTabId: string }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <ShortcutProvider runtime="desktop" os="linux">
      <ConfirmProvider>
        <SystemSettings
          isOpen={isOpen}
          onOpen={() => setIsOpen(true)}
          onClose={() => setIsOpen(false)}
          activeTabId={activeTabId}
          pendingPairingCount={0}
        />
      </ConfirmProvider>
    </ShortcutProvider>
  )
}

/**
 * Call `createHost` first, as the page reads its profiles from the stubbed bridge. The language is
 * stored before the first render because the tests find controls by their English labels.
 */
async function openModelSettings(activeTabId = 'b') {
  localStorage.setItem('korvane-language', 'en')
  const page = await renderPage(<Page activeTabId={activeTabId} />)
  await page.press('l', { code: 'KeyL', ctrlKey: true, altKey: true })
  return page
}

const toasts: (string | undefined)[] = []
subscribeToasts((record: ToastRecord) => toasts.push('text' in record ? record.text : undefined))
const value = (field: HTMLElement) => (field as HTMLInputElement).value

afterEach(() => {
  // Emptied in place, since the subscription made once for the whole file keeps pushing into this
  // same array.
  toasts.length = 0
  localStorage.clear()
})

it('a first model needs only its key', async () => {
  const { host } = createHost([])
  const page = await openModelSettings()
  await page.click('Save Model Configs')
  expect(toasts).toEqual(['API URL, Model ID and API Key are required'])
  expect(page.text()).toContain('Required')

  await page.fill('API Key*', 'not-a-real-key')
  await page.click('Save Model Configs')
  expect(host.profiles).toMatchObject([
    { providerType: 'korvane', modelId: 'deepseek-flash', apiKey: 'not-a-real-key', isDefault: true },
  ])
  // The host has filled what was left empty.
  expect(value(page.control('Context Window'))).toBe('1000')
  expect(page.text()).not.toContain('Unsaved changes')
  expect(page.text()).toContain('The model answers')

  // The trial still counts as a success; the problem it carries is what the page shows, until the
  // field it concerns is edited.
  host.trial.problem = { kind: 'key', detail: 'No such key' }
  await page.click('Save Model Configs')
  expect(page.text()).toContain('The API key was refused.')
  await page.fill('API Key*', 'another-key')
  expect(page.text()).not.toContain('refused')
})

it('copies, deletes and retypes models, of which one is always the default', async () => {
  const { host } = createHost([createProfile('a', { isDefault: true }), createProfile('b')])
  const page = await openModelSettings()
  // Agent 'b' has selected 'b', so the copy below is made of 'b', not of the default.
  expect(value(page.control('Model ID*'))).toBe('b')
  await page.click('Copy Config')
  await page.fill('Model ID*', 'c')
  // The item is found by its texts run together: name, provider and default mark. Deleting 'a'
  // passes the default on to 'b' and shows it, so the new provider goes to 'b' and not to the copy
  // 'c'.
  await page.click('aCustomDefault')
  await page.click('Delete')
  await page.click('Provider')
  await page.click('Korvane (Gemini)')
  await page.click('Save Model Configs')
  expect(host.profiles).toMatchObject([
    { id: 'b', modelId: 'gemini-3.7-flash', maxTokens: 128_000, isDefault: true, sortOrder: 0 },
    { name: 'c', apiKey: 'not-a-real-key', isDefault: false, sortOrder: 1 },
  ])
})

it('stored models stay when they could not be shown', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { host } = createHost([createProfile('a', { isDefault: true })])
  host.isReadable = false
  const page = await openModelSettings()
  await page.fill('API Key*', 'not-a-real-key')
  await page.click('Save Model Configs')
  // Saving a list that was never read would replace the stored profiles with the one typed here,
  // so the host must not be asked to save at all.
  expect([toasts, host.saves]).toEqual([['Save failed, please try again'], 0])

  // Once the list can be read, the same save puts the typed model behind 'a', which stays the
  // default.
  host.isReadable = true
  await page.click('Save Model Configs')
  expect(host.profiles).toMatchObject([
    { id: 'a', isDefault: true },
    { modelId: 'deepseek-flash', isDefault: false },
  ])
})

it('what was typed outlives a change of the agent, and leaving asks for it', async () => {
  const { host } = createHost([createProfile('a', { isDefault: true }), createProfile('b')])
  const page = await openModelSettings()
  await page.render(<Page activeTabId="a" />)
  expect(value(page.control('Model ID*'))).toBe('a')
  await page.fill('API Key*', 'typed')
  // Agent 'b' would show its own profile, but unsaved edits hold the page at 'a'.
  await page.render(<Page activeTabId="b" />)
  expect(value(page.control('API Key*'))).toBe('typed')

  await page.press('Escape')
  await page.click('Back')
  // A refused save must also stop the change of page, or the typed key would be lost.
  host.refusal = 'disk full'
  await page.press('/', { code: 'Slash', ctrlKey: true })
  await page.click('Save')
  expect(toasts).toEqual(['disk full'])
  expect(value(page.control('API Key*'))).toBe('typed')

  // The same steps with a willing host now lead to the shortcuts page. Nothing is unsaved after
  // that, so the final Escape closes without a question.
  host.refusal = ''
  await page.press('/', { code: 'Slash', ctrlKey: true })
  await page.click('Save')
  expect(page.text()).toContain('Open Command Palette')
  expect(host.profiles[0]).toMatchObject({ apiKey: 'typed' })
  await page.press('Escape')
  expect(page.text()).toBe('')
})

it('unsaved models outlive the page, but not the user’s leave', async () => {
  createHost([createProfile('a', { isDefault: true })])
  const page = await openModelSettings()
  await page.fill('API Key*', 'typed')
  // Taken before the discard, which clears the kept edits, and put back later to stand for a page
  // that went away without the user leaving it.
  const kept = getKeptModelEdits()
  await page.press('Escape')
  await page.click('Discard')
  expect(getKeptModelEdits()).toBeUndefined()

  keepModelEdits(kept)
  await page.press('l', { code: 'KeyL', ctrlKey: true, altKey: true })
  expect(value(page.control('API Key*'))).toBe('typed')
  expect(page.text()).toContain('Unsaved changes')
})

it('tells of a newer version until it is there, and changes its language at once', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { tell } = createHost([])
  const page = await openModelSettings()
  await act(async () => publishUpdateInfo({ version: '9.0.0' }))
  await page.click('Download v9.0.0')
  await page.click('中')
  expect(page.text()).toContain('系统设置')
  page.control('下载失败，点击重试')
  // 41.6 is rounded to 42, and the progress event moves the button from its failed state back to a
  // busy one.
  await act(async () => tell('update-download-progress', { percent: 41.6 }))
  expect(page.control('正在下载更新... 42%')).toHaveProperty('disabled', true)
})

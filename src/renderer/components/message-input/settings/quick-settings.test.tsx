/*
 * Tests the three quick settings through the rendered page, with a stubbed bridge in place of the
 * host. They cover late answers after a change of tab, refused choices, the question before full
 * access, updates pushed by the host, and the panel that stays open between two choices. The mocks
 * are shared by the tests and set up anew before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { ModelConfigProfile, ToolConfigProfile } from '#types/config.ts'
import type { TabUpdate } from '#types/event-payloads.ts'
import { GenerationModelQuickConfig } from './GenerationModelQuickConfig.tsx'
import { ModelQuickConfig } from './ModelQuickConfig.tsx'
import { SecurityBoundaryToggle } from './SecurityBoundaryToggle.tsx'

/**
 * The first profile, large, is the default, while the stub below selects small. A list showing
 * small therefore proves that the tab's choice wins over the default.
 */
const profiles = ['large', 'small', 'other'].map(
  (id, index) => ({ id, modelId: id, isDefault: index === 0 }) as ModelConfigProfile,
)
const getTabSelectedModelConfig = vi.fn<KorvaneBridge['getTabSelectedModelConfig']>()
const setTabSelectedModelConfig = vi.fn<KorvaneBridge['setTabSelectedModelConfig']>()
const setTabFullAccess = vi.fn<KorvaneBridge['setTabFullAccess']>()
/**
 * Filled in when the toggle subscribes to tab updates, so it can be called only after a page has
 * been rendered.
 */
let tellTabUpdated: (update: TabUpdate) => void

beforeEach(() => {
  // Resetting also drops the answers that an earlier test has set, so the usual selection has to
  // be given again afterwards.
  vi.resetAllMocks()
  getTabSelectedModelConfig.mockResolvedValue({
    success: true,
    selectedModelConfigId: 'small',
    profile: null,
  })
  stubBridge({
    // The profiles are nested in data here, while the tool stubs further down give them directly;
    // both shapes have to work.
    getModelConfigProfiles: async () => ({ success: true, data: { success: true, profiles } }),
    getTabSelectedModelConfig,
    setTabSelectedModelConfig,
    onModelConfigUpdate: () => () => {},
    getTabSecurityBoundary: async () => ({ success: true, fullAccess: false }),
    setTabFullAccess,
    onTabUpdated(listener) {
      tellTabUpdated = listener
      return () => {}
    },
  })
})

/**
 * The toggle needs the confirm provider for its question. Taking the tab's id as a parameter lets
 * a test draw the same tree again for another tab.
 */
const draw = (tabId: string) => (
  <ShortcutProvider runtime="web" os="linux">
    <ConfirmProvider>
      <ModelQuickConfig language="zh" tabId={tabId} disabled={false} />
      <SecurityBoundaryToggle language="zh" tabId={tabId} disabled={false} />
    </ConfirmProvider>
  </ShortcutProvider>
)

it('shows the model of the agent on screen, whatever answers come late', async () => {
  const first = Promise.withResolvers<void>()
  // Holds back the answer for the first tab until the test releases it, while the second tab is
  // answered at once.
  getTabSelectedModelConfig.mockImplementation(async (tabId) => {
    if (tabId === 'first') await first.promise
    return { success: true, selectedModelConfigId: tabId === 'first' ? 'small' : 'other', profile: null }
  })
  const page = await renderPage(draw('first'))
  await page.render(draw('second'))
  // The first tab's small arrives only now, with the second tab on screen. Its load number is
  // outdated, so other has to stay.
  first.resolve()
  await page.render(draw('second'))
  expect(page.control('选择当前 Tab 使用的模型').textContent).toBe('other')
})

it('a refused choice shows again what the agent uses', async () => {
  const page = await renderPage(draw('tab'))
  const select = page.control('选择当前 Tab 使用的模型')
  // Both rows run on the same page, one after the other. The refusal must bring back small from
  // the other shown in advance, and the next attempt then succeeds from there.
  for (const [answer, shown] of [
    [{ success: false, error: 'no' }, 'small'],
    [{ success: true, selectedModelConfigId: 'other' }, 'other'],
  ] as const) {
    setTabSelectedModelConfig.mockResolvedValueOnce(answer)
    await page.click('选择当前 Tab 使用的模型')
    await page.click('other')
    expect(select.textContent).toBe(shown)
  }
})

it('full access is given only after a question, and follows the host', async () => {
  const page = await renderPage(draw('tab'))
  const select = page.control('选择文件访问模式')
  const chooseFullAccess = async () => {
    await page.click('选择文件访问模式')
    // The option is found by its whole text, which is the label followed directly by the
    // description.
    await page.click('完全授权跳过安全边界检查，可访问系统所有目录')
  }
  await chooseFullAccess()
  await page.click('取消')
  // Cancelling must end the matter before the host hears of it.
  expect(setTabFullAccess).not.toHaveBeenCalled()

  // Now the question is confirmed but the host refuses, so the toggle has to return to the
  // boundary.
  setTabFullAccess.mockResolvedValue({ success: false, error: 'disk full' })
  await chooseFullAccess()
  await page.click('开启完全授权')
  // Exactly once also covers the cancelled attempt before, since the mock isn't cleared in
  // between.
  expect(setTabFullAccess).toHaveBeenCalledExactlyOnceWith('tab', true)
  expect(select.textContent).toBe('安全边界')

  // Neither update may change the toggle: the first is for another tab, and the second says
  // nothing about full access.
  tellTabUpdated({ tabId: 'another', fullAccess: true })
  tellTabUpdated({ tabId: 'tab', title: 'New title' })
  await page.render(draw('tab'))
  expect(select.textContent).toBe('安全边界')
  // A change that comes from the host is shown without any question.
  tellTabUpdated({ tabId: 'tab', fullAccess: true })
  await page.render(draw('tab'))
  expect(select.textContent).toBe('完全授权')
})

it('the tools for images and for videos are chosen each on its own, without closing their panel', async () => {
  // None of these profiles is marked as default, so the first of a list is the fallback.
  const toProfiles = (...models: string[]) =>
    models.map((model) => ({ id: model, model }) as ToolConfigProfile)
  const chosen: unknown[] = []
  stubBridge({
    getImageToolConfigProfiles: async () => ({ success: true, profiles: toProfiles('paint', 'draw') }),
    getVideoToolConfigProfiles: async () => ({ success: true, profiles: toProfiles('film', 'clip') }),
    getTabSelectedImageToolConfig: async () => ({
      success: true,
      selectedImageToolConfigId: 'draw',
      profile: null,
    }),
    getTabSelectedVideoToolConfig: async () => ({
      success: true,
      selectedVideoToolConfigId: null,
      profile: null,
    }),
    // Collects the tab's id and the chosen id, so the check below sees both.
    async setTabSelectedImageToolConfig(...choice) {
      chosen.push(['image', ...choice])
      return { success: true, selectedImageToolConfigId: 'paint' }
    },
    async setTabSelectedVideoToolConfig(...choice) {
      chosen.push(['video', ...choice])
      return { success: true, selectedVideoToolConfigId: 'clip' }
    },
  })
  const page = await renderPage(
    <ShortcutProvider runtime="web" os="linux">
      <GenerationModelQuickConfig language="zh" tabId="tab" disabled={false} />
    </ShortcutProvider>,
  )
  const shown = () => ['选择生图工具', '选择视频工具'].map((label) => page.control(label).textContent)
  await page.click('选择生图工具和视频工具')
  // The image tool shows its stored choice, draw, although paint comes first. The video tool has
  // null stored and falls back to film, the first.
  expect(shown()).toEqual(['draw', 'film'])
  // The panel was opened once, above. Had the pick of paint closed it, the video list could not be
  // found for the next click.
  await page.click('选择生图工具')
  await page.click('paint')
  await page.click('选择视频工具')
  await page.click('clip')
  expect(chosen).toEqual([
    ['image', 'tab', 'paint'],
    ['video', 'tab', 'clip'],
  ])
  expect(shown()).toEqual(['paint', 'clip'])
})

/*
 * Drives a whole Gateway against a local model server with scripted answers and a temporary home.
 * Messages go in through the gateway's public methods; the tests then look at the requests the
 * server received, the events sent to the page and the history on disk. Answers can be held open
 * at a chosen point, which lets a test delete, close, reload or shut down in the middle of a run
 * without relying on timing.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { ModelConfigProfileDraft } from '#types/config.ts'
import { Gateway } from './gateway.ts'

provideTemporaryHome()
let gateway: Gateway | undefined

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // Runtimes get no tools, so the scripted answers alone decide how a run goes.
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue([])
})
afterEach(async () => {
  // Ends the gateway of each test before the next one starts, also when a test has put a second
  // gateway in this variable.
  await gateway?.destroyAsync()
  gateway = undefined
  setGlobalGatewayInstance(undefined)
})

function saveModels(baseUrl: string, ...modelIds: string[]): string[] {
  const store = SystemConfigStore.getInstance()
  const profiles: ModelConfigProfileDraft[] = modelIds.map((modelId) => ({
    id: modelId,
    providerType: 'custom',
    providerId: 'custom',
    providerName: 'Custom',
    apiKey: 'abc-test-key',
    modelId,
    baseUrl,
  }))
  // The saved list takes the place of the earlier one: after a call with 'n' alone, requests go to
  // 'n' and no longer to 'm'.
  store.saveModelConfigProfiles(profiles)
  return modelIds
}

async function startGateway(script: ScriptedAnswer[]) {
  const server = await startModelServer(script)
  saveModels(`${server.url}/v1`, 'm')
  const pageEvents = new PageEvents()
  // Nothing reaches a window; the recorded calls are what getEvents filters by event name.
  const sent = vi.spyOn(pageEvents, 'send').mockReturnValue(true)
  gateway = new Gateway(pageEvents)
  setGlobalGatewayInstance(gateway)
  // A constant for the closures below, because the outer variable may be undefined or hold another
  // gateway later.
  const current = gateway
  const getEvents = (name: string) =>
    sent.mock.calls.filter(([event]) => event === name).map(([, data]) => data)
  const getSaved = async (tabId = 'default') =>
    (await current.getSessionManager().loadRecentMessages(tabId)).map(({ content }) => content)
  // Counts all requests since the server started, so a test has to pass the running total and not
  // the number of new ones.
  const untilRequested = (count: number) => vi.waitFor(() => expect(server.requests).toHaveLength(count))
  return { server, gateway: current, getEvents, getSaved, untilRequested }
}

/**
 * The step keeps the scripted answer waiting until release is called; text before it in the script
 * is sent first.
 */
const holdBack = () => {
  const { promise, resolve } = Promise.withResolvers<void>()
  return { step: { wait: promise }, release: resolve }
}

test('what is gone when a run ends is not brought back by its answer', async () => {
  const held = [holdBack(), holdBack(), holdBack()]
  const script = held.map(({ step }, index) => [`到${index}`, step, '完'])
  const { server, gateway, getSaved, untilRequested } = await startGateway([['第一'], ...script])
  // Disposed when the test function ends, which is before afterEach destroys the gateway.
  await using _server = server
  await gateway.handleSendMessage('一', '')

  // Not awaited, since the answer stays held. The wait for the second request makes sure that the
  // run is under way before its round is deleted.
  const deleted = gateway.handleSendMessage('二')
  await untilRequested(2)
  // Left pending on purpose: the next two calls must arrive while the deletion is still going on,
  // and both are refused.
  const deletion = gateway.deleteMessageRound('default', 2)
  await expect(gateway.handleSendMessage('三')).rejects.toThrow('历史消息正在删除，请稍后再发送')
  await expect(gateway.deleteMessageRound('default', 1)).rejects.toThrow('历史消息正在删除，请稍后再试')
  expect(await deletion).toBe(1)
  // The held step hasn't been released, so the run ends through the deletion and not because its
  // answer was complete. Only after this could a late save show up in the history.
  await deleted
  expect(await getSaved()).toEqual(['一', '第一'])
  // A round that doesn't exist is no error; the result is 0.
  expect(await gateway.deleteMessageRound('default', 9)).toBe(0)

  const cleared = gateway.handleSendMessage('四')
  await untilRequested(3)
  // The command gets through although an answer is running, and ends that run.
  await gateway.handleSendMessage('/new')
  await cleared
  expect(await getSaved()).toEqual([])

  const tab = await gateway.createTab({ title: '短命' })
  const closed = gateway.handleSendMessage('五', tab.id)
  await untilRequested(4)
  const folder = gateway.getSessionManager().getSessionFilePath(tab.id)
  expect(existsSync(folder)).toBe(true)
  const closing = gateway.closeTab(tab.id)
  // The tab refuses messages as soon as closing has begun, not only once its folder is gone.
  await expect(gateway.handleSendMessage('六', tab.id)).rejects.toThrow('窗口不存在')
  await closing
  await closed
  await expect(gateway.handleSendMessage('/new', tab.id)).rejects.toThrow('窗口不存在')
  await expect(gateway.sendManualReply(tab.id, '八')).rejects.toThrow('窗口不存在')
  // Checked after both the closing and the run have ended, as a late save would have created the
  // folder again.
  expect(existsSync(folder)).toBe(false)
  await expect(gateway.closeTab('default')).rejects.toThrow('不能关闭默认窗口')
  // Lets the scripted answers finish before the server is disposed.
  for (const { release } of held) release()
})

test('agents of earlier runs take messages from the first moment on', async () => {
  const { server, gateway: earlier } = await startGateway([['在']])
  await using _server = server
  const { id } = await earlier.createTab({ title: '旧' })
  await earlier.destroyAsync()
  gateway = new Gateway(new PageEvents())
  // Sent straight after construction, with no wait in between, so the stored tab must be known by
  // the time the constructor returns.
  await gateway.handleSendMessage('在吗', id)
  expect(server.requests).toHaveLength(1)
})

test('a stopped answer is saved before the host ends', async () => {
  const { step, release } = holdBack()
  const { server, gateway, getSaved, getEvents } = await startGateway([['半句', step, '话']])
  await using _server = server
  const run = gateway.handleSendMessage('说', 'default')
  // Waits for the first half to reach the page; stopping earlier could leave nothing to save.
  await vi.waitFor(() =>
    expect(getEvents('message:stream')).toContainEqual(expect.objectContaining({ content: '半句' })),
  )
  await gateway.destroyAsync()
  expect(await getSaved()).toEqual(['说', '半句'])
  // Released only after the check, so the saved half can't come from an answer that went on.
  release()
  await run
})

test('a new model or tool never enters a running answer', async () => {
  const { step, release } = holdBack()
  const { server, gateway, untilRequested } = await startGateway([
    ['好'],
    ['好'],
    ['慢', step],
    ['好'],
    ['好'],
  ])
  await using _server = server
  const models = () => server.requests.map(({ body }) => (body as { model: string }).model)
  await gateway.handleSendMessage('一')
  // Kept for comparison by identity: a model update changes this object in place, while a tool
  // reset replaces it.
  const runtime = gateway.getOrCreateRuntime('default')

  // Adding a profile leaves 'm' the model in use.
  saveModels(`${server.url}/v1`, 'm', 'other')
  await gateway.reloadModelConfig()
  expect(gateway.getOrCreateRuntime('default').getModelId()).toBe('m')
  saveModels(`${server.url}/v1`, 'n')
  await gateway.reloadModelConfig()
  await gateway.handleSendMessage('二')
  expect(gateway.getOrCreateRuntime('default')).toBe(runtime)

  const running = gateway.handleSendMessage('三')
  await untilRequested(3)
  // Both reloads fall into the third run, so the runtime must still report 'n' until the answer is
  // released.
  saveModels(`${server.url}/v1`, 'o')
  await gateway.reloadModelConfig()
  await gateway.reloadToolConfig()
  expect(gateway.isSessionExecuting('default')).toBe(true)
  expect(runtime.getModelId()).toBe('n')
  release()
  await running
  // The tool reset was carried out by the time the run resolved, which is why a different runtime
  // appears here.
  expect(gateway.getOrCreateRuntime('default')).not.toBe(runtime)
  await gateway.handleSendMessage('四')
  // The third request still went to 'n' although 'o' was saved during it; the fourth is the first
  // to use 'o'.
  expect(models()).toEqual(['m', 'n', 'n', 'o'])
})

test('where the histories have no folder, messages say so until it is back', async () => {
  const { server, gateway, getEvents, getSaved } = await startGateway([['好']])
  await using _server = server
  const store = SystemConfigStore.getInstance()
  const drive = path.join(store.getWorkspaceSettings().sessionDir, 'drive')
  // The host may not have come to it yet.
  mkdirSync(path.dirname(drive), { recursive: true })
  // A plain file where a folder is expected makes creating 'drive/sessions' fail with ENOTDIR.
  writeFileSync(drive, '')
  store.saveWorkspaceSettings({ ...store.getWorkspaceSettings(), sessionDir: path.join(drive, 'sessions') })
  await gateway.reloadWorkspaceConfig()
  // The call itself resolves; the failure reaches the page as an event.
  await gateway.handleSendMessage('一')
  expect(getEvents('message:error')).toEqual([
    { sessionId: 'default', error: expect.stringMatching(/^保存消息失败: ENOTDIR/) },
  ])
  rmSync(drive)
  // Works without another reload once the file is gone. The first message was never saved, so the
  // history begins with the second.
  await gateway.handleSendMessage('二')
  expect(await getSaved()).toEqual(['二', '好'])
})

test('no model: the message fails, and nothing is left of the try', async () => {
  const pageEvents = new PageEvents()
  gateway = new Gateway(pageEvents)
  await expect(gateway.handleSendMessage('你好')).rejects.toThrow('模型未配置，请在系统设置中配置 AI 模型')
  // A tab left marked as executing would look busy although no run exists.
  expect(gateway.isSessionExecuting('default')).toBe(false)
})

test('a copy stands behind its source, in its group and mode', async () => {
  const { server, gateway, getEvents } = await startGateway([])
  await using _server = server
  const source = await gateway.createTab({ title: '源' })
  gateway.setTabFastMode(source.id, true)
  const store = SystemConfigStore.getInstance()
  // Groups are kept as JSON in an app setting, and the copy's id has to be inserted right behind
  // the source's.
  const groups = [{ id: 'g', name: 'G', tabIds: [source.id], sortOrder: 0 }]
  store.setAppSetting('agent_tab_groups', JSON.stringify({ version: 1, groups, expandedGroupKeys: [] }))
  const copy: AgentTab = await gateway.duplicateTab(source.id)
  expect(gateway.isTabFastMode(copy.id)).toBe(true)
  expect(JSON.parse(store.getAppSetting('agent_tab_groups')!).groups[0].tabIds).toEqual([source.id, copy.id])
  // This event names no tab: it tells the page that the groups changed.
  expect(getEvents('tab:updated')).toContainEqual({ tabId: '', title: '', groupsUpdated: true })
})

test('/clone takes over history, memory and context of another agent', async () => {
  const { server, gateway, getSaved, getEvents } = await startGateway([['好'], ['好']])
  await using _server = server
  const source = await gateway.createTab({ title: '源', workPrompt: '只说中文' })
  const target = await gateway.createTab({ title: '目标' })
  await gateway.handleSendMessage('记住', source.id)
  // The name of the source stands between the # signs; executeSystemCommand below takes it without
  // them.
  await gateway.handleSendMessage('/clone #源#', target.id)
  expect(await getSaved(target.id)).toEqual(['记住', '好'])
  expect(gateway.getTabManager().getTab(target.id)?.workPrompt).toBe('只说中文')
  expect(getEvents('tab:history-loaded')).toContainEqual(
    expect.objectContaining({ tabId: target.id, forceRefresh: true }),
  )
  // The main tab shares its memory with others.
  expect(await gateway.executeSystemCommand('clone', '源', 'default')).toContain('继续使用主记忆')
  expect(gateway.getTabManager().getTab('default')).toMatchObject({
    memoryFile: null,
    workPrompt: '只说中文',
  })
  // Both refusals come back as text for the chat, not as a rejected promise.
  expect(await gateway.executeSystemCommand('clone', '没有', target.id)).toBe('❌ 未找到名为 "没有" 的 Tab')
  expect(await gateway.executeSystemCommand('clone', '目标', target.id)).toBe('❌ 不能克隆当前 Tab 到自身')
})

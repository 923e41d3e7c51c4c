/*
 * Runs the workbench's state as a whole against a stubbed host on a fake clock. A test first makes
 * the host, which installs the bridge, then calls `open`, which builds the store, the queue and
 * the tabs and starts to follow the host. Events then go in through `tell`, the user's acts
 * through `send` and `tabs`, and results are read from the store or the host's recorded calls.
 * Changes may wait for a frame, a timer or a promise, so the clock often has to advance before a
 * check. `open` replaces the shared `store`, `tabs` and `end`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { stubBridge } from '#test/support/render.tsx'
import type { AgentTabSummary } from '#types/agent-tab.ts'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { UIMessage } from '#types/ui-message.ts'
import { AgentTabs } from './agent-tabs.ts'
import { followHost } from './follow-host.ts'
import { FrameQueue } from './frame-queue.ts'
import { sendChatMessage, stopChatGeneration } from './send-message.ts'
import { WorkbenchStore } from './workbench-store.ts'

/**
 * Tabs made below have a `createdAt` of 1, so by this clock they are far older than the 60_000 ms
 * within which a created tab counts as new, and raise no notice.
 */
const NOW = 1_700_000_000_000

const createTab = (id: string, fields: Partial<AgentTabSummary> = {}): AgentTabSummary => ({
  id,
  title: id,
  messages: [],
  messagesLoaded: false,
  userMessageCount: 0,
  isLoading: false,
  createdAt: 1,
  lastActiveAt: 1,
  ...fields,
})
const line = (role: 'user' | 'assistant', content: string, roundN: number): UIMessage => ({
  id: `1-${content}`,
  role,
  content,
  timestamp: 1,
  roundN,
})

/** The host with its tabs and those histories that it can read. `tell` sends one of its events. */
function createHost(tabs: AgentTabSummary[], histories: Record<string, UIMessage[]> = {}) {
  // Holds one listener per event name: a second subscription replaces the first, and after
  // unsubscribing `tell` does nothing for that name. So a page that is opened again on the same
  // host gets its events afresh.
  const listeners = new Map<string, (payload: unknown) => void>()
  const follow = (name: string) => (listener: (payload: never) => void) => {
    listeners.set(name, listener as (payload: unknown) => void)
    return () => listeners.delete(name)
  }
  // Spies that tests can override for one call with the `Once` variants. `switchTab` leaves out
  // `messages` when no history is wanted, and gives undefined for a tab without an entry in
  // `histories`.
  const calls = {
    getAllTabs: vi.fn(async () => ({ success: true, tabs: [...tabs] })),
    switchTab: vi.fn(async (tabId: string, { loadHistory = true } = {}) => ({
      success: true,
      ...(loadHistory && { messages: histories[tabId] }),
    })),
    sendMessage: vi.fn(async () => ({ success: true })),
    stopGeneration: vi.fn(async () => ({ success: true })),
    addRecentFile: vi.fn(async () => ({ success: true })),
    closeTab: vi.fn(async () => ({ success: true })),
    createTab: vi.fn(async () => ({ success: true, tab: createTab('new') })),
    // One record of the two isn't approved, so the page should count 1 pending pairing.
    connectorGetPairingRecords: async () => ({
      success: true,
      data: { success: true, records: [{ approved: true }, { approved: false }] },
    }),
    getPendingTaskNotificationTab: vi.fn(async () => ({
      success: true,
      tabId: undefined as string | undefined,
    })),
    acknowledgeTaskNotificationOpenTab: vi.fn(async () => ({ success: true })),
  }
  const events = [
    'onMessageStream',
    'onMessageError',
    'onExecutionStepUpdate',
    'onTabCreated',
    'onTabUpdated',
    'onTabHistoryLoaded',
    'onClearChat',
    'onTaskNotificationOpenTab',
  ]
  const subscriptions = Object.fromEntries(events.map((name) => [name, follow(name)]))
  // The `apiKey` in the answer is what `readModelState` looks for; without one, sending would open
  // the model settings instead.
  stubBridge({ ...calls, ...subscriptions } as unknown as KorvaneBridge, {
    invoke: async () => ({ success: true, data: { success: true, config: { apiKey: 'sk' } } }),
    on: (_, listener) => listener,
    removeListener: () => {},
  })
  const tell = (name: string, payload: object) => listeners.get(name)?.(payload)
  return { ...calls, tell }
}

const dialogs = { alert: vi.fn(), confirmClosing: vi.fn(async () => true) }
const openModelSettings = vi.fn()
let store: WorkbenchStore
let tabs: AgentTabs
let end: () => void

/**
 * The store reads the stored tab id in its constructor, so a test that wants another active tab
 * must write it to `localStorage` before this call.
 */
async function open() {
  store = new WorkbenchStore()
  const frames = new FrameQueue()
  tabs = new AgentTabs(store, frames, dialogs)
  end = followHost(store, tabs, frames)
  await nextFrame()
}
const shown = () => store.getState().messages.map(({ role, content }) => `${role}: ${content}`)
const activeTab = () => store.findTab(store.getState().activeTabId)
/**
 * 20 ms is enough for one frame of the fake clock, yet far below the queue's fallback of 250 ms.
 * The async variant also lets promises settle on the way.
 */
const nextFrame = () => vi.advanceTimersByTimeAsync(20)
const send = (content: string, ...attachments: [images?: never[], files?: never[]]) =>
  sendChatMessage(store, openModelSettings, content, ...attachments)

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  // Must run before the real timers return, so that the queue cancels its frame and timer on the
  // same clock that made them.
  end()
  vi.useRealTimers()
  // `dialogs` and `openModelSettings` outlive a test, so their recorded calls would otherwise add
  // to the next test's counts.
  vi.clearAllMocks()
  localStorage.clear()
})

test('the page comes back to its tab, which the host may open a little later; else to the main one', async () => {
  localStorage.setItem('korvane-active-tab', 'restored')
  const list = [createTab('default')]
  const host = createHost(list, { restored: [line('user', 'old', 1)], default: [line('user', 'main', 1)] })
  // Only the first reading of the list fails. The tabs stay empty until a later try succeeds, here
  // within 500 ms.
  host.getAllTabs.mockRejectedValueOnce(new Error('Gateway 未初始化'))
  await open()
  expect(store.getState().tabs).toEqual([])
  await vi.advanceTimersByTimeAsync(500)
  // The host's list holds just `default`, yet the stored id stays active: the page still waits for
  // that tab, whose creation is told next.
  expect(store.getState()).toMatchObject({ activeTabId: 'restored', isHistoryLoaded: false })
  host.tell('onTabCreated', { tab: createTab('restored') })
  await nextFrame()
  expect(shown()).toEqual(['user: old'])
  expect(store.getState().pendingPairingCount).toBe(1)
  end()

  // Nobody ever tells of this tab. After 1500 ms the page has stopped waiting and shows the main
  // one.
  localStorage.setItem('korvane-active-tab', 'closed elsewhere')
  await open()
  await vi.advanceTimersByTimeAsync(1500)
  expect(store.getState().activeTabId).toBe('default')
  expect(shown()).toEqual(['user: main'])
})

test('an answer streams into its own tab, whichever is shown, until its end or an error', async () => {
  const host = createHost([createTab('default'), createTab('other')])
  await open()
  expect(store.getState().isHistoryLoaded).toBe(true)
  // Not awaited on purpose: `sendChatMessage` adds the message and sets `isLoading` before its
  // first `await`, so both can be seen at once and the user can change tabs while it is under way.
  const sending = send('question')
  expect(activeTab()).toMatchObject({ id: 'default', isLoading: true })
  await tabs.switchToTab('other')
  const event = { sessionId: 'default', messageId: 'm', roundN: 1 }
  host.tell('onMessageStream', { ...event, content: 'An answer.', done: false })
  // No tab has this id, so `handleStreamEvent` drops the piece; it must not turn up in the tab
  // that is shown.
  host.tell('onMessageStream', { ...event, sessionId: 'unknown', content: 'lost', done: false })
  host.tell('onExecutionStepUpdate', { ...event, executionSteps: [{ id: 's', status: 'running' }] })
  // The end first flushes the pacer for its tab, so the text that still waits there is queued
  // ahead of the change that finishes the answer.
  host.tell('onMessageStream', { ...event, content: '', done: true })
  await sending
  await nextFrame()
  expect(shown()).toEqual([])
  await tabs.switchToTab('default')
  expect(shown()).toEqual(['user: question', 'assistant: An answer.'])
  expect(activeTab()).toMatchObject({ isLoading: false })

  host.tell('onMessageStream', { ...event, messageId: 'n', content: 'Half', done: false })
  // The error also flushes the pacer first, which is why `Half` stands before the notice instead
  // of being lost or coming after it.
  host.tell('onMessageError', { sessionId: 'default', error: 'no quota' })
  await nextFrame()
  expect(shown().slice(2)).toEqual([
    'assistant: Half',
    'system: ❌ **错误**\n\nno quota\n\n💡 提示：请检查系统设置中的模型配置。',
  ])
  expect(store.getState().messages.some(({ isStreaming }) => isStreaming)).toBe(false)
})

test('a hidden page, which gets no frames, still follows its agents', async () => {
  // This frame request never calls back, so only the queue's timer can make the changes.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const host = createHost([createTab('default')])
  await open()
  host.tell('onMessageStream', {
    sessionId: 'default',
    messageId: 'q',
    content: 'from a chat',
    role: 'user',
    done: true,
  })
  // Exactly `LONGEST_WAIT`. The message has no `skipLoading`, so the tab then counts as loading,
  // and its user messages go from 0 to 1.
  await vi.advanceTimersByTimeAsync(250)
  expect(shown()).toEqual(['user: from a chat'])
  expect(activeTab()).toMatchObject({ isLoading: true, userMessageCount: 1 })
})

test('a history that comes during an answer waits for its next piece, unless it replaces what is shown', async () => {
  const history = [line('user', 'before', 1)]
  const host = createHost([createTab('default')])
  await open()
  void send('now')
  // Without `forceRefresh` the history joins the conversation but isn't shown yet, so the list
  // doesn't shift under the user. The next streamed piece shows both.
  host.tell('onTabHistoryLoaded', { tabId: 'default', messages: history })
  await nextFrame()
  expect(shown()).toEqual(['user: now'])
  host.tell('onMessageStream', {
    sessionId: 'default',
    messageId: 'm',
    content: '⟦korvane-tool:1⟧',
    done: false,
  })
  await nextFrame()
  expect(shown()).toEqual(['user: before', 'user: now', 'assistant: ⟦korvane-tool:1⟧'])
  // A forced refresh replaces the conversation, so the message just sent and the piece of its
  // answer go too.
  host.tell('onTabHistoryLoaded', { tabId: 'default', messages: history, forceRefresh: true })
  await nextFrame()
  expect(shown()).toEqual(['user: before'])
})

test('nothing of an emptied conversation comes back', async () => {
  const host = createHost([createTab('default')], { default: [line('user', 'old', 1)] })
  await open()
  host.tell('onMessageStream', { sessionId: 'default', messageId: 'm', content: 'waits', done: false })
  // The waiting piece is flushed into the conversation before that is emptied. Were it left in the
  // pacer or the queue, it would reappear within the 5000 ms that follow.
  host.tell('onClearChat', { sessionId: 'default' })
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual([])
  expect(store.getState().clearedTabIds).toEqual(new Set(['default']))
  // `/new` is the one text that leaves the cleared mark in place, so the set keeps its 1 entry;
  // `hello` then takes it out.
  await send('/new')
  expect(store.getState().clearedTabIds.size).toBe(1)
  await send('hello')
  expect(store.getState().clearedTabIds.size).toBe(0)
})

test('the agent learns where attachments lie; the conversation shows the text alone', async () => {
  const host = createHost([createTab('default')])
  await open()
  const attach = (path: string) => ({ id: path, path, name: path, size: 1, type: '' })
  const images = [attach('/1.png'), attach('/2.png')]
  await sendChatMessage(store, openModelSettings, 'see', images, [attach('/a.txt')])
  expect(shown()).toEqual(['user: see'])
  // The message id is generated on sending, so it is read back from the conversation to check that
  // the host got the same one.
  const [message] = store.getState().messages as [ChatMessage]
  // The text names files before images, while `attachmentPaths` below has images first. Numbers
  // start at 1 for each kind.
  const text = '[参考文件1]: /a.txt\n\n[参考图1]: /1.png\n[参考图2]: /2.png\n\nsee'
  const options = { userMessageId: message.id, attachmentPaths: ['/1.png', '/2.png', '/a.txt'] }
  expect(host.sendMessage).toHaveBeenCalledWith(text, 'default', undefined, options)

  // What supplements a running answer gets no message of its own here, so the count stays at 1,
  // and `userMessageId` is undefined, which the matcher treats as absent.
  await sendChatMessage(store, openModelSettings, 'and this', [], [], { isSupplementary: true })
  expect(shown()).toHaveLength(1)
  expect(host.sendMessage).toHaveBeenLastCalledWith('and this', 'default', undefined, {
    isSupplementary: true,
    attachmentPaths: [],
  })
})

// The first error contains `API Key`, so it is shown as a missing model and opens the settings
// once. The second opens nothing, and only its URL outside the gateway's domain is hidden; its
// undefined `notice` selects the text written out in the test.
test.each([
  ['No API Key', '⚠️ No API Key\n\n请点击右上角设置图标配置 AI 模型。', 1],
  ['failed at https://evil.example/a?b and https://gateway.korvane.example/v1', undefined, 0],
])('a message that can’t be sent says why: %s', async (error, notice, openings) => {
  const host = createHost([createTab('default')])
  await open()
  host.sendMessage.mockRejectedValueOnce(new Error(error))
  await send('hello')
  const expected = notice ?? '❌ failed at [hidden] and https://gateway.korvane.example/v1'
  expect(shown()).toEqual(['user: hello', `system: ${expected}`])
  expect(openModelSettings).toHaveBeenCalledTimes(openings)
  expect(activeTab()).toMatchObject({ isLoading: false })

  // Without a model the function returns before it adds a message, so there are still 2 and just
  // the settings open once more.
  store.change({ isModelConfigured: false })
  await send('again')
  expect(openModelSettings).toHaveBeenCalledTimes(openings + 1)
  expect(shown()).toHaveLength(2)
})

test('tabs are fetched once, opened, and closed only when the user confirms', async () => {
  const host = createHost([createTab('default'), createTab('other')])
  await open()
  // Two switches at the same time must share one request to the host.
  await Promise.all([tabs.switchToTab('other'), tabs.switchToTab('other')])
  expect(host.switchTab.mock.calls.filter(([tabId]) => tabId === 'other')).toHaveLength(1)
  // Refuses once; the next closing falls back to the default answer, which confirms.
  dialogs.confirmClosing.mockResolvedValueOnce(false)
  await tabs.closeAgentTab('other')
  expect(host.closeTab).not.toHaveBeenCalled()
  await tabs.closeAgentTab('other')
  expect(store.getState().activeTabId).toBe('default')
  expect(store.findTab('other')).toBeUndefined()

  await tabs.createAgentTab()
  // The host's event repeats a tab that the page has already added from the answer to its own
  // request. It must not appear twice.
  host.tell('onTabCreated', { tab: createTab('new') })
  expect(store.getState().tabs.map(({ id }) => id)).toEqual(['default', 'new'])
  expect(store.getState().activeTabId).toBe('new')
  host.tell('onTabUpdated', { tabId: 'new', title: 'Named', fullAccess: true })
  // `toEqual` compares the whole tab, so this also shows that `fullAccess` from the update isn't
  // kept in it.
  expect(activeTab()).toEqual(createTab('new', { title: 'Named' }))
  host.tell('onTabUpdated', { tabId: 'new', deleted: true })
  expect(store.getState().activeTabId).toBe('default')
  host.createTab.mockRejectedValueOnce(new Error('lost'))
  await tabs.createAgentTab()
  expect(dialogs.alert).toHaveBeenCalledWith('创建窗口失败')
})

test('a stop ends what is shown at once; a clicked notice leads to its tab', async () => {
  const host = createHost([createTab('default'), createTab('other', { isLoading: true })])
  // Answers the question that is asked as soon as following starts, as if a click on a notice had
  // opened the page; later questions get no tab.
  host.getPendingTaskNotificationTab.mockResolvedValueOnce({ success: true, tabId: 'other' })
  await open()
  expect(activeTab()).toMatchObject({ id: 'other', isLoading: true })
  expect(host.acknowledgeTaskNotificationOpenTab).toHaveBeenCalledWith('other')
  // Without a `sessionId` the update belongs to the active tab, `other`. The stop must then turn
  // its running step into an error.
  host.tell('onExecutionStepUpdate', { messageId: 'm', executionSteps: [{ id: 's', status: 'running' }] })
  await stopChatGeneration(store)
  expect(activeTab()).toMatchObject({ isLoading: false })
  expect(store.getState().messages[0]).toMatchObject({
    isStreaming: false,
    executionSteps: [{ status: 'error' }],
  })
  expect(host.stopGeneration).toHaveBeenCalledWith('other')
  host.tell('onTaskNotificationOpenTab', { tabId: 'default' })
  // Advancing by 0 ms only lets the promises of the navigation settle: a switch to a notified tab
  // doesn't wait for a frame.
  await vi.advanceTimersByTimeAsync(0)
  expect(store.getState().activeTabId).toBe('default')
})

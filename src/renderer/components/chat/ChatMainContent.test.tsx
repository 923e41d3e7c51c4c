/*
 * Renders the chat page against a stubbed host bridge and checks what a user sees and what reaches
 * the host callbacks. Before every test the bridge is replaced by a proxy with a few known
 * answers, and it captures the loading listener so that tests can push statuses into the mounted
 * page. The tests go through renderContent, which wraps the page in the shortcut and confirm
 * providers and hands back the page, a function to redraw it, and the send and replace spies.
 * Failing host answers are chosen on purpose, to show what the page tells the user then.
 */
import { act } from 'react'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { useCommandHandler } from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { subscribeToasts } from '#renderer/toast/toast.ts'
import { toAgentTabSummary } from '#shared/agent-tab-summary.ts'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { KorvaneBridge } from '#types/bridge.ts'
import type { LoadingStatus } from '#types/event-payloads.ts'
import { ConfirmProvider } from '../ConfirmDialog/ConfirmProvider.tsx'
import { ChatMainContent, type ChatMainContentProps } from './ChatMainContent.tsx'

/**
 * Set when the page subscribes to loading statuses, so a test must render before it calls this.
 */
let tellStatus: (status: LoadingStatus) => void
/**
 * Read by the deletion stub at the moment of each call, so a test can change the outcome between
 * two clicks without stubbing the bridge again.
 */
let deletedCount = 2

beforeEach(() => {
  const functions: Partial<KorvaneBridge> = {
    getTabAgentName: async () => ({
      success: true,
      agentName: 'Korvane',
      userName: 'user',
      userNameCustomized: false,
    }),
    onLoadingStatus(listener) {
      tellStatus = listener
      return () => {}
    },
    setTabReplyMode: async () => ({ success: false, error: 'offline' }),
    getTabReplyMode: async () => ({ success: true, replyMode: 'direct' }),
    // The call to the host succeeds while the delivery inside it fails. The page has to look at
    // the inner result to notice.
    connectorDirectReply: async () => ({ success: true, data: { success: false, error: 'offline' } }),
    deleteMessageRound: async (_, roundN) => ({ success: true, deletedCount, roundN }),
  }
  // What the composer asks for is its own affair.
  const getOther = (name: string) => (name.startsWith('on') ? () => () => {} : () => new Promise(() => {}))
  // Names without an answer above fall back by their prefix: those starting with "on" act as
  // subscriptions that return an unsubscriber, the others return a promise that never settles, so
  // no unexpected result changes the page during a test.
  const get = (known: object, name: string) => Reflect.get(known, name) ?? getOther(name)
  stubBridge(new Proxy(functions, { get }))
})

const makeTab = (fields: Partial<AgentTab>) =>
  toAgentTabSummary({
    id: 'tab-1',
    title: 'Reports',
    agentName: 'Scout',
    messages: [],
    isLoading: false,
    createdAt: 1,
    lastActiveAt: 1,
    ...fields,
  })

/**
 * Both messages carry round 1, so deleting that round has to take the question and the answer
 * together.
 */
const dialogue: ChatMessage[] = [
  { id: 'q', role: 'user', content: 'Why?', timestamp: 1, roundN: 1 },
  { id: 'a', role: 'assistant', content: 'Because.', timestamp: 2, totalDuration: 2, roundN: 1 },
]

/**
 * Gives the settings command a handler that does nothing, because no settings window is mounted
 * here.
 */
function Settings() {
  useCommandHandler('app.settings.open', { execute() {} })
  return null
}

/**
 * The given fields hold for every draw, while changes hold for one draw only and win over the
 * fields. A later change therefore starts again from the fields, not from the previous change.
 */
async function renderContent(tab: Partial<AgentTab>, fields: Partial<ChatMainContentProps> = {}) {
  const onSendMessage = vi.fn()
  const onMessagesReplace = vi.fn()
  const currentTab = makeTab(tab)
  const draw = (changes: Partial<ChatMainContentProps> = {}) => (
    <ShortcutProvider runtime="desktop" os="linux">
      <ConfirmProvider>
        <Settings />
        <ChatMainContent
          messages={[]}
          fileChanges={[]}
          isLoading={false}
          isHistoryLoaded
          suppressWelcome={false}
          isLocked={false}
          tabs={[currentTab]}
          activeTabId={currentTab.id}
          pendingPairingCount={150}
          openPanel={undefined}
          onSendMessage={onSendMessage}
          onMessagesReplace={onMessagesReplace}
          onRecentAgentSelect={() => {}}
          onOpenTabContextMenu={() => {}}
          {...fields}
          {...changes}
        />
      </ConfirmProvider>
    </ShortcutProvider>
  )
  const page = await renderPage(draw())
  const change = (changes: Partial<ChatMainContentProps>) => page.render(draw(changes))
  return { page, change, onSendMessage, onMessagesReplace }
}

// Each row gives the test name, the tab fields, the page props, a text that must appear, and
// whether there is a composer.
it.each([
  ['an empty agent greets', {}, {}, '你好，主人。', true],
  ['not after its chat was cleared', {}, { suppressWelcome: true }, '我:~>', true],
  ['a customer can be answered', { type: 'connector', connectorId: 'smart-kf' }, {}, '我:~>', true],
  ['a chat platform has no composer', { type: 'connector', connectorId: 'feishu-1' }, {}, '我:~>', false],
  ['nor has a scheduled task', { type: 'scheduled_task' }, { messages: dialogue }, 'Because.', false],
  ['the program starts', { id: 'default' }, { isHistoryLoaded: false }, '正在初始化系统...', true],
  ['a history comes in', {}, { isHistoryLoaded: false }, 'Scout:~>正在加载历史消息...', true],
] as const)('%s', async (_, tab, fields, text, hasComposer) => {
  const { page } = await renderContent(tab as Partial<AgentTab>, fields as Partial<ChatMainContentProps>)
  expect(page.text()).toContain(text)
  // The 150 pending pairings passed by renderContent are capped in the header.
  expect(page.text()).toContain('99+')
  expect(document.querySelector('textarea') !== null).toBe(hasComposer)
})

it('tells what the answer is doing, retries it, and sends nothing while the history is rewritten', async () => {
  const { page, change, onSendMessage } = await renderContent({}, { messages: dialogue, isLoading: true })
  const tell = (status: LoadingStatus['status'], customText?: string) =>
    act(async () =>
      tellStatus({ sessionId: 'tab-1', status, customText, showRetry: status === 'long-thinking' }),
    )
  expect(page.text()).toContain('任务执行中...')
  // A status for another session must leave this page's text alone.
  await act(async () => tellStatus({ sessionId: 'other', status: 'checking', showRetry: false }))
  expect(page.text()).toContain('任务执行中...')

  await tell('long-thinking', 'Persisting')
  expect(page.text()).toContain('任务加紧执行中...')
  await page.click('重试')
  expect(onSendMessage).toHaveBeenCalledWith(MANUAL_LONG_THINKING_RETRY_PROMPT, undefined, undefined, {
    isSupplementary: true,
  })
  // Retrying goes through the page's send function, which resets the status, so the ordinary text
  // is back.
  expect(page.text()).toContain('任务执行中...')

  await tell('long-thinking', 'Persisting')
  // A status belongs to one run: when loading ends and starts again, the long-thinking text must
  // not return.
  await change({ isLoading: false })
  await change({ isLoading: true })
  expect(page.text()).toContain('任务执行中...')

  await tell('migrating-history')
  expect(page.text()).toContain('历史记录新格式转换中...')
  expect(document.querySelector('textarea')?.disabled).toBe(true)
})

it('tells when a direct reply did not reach the customer', async () => {
  const toasts: unknown[] = []
  onTestFinished(subscribeToasts((toast) => toasts.push('text' in toast && toast.text)))
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const { page, onSendMessage } = await renderContent({ type: 'connector', connectorId: 'smart-kf' })
  await page.fill('消息', 'On its way')
  page.control('消息').focus()
  await page.press('Enter')
  expect(onSendMessage).not.toHaveBeenCalled()
  expect(toasts).toEqual(['直接回复失败：offline'])

  // The host refuses, so the user goes on answering alone.
  await page.click('Agent')
  expect(page.control('人工').getAttribute('aria-pressed')).toBe('true')
})

it('deletes a round that the user confirms, and shows what came of it', async () => {
  const toasts: unknown[] = []
  onTestFinished(subscribeToasts((toast) => toasts.push('text' in toast && toast.text)))
  const { page, onMessagesReplace } = await renderContent({}, { messages: dialogue })
  // Cancelling comes first, to show that not even the progress toast appears without a
  // confirmation.
  await page.click('删除本轮对话')
  await page.click('取消')
  expect(toasts).toEqual([])

  for (const [count, outcome] of [
    [0, '未找到要删除的历史记录'],
    [2, '历史记录删除成功'],
  ] as const) {
    deletedCount = count
    await page.click('删除本轮对话')
    await page.click('确定')
    // Taking the toasts out with splice leaves the list empty, so the second pass sees only its
    // own two.
    expect(toasts.splice(0)).toEqual(['正在删除历史记录…', outcome])
  }
  // Two deletions were confirmed, but the one that found 0 messages must not touch the
  // conversation.
  expect(onMessagesReplace).toHaveBeenCalledTimes(1)
  const [tabId, update] = onMessagesReplace.mock.calls[0]!
  // The extra message shares its id with the deleted question and differs only in its round, which
  // proves that the update filters by round and not by id.
  expect([tabId, update([...dialogue, { ...dialogue[0], roundN: 2 }])]).toEqual([
    'tab-1',
    [{ ...dialogue[0], roundN: 2 }],
  ])
})

it('keeps the conversation when one message cannot be drawn', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The tool name is an object where text is expected, which makes drawing this step fail.
  const step = { id: 's', toolName: { name: 'read' } as never, status: 'success' as const, timestamp: 1 }
  const broken: ChatMessage = { ...dialogue[1]!, content: '⟦korvane-tool:s⟧', executionSteps: [step] }
  const { page } = await renderContent({}, { messages: [dialogue[0]!, broken] })
  expect(page.text()).toContain('Why?')
  expect(page.text()).toContain('这条消息无法显示。')
})

it('takes files that are dropped on it, and leaves text to the field', async () => {
  const { page } = await renderContent({})
  // Answers whether the page took the event over, seen by its default action being prevented. The
  // transfer data is attached by hand to a plain event.
  const drag = async (type: string, ...types: string[]) => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    await act(async () =>
      page.control('消息').dispatchEvent(Object.assign(event, { dataTransfer: { types, files: [] } })),
    )
    return event.defaultPrevented
  }
  expect(await drag('dragenter', 'Files')).toBe(true)
  expect(page.text()).toContain('释放以上传文件')
  expect(await drag('drop', 'Files')).toBe(true)
  expect(page.text()).not.toContain('释放以上传文件')
  // Dropped text is not prevented, so the browser's own insertion into the field still happens.
  expect(await drag('drop', 'text/plain')).toBe(false)
})

/*
 * Runs GatewayMessageHandler with real agents and session histories against a scripted model
 * server, and checks what the page is shown, what is saved and what the model is asked.
 * createHandler sets up the parts for a test and returns them with helpers that read the captured
 * page events. The entries of a script answer the model's requests in turn, so their order must
 * match the order in which runs reach the model. Many tests hold an answer open in mid-stream, act
 * on the tab meanwhile, and then let it go or stop it.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { GatewayEvents } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { getMcpInvocationSource, runWithMcpInvocationSource } from '#main/base/mcp-invocation-source.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getTokenUsage } from '#main/database/usage-counters.ts'
import type { MessageHandlerHost } from '#main/gateway/contract.ts'
import { RuntimePool } from '#main/gateway/runtime-pool.ts'
import { createTabRuntime } from '#main/gateway/tab-runtime.ts'
import { TaskCompletionNotifier } from '#main/notifications/task-completion-notifier.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startHostedGateway } from '#test/support/hosted-gateway.ts'
import { type ModelServer, startModelServer } from '#test/support/model-server.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { provideSessionManager } from '#test/support/session-manager.ts'
import { skipWaits } from '#test/support/skip-waits.ts'
import type { StreamEvent } from '#types/stream-event.ts'
import { GatewayMessageHandler } from './gateway-message-handler.ts'

const home = provideTemporaryHome()
const pools: RuntimePool[] = []

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(async () => {
  // splice(0) empties the list while handing over its pools, so the next test doesn't destroy them
  // again. The pools go before the mocks are restored, so the console is still silenced while
  // agents shut down.
  for (const pool of pools.splice(0)) await pool.destroyAll()
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
})

function saveModel(baseUrl: string): void {
  const model = { providerType: 'custom', providerId: 'custom', providerName: 'Custom', modelId: 'm' }
  SystemConfigStore.getInstance().saveModelConfigProfiles([{ ...model, baseUrl, apiKey: 'abc-test-key' }])
}

/**
 * A script step at which the server pauses until release is called: ['一', hold.step] streams 一 and
 * then keeps the answer open, while [hold.step, '一'] holds back the text as well.
 */
const holdBack = () => {
  const { promise, resolve } = Promise.withResolvers<void>()
  return { step: { wait: promise }, release: resolve }
}

/** A handler with real agents and histories, and a gateway that only hands them out. */
async function createHandler(script: ScriptedAnswer[], tools: AgentTool[] = []) {
  const server = await startModelServer(script)
  saveModel(`${server.url}/v1`)
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue(tools)
  const sessions = provideSessionManager(home.folder)
  // handler is declared further down, so the pool must not call this before createHandler has got
  // there.
  const pool = new RuntimePool(createTabRuntime, (tabId) => handler.isAnswering(tabId))
  pools.push(pool)

  const pageEvents = new PageEvents()
  const sent = vi.spyOn(pageEvents, 'send').mockReturnValue(true)
  // satisfies checks the object against the contract but keeps its own types, so tests can read
  // mock.calls and put other functions in place. The casts to a union with undefined let them set
  // a notifier or a default title later.
  const host = {
    pageEvents,
    emitter: new EventEmitter<GatewayEvents>(),
    taskCompletionNotifier: undefined as TaskCompletionNotifier | undefined,
    getSessionManager: () => sessions,
    getOrCreateRuntime: (tabId) => pool.getOrCreate(tabId),
    waitForRuntimeDestruction: (tabId) => pool.whenDestroyed(tabId),
    resetSessionRuntime: (tabId, options) => pool.reset(tabId, options),
    checkAndApplyPendingReset: vi.fn(async () => {}),
    executeSystemCommand: vi.fn(async () => ''),
    sendResponseToConnector: vi.fn(async () => {}),
    getPendingAutoTitleDefault: () => undefined as string | undefined,
    applyAutoTabTitle: vi.fn(() => true),
  } satisfies MessageHandlerHost
  const handler = new GatewayMessageHandler(host)

  const getEvents = (name = 'message:stream') =>
    sent.mock.calls.filter(([event]) => event === name).map(([, payload]) => payload as StreamEvent)
  /** What the page shows of the answers. */
  const getShown = () =>
    getEvents()
      .filter(({ role }) => !role)
      .map(({ content }) => content)
      .join('')
  const getSaved = async (tabId = 'tab-1') =>
    (await sessions.loadRecentMessages(tabId)).map(({ roundN, content }) => `${roundN} ${content}`)
  const errors = () =>
    getEvents('message:error').map((event) => (event as unknown as { error: string }).error)
  return { server, handler, host, pool, sessions, getEvents, getShown, getSaved, errors }
}

const untilRequested = (server: ModelServer, count: number) =>
  vi.waitFor(() => expect(server.requests).toHaveLength(count))

test('a message is shown, answered, saved under the ids that the page knows, and sent on', async () => {
  const { server, handler, host, sessions, getEvents } = await createHandler([['你', '好']])
  await using _server = server
  const inside: StreamEvent[] = []
  host.emitter.on('message_stream', (event) => inside.push(event))
  // Only displayContent is for the page and the history; the bracketed hint must reach the model
  // all the same.
  const content = '早\n\n[系统提示: 你在群里]'
  await handler.handleSendMessage(content, 'tab-1', { displayContent: '早', mcpSource: 'connector' })

  const events = getEvents()
  const [echo, metadata] = events
  const closing = events.at(-1)!
  expect(echo).toMatchObject({ role: 'user', content: '早', done: true, sessionId: 'tab-1' })
  expect(metadata).toMatchObject({ messageId: echo!.messageId, metadataOnly: true, roundN: 1 })
  expect(closing).toMatchObject({ done: true, content: '', roundN: 1, modelId: 'm', executionSteps: [] })
  expect(closing.totalDuration).toBeGreaterThanOrEqual(0)
  // The metadata event goes to the page alone; listeners inside the host get the others in the
  // same order.
  expect(inside).toEqual(events.filter((event) => event !== metadata))

  expect(await sessions.loadRecentMessages('tab-1')).toMatchObject([
    { id: echo!.messageId, role: 'user', content: '早', roundN: 1, sentAt: closing.sentAt },
    { id: closing.messageId, role: 'assistant', content: '你好', roundN: 1, modelId: 'm' },
  ])
  expect(JSON.stringify(server.requests[0]?.body)).toContain('你在群里')
  expect(host.sendResponseToConnector).toHaveBeenCalledWith('tab-1', '你好')
  expect(host.checkAndApplyPendingReset).toHaveBeenCalledOnce()
})

test('only five commands run at once, and only when they stand alone', async () => {
  const { server, handler, host } = await createHandler([['一'], ['二'], ['三']])
  await using _server = server
  // The first two are commands: the text is trimmed, case doesn't count, and a line break may
  // stand before the argument. The other three go to the model: /review isn't in the list, an
  // argument of two lines doesn't match because the dot stops at a line break, and /new2 has
  // neither a space nor an end after the name.
  for (const text of [' /NEW ', '/clone\n小明', '/review', '/clone a\nb', '/new2']) {
    await handler.handleSendMessage(text, 'tab-1')
  }
  expect(host.executeSystemCommand.mock.calls).toEqual([
    ['NEW', undefined, 'tab-1'],
    ['clone', '小明', 'tab-1'],
  ])
  expect(server.requests).toHaveLength(3)
})

test('messages wait for their turn, each with a source of its own', async () => {
  const sources: unknown[] = []
  const look: AgentTool = {
    name: 'look',
    label: 'look',
    description: 'look',
    parameters: { type: 'object', properties: {} },
    // Notes the source in force while the tool runs: message 2 has none, and message 3 with source
    // 'desktop' counts as 'interactive'.
    execute: async () => {
      sources.push(getMcpInvocationSource())
      return { content: [{ type: 'text', text: '好' }] }
    },
  }
  const first = holdBack()
  const script = [[first.step, '一'], [{ toolCall: 'look' }], ['二'], [{ toolCall: 'look' }], ['三']]
  const { server, handler, getSaved, getEvents } = await createHandler(script, [look])
  await using _server = server

  const accepted = vi.fn()
  const options = { mcpSource: 'agent-api', onAccepted: accepted } as const
  // Not awaited here, since its promise ends only when the queue behind it is done too. The other
  // two are queued and come back without waiting for their answers.
  const all = handler.handleSendMessage('1', 'tab-1', options)
  // The agent is still being built.
  await handler.handleSendMessage('2', 'tab-1', { displayContent: '二号', ...options, mcpSource: undefined })
  await handler.handleSendMessage('[来自 小明]\n3', 'tab-1', { displayContent: '不显示', source: 'desktop' })
  expect(accepted).toHaveBeenCalledTimes(2)
  expect(handler.isAnswering('tab-1')).toBe(true)
  first.release()
  await all
  expect(handler.isAnswering('tab-1')).toBe(false)
  expect((await getSaved()).filter((line) => !line.includes('⟧'))).toEqual([
    '1 1',
    '1 一',
    '2 2',
    '3 [来自 小明]\n3',
  ])
  expect(sources).toEqual([undefined, 'interactive'])
  // The first message came without displayContent and the third with source 'desktop'; only the
  // second is echoed to the page.
  expect(getEvents().filter(({ role, metadataOnly }) => role && !metadataOnly)).toMatchObject([
    { content: '二号' },
  ])
})

test('an addition joins the running answer and is shown once', async () => {
  const hold = holdBack()
  const script = [['画', hold.step], ['蓝色的'], ['好']]
  const { server, handler, getEvents, getShown, getSaved } = await createHandler(script)
  await using _server = server
  const answered = handler.handleSendMessage('画一个圆', 'tab-1')
  await vi.waitFor(() => expect(getShown()).toBe('画'))
  const addition = { isSupplementary: true }
  await handler.handleSendMessage('用蓝色\n\n[系统提示: x]', 'tab-1', {
    displayContent: '用蓝色',
    ...addition,
  })
  // For a page that is opened now.
  expect(handler.getRunningAnswer('tab-1')).toMatchObject({
    content: getShown(),
    roundN: 1,
    isStreaming: true,
  })
  await answered
  expect(handler.getRunningAnswer('tab-1')).toBeUndefined()
  expect(getShown()).toBe('画\n\n> ↗️ 补充指令: 用蓝色\n\n蓝色的')
  // The saved text has a further quoted line below the addition that the page isn't shown; the s
  // flag lets the pattern run across line breaks.
  expect(await getSaved()).toEqual([
    '1 画一个圆',
    expect.stringMatching(/^1 画\n\n> ↗️ 补充指令: 用蓝色\n> .*蓝色的$/s),
  ])

  // It came too late.
  await handler.handleSendMessage('再大一点', 'tab-1', addition)
  expect(getEvents().filter(({ role }) => role)).toContainEqual(
    expect.objectContaining({ content: '再大一点' }),
  )
})

describe('stop', () => {
  test('what was said is kept, the next message is answered, and the queue follows', async () => {
    const script: ScriptedAnswer[] = [['半', { wait: new Promise(() => {}) }], ['二'], ['三']]
    const { server, handler, sessions, getShown, getEvents } = await createHandler(script)
    await using _server = server
    const stopped = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(getShown()).toBe('半'))
    await handler.handleSendMessage('3', 'tab-1')
    // Not awaited: message 2 has to arrive while the old runtime is still being taken down. It
    // waits for that in #takeRuntime, gets a new agent, and is answered before 3, which was queued
    // first but stays put until the run of 2 has ended.
    const stop = handler.handleStopGeneration('tab-1')
    await handler.handleSendMessage('2', 'tab-1')
    await Promise.all([stop, stopped])

    const saved = await sessions.loadRecentMessages('tab-1')
    expect(saved.map(({ content }) => content)).toEqual(['1', '半', '2', '二', '3', '三'])
    // A stop by the user isn't marked on the answer, unlike a failure, which is saved with
    // stopReason 'error'.
    expect(saved[1]).not.toHaveProperty('stopReason')
    // One closing event from each of the three runs and one from handleStopGeneration itself.
    expect(getEvents().filter(({ done, role }) => done && !role)).toHaveLength(4)
  })

  test('changed settings end the answer, but not the wait of the next message', async () => {
    const script: ScriptedAnswer[] = [['半', { wait: new Promise(() => {}) }], ['二']]
    const { server, handler, pool, getShown, getSaved } = await createHandler(script)
    await using _server = server
    const answered = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(getShown()).toBe('半'))
    await handler.handleSendMessage('2', 'tab-1')
    // Unlike handleStopGeneration, this doesn't set isStopped on the turn, so once the cut-off
    // answer is saved the queue goes on to message 2 with a new agent.
    pool.destroyAllInBackground()
    await answered
    expect(await getSaved()).toEqual(['1 1', '1 半', '2 2', '2 二'])
  })

  test('at the end of the host, what was said is saved and nothing new begins', async () => {
    const hold = holdBack()
    const script: ScriptedAnswer[] = [['一', hold.step], ['半', { wait: new Promise(() => {}) }], ['三']]
    const { server, handler, pool, getSaved, getShown } = await createHandler(script)
    await using _server = server
    const all = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(getShown()).toBe('一'))
    for (const message of ['2', '3']) await handler.handleSendMessage(message, 'tab-1')
    hold.release()
    await vi.waitFor(() => expect(getShown()).toBe('一半'))
    // Must come before destroyAll: it clears the queue and takes hold of the running save at once.
    // Were the agent destroyed first, the end of run 2 could let message 3 begin.
    const saved = handler.waitForSaves()
    await pool.destroyAll()
    await saved
    expect(await getSaved()).toEqual(['1 1', '1 一', '2 2', '2 半'])
    await all
    expect(server.requests).toHaveLength(2)
  })

  test('a message whose agent is still being built is kept without an answer', async () => {
    const { server, handler, getSaved, getEvents, errors } = await createHandler([['一']])
    await using _server = server
    const tools = Promise.withResolvers<AgentTool[]>()
    // Replaces the ready list from createHandler with one that the test settles, so the stop falls
    // in the middle of building the agent.
    const loadTools = vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockReturnValue(tools.promise)
    const sent = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(loadTools).toHaveBeenCalled())
    await handler.handleStopGeneration('tab-1')
    tools.resolve([])
    await sent
    expect(server.requests).toEqual([])
    expect(await getSaved()).toEqual(['1 1'])
    expect(errors()).toEqual([])
    // One comes from the stop itself, the other from the run that ended without asking the model.
    expect(getEvents()).toMatchObject([{ done: true }, { done: true }])
  })

  test.each([
    ['a closed or emptied conversation', undefined],
    ['a deleted round', 1],
  ])('%s gets nothing more', async (_case, roundN) => {
    const { server, handler, pool, sessions, getShown } = await createHandler([
      ['半', { wait: new Promise(() => {}) }],
    ])
    await using _server = server
    const answered = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(getShown()).toBe('半'))
    await handler.handleSendMessage('2', 'tab-1')
    handler.discardRuns('tab-1', 7)
    // Has to mark the run before destroy ends it, or 半 could be saved into the history just
    // cleared. Without a round the queue is dropped as well; with round 1, message 2 stays queued
    // but isn't asked, since a given-up turn doesn't go on to the queue.
    handler.discardRuns('tab-1', roundN)
    await sessions.clearSession('tab-1')
    await pool.destroy('tab-1')
    await answered
    expect(await sessions.loadRecentMessages('tab-1')).toEqual([])
    expect(server.requests).toHaveLength(1)
  })
})

describe('failures', () => {
  /** Makes the first runs fail as the runtime does when it can't put a failure into the answer. */
  function failRuns(...messages: string[]): void {
    // Fetched before the spy is in place, since afterwards the prototype holds the mock and the
    // call below would come back to it.
    const { sendMessage } = AgentRuntime.prototype
    vi.spyOn(AgentRuntime.prototype, 'sendMessage').mockImplementation(async function* (
      this: AgentRuntime,
      content,
    ) {
      const message = messages.shift()
      if (message) {
        yield '半'
        throw new Error(message)
      }
      yield* sendMessage.call(this, content)
    })
  }

  test('a failed run is told to page and chat platform; the queue goes on', async () => {
    const { server, handler, host, sessions, errors } = await createHandler([['二']])
    await using _server = server
    failRuns('坏了')
    const first = handler.handleSendMessage('1', 'tab-1')
    await handler.handleSendMessage('2', 'tab-1')
    await first
    expect(errors()).toEqual(['坏了'])
    expect(host.sendResponseToConnector.mock.calls).toEqual([
      ['tab-1', '❌ 处理失败：坏了'],
      ['tab-1', '二'],
    ])
    expect(await sessions.loadRecentMessages('tab-1')).toMatchObject([
      { content: '1' },
      { content: '半', stopReason: 'error' },
      { content: '2' },
      { content: '二' },
    ])
  })

  test('a question that can not be saved is not asked, and costs nothing', async () => {
    const { server, handler, sessions, errors } = await createHandler([['一']])
    await using _server = server
    const countRequests = () => {
      const records = getTokenUsage(SystemConfigStore.getInstance().getDb(), '2000', '3000')
      return records.map(({ requestCount }) => requestCount)
    }
    await handler.handleSendMessage('1', 'tab-1')
    const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
    vi.spyOn(sessions, 'saveUserMessage').mockRejectedValueOnce(full)
    await handler.handleSendMessage('2', 'tab-1')
    expect(errors()).toEqual(['保存消息失败: 磁盘空间不足'])
    expect(countRequests()).toEqual([1, 1])
  })

  test('a lost connection is tried again by a new agent', async () => {
    const waits = skipWaits()
    const { server, handler, errors, getSaved } = await createHandler([['好']])
    await using _server = server
    failRuns('fetch failed')
    await handler.handleSendMessage('1', 'tab-1')
    expect(errors()).toEqual([])
    expect(waits).toContain(500)
    // The new attempt is a round of its own: the question stands again in round 2, and the partial
    // answer of round 1 is kept.
    expect(await getSaved()).toEqual(['1 1', '1 半', '2 1', '2 好'])

    // Two messages, so both the first try and the new attempt fail, and only then is one error
    // sent.
    failRuns('连接中断', '连接中断')
    await handler.handleSendMessage('2', 'tab-1')
    expect(errors()).toEqual([
      expect.stringMatching(/^AI 连接超时，已尝试自动恢复但失败。[\s\S]*错误详情: 连接中断$/),
    ])
  })

  test('a queued message is tried again by the same agent', async () => {
    const hold = holdBack()
    const { server, handler, errors, getShown } = await createHandler([['一', hold.step], ['二']])
    await using _server = server
    const first = handler.handleSendMessage('1', 'tab-1')
    await vi.waitFor(() => expect(getShown()).toBe('一'))
    await handler.handleSendMessage('2', 'tab-1')
    skipWaits()
    // Put in place once run 1 is under way, so it hits the first try of message 2. The text is one
    // of the signs in isAgentStateError.
    failRuns('already processing')
    hold.release()
    await first
    expect(getShown()).toBe('一半二')
    expect(errors()).toEqual([])
  })

  test('without a model, a new message fails and a waiting one is told so; the answer before is saved once', async () => {
    const hold = holdBack()
    const { server, handler, host, errors, getSaved } = await createHandler([['一', hold.step]])
    await using _server = server
    const first = handler.handleSendMessage('1', 'tab-1')
    // Run 1 must have its runtime before getOrCreateRuntime is replaced, or it would fail as well.
    await untilRequested(server, 1)
    await handler.handleSendMessage('2', 'tab-1')
    host.getOrCreateRuntime = () => {
      throw new Error('模型未配置')
    }
    hold.release()
    await first
    expect(errors()).toEqual(['模型未配置'])
    expect(await getSaved()).toEqual(['1 1', '1 一'])
    // Message 2 failed inside the queue, where the error is caught and sent as an event. A direct
    // message fails while it is being admitted, where nothing catches the error, so the caller
    // gets the rejection.
    await expect(handler.handleSendMessage('3', 'tab-1')).rejects.toThrow('模型未配置')
  })

  test.each([
    [{ used: 5, limit: 5 }, '模型 Token 配额已用完。请联系管理员增加配额。'],
    [502, '服务器配额查询失败，请稍后重试：服务器配额查询失败: HTTP 502'],
  ])('a quota of %j refuses the message before anything is shown or saved', async (quota, refusal) => {
    const { server, host, getEvents, getSaved, errors } = await createHandler([])
    await using _server = server
    await using gateway = await startHostedGateway(() => quota)
    // Points the model at the hosted gateway in place of the model server, and the handler below
    // gets the same origin, so the quota is asked there.
    saveModel(`${gateway.origin}/gpt/v1`)
    const [onAccepted, onRefused] = [vi.fn(), vi.fn()]
    const handler = new GatewayMessageHandler(host, gateway.origin)
    await handler.handleSendMessage('1', 'tab-1', { displayContent: '1', onAccepted, onRefused })
    expect(onRefused).toHaveBeenCalledWith(refusal)
    expect(errors()).toEqual([refusal])
    expect(getEvents()).toEqual([])
    expect(await getSaved()).toEqual([])
    expect(onAccepted).not.toHaveBeenCalled()
  })
})

test('an answer lands in its own round, however early the next message comes', async () => {
  const hold = holdBack()
  const { server, handler, host, getSaved } = await createHandler([['一'], ['二', hold.step]])
  await using _server = server
  let second: Promise<void> | undefined
  // Called when answer 1 is complete but not yet in the history. Its turn no longer counts as
  // answering, so message 2 begins at once instead of being queued.
  host.checkAndApplyPendingReset.mockImplementationOnce(async () => {
    // A page that is opened now finds it neither in the history nor in later events.
    expect(handler.getRunningAnswer('tab-1')).toMatchObject({ content: '一', isStreaming: false })
    // Kept and not awaited: run 2 ends only after the release below, which waits for run 1, and
    // run 1 waits for this callback.
    second = handler.handleSendMessage('2', 'tab-1')
    await untilRequested(server, 2)
  })
  await handler.handleSendMessage('1', 'tab-1')
  hold.release()
  await second
  expect(await getSaved()).toEqual(['1 1', '1 一', '2 2', '2 二'])
})

test('runs of a scheduled task wait for each other, see one round, and save nothing', async () => {
  const hold = holdBack()
  const { server, handler, getShown, getSaved } = await createHandler([['一', hold.step], ['二'], ['三']])
  await using _server = server
  // The task-tab- prefix makes a message wait in #admit until the tab is free; it isn't put in the
  // queue.
  const send = (content: string) => handler.handleSendMessage(content, 'task-tab-1', { clearHistory: true })
  const runs = [send('任务一')]
  await vi.waitFor(() => expect(getShown()).toBe('一'))
  runs.push(send('任务二'))
  hold.release()
  await Promise.all(runs)
  await send('任务三')
  expect(getShown()).toBe('一二三')
  const last = JSON.stringify(server.requests[2]?.body.messages)
  // The third run still sees the round before it but not the first: with clearHistory, one earlier
  // round is left.
  expect([last.includes('任务一'), last.includes('任务二')]).toEqual([false, true])
  expect(await getSaved('task-tab-1')).toEqual([])
})

test('a long run from the window leaves a mark, also when the model fails for good', async () => {
  // The agent was given no tool called none, yet the call counts for hasToolCalls; the 401 then
  // ends the run for good.
  const { server, handler, host } = await createHandler([[{ toolCall: 'none' }], { status: 401 }])
  await using _server = server
  const tab = { id: 'tab-1', title: '一' } as never
  const { pageEvents } = host
  const notifier = new TaskCompletionNotifier({ pageEvents, getTab: () => tab })
  const notify = vi.spyOn(notifier, 'notify')
  host.taskCompletionNotifier = notifier
  // Another run's source must not rub off on this one.
  await runWithMcpInvocationSource('connector', () =>
    handler.handleSendMessage('1', 'tab-1', { source: 'desktop' }),
  )
  expect(notify).toHaveBeenCalledWith(expect.objectContaining({ status: 'failed', hasToolCalls: true }))
  expect(notifier.getUnreadTaskCompletionTabIds()).toEqual(['tab-1'])
})

test('the first answer names the tab', async () => {
  const { server, handler, host } = await createHandler([['你好'], ['标题：问候'], ['还在']])
  await using _server = server
  // Stays the same after the title is applied, so it must be the round number that keeps the
  // second message from asking for another title.
  host.getPendingAutoTitleDefault = () => '新会话'
  await handler.handleSendMessage('早', 'tab-1')
  await vi.waitFor(() => expect(host.applyAutoTabTitle).toHaveBeenCalledWith('tab-1', '新会话', '问候'))
  await handler.handleSendMessage('在吗', 'tab-1')
  expect(server.requests).toHaveLength(3)
})

/*
 * Runs the agent API against a model server that plays scripted answers, and checks what callers
 * get back: plain replies, event streams, OpenAI completions, callbacks and errors. The scripts
 * are used up in the order in which requests reach the model, so the order of calls within a test
 * matters. `holdBack` and `untilRequested` pin down the moments at which a run is under way.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import OpenAI from 'openai'
import { beforeEach, expect, test, vi } from 'vitest'
import { stopAgentApiServer } from '#main/agent-api/server.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { startAgentApi } from '#test/support/agent-api.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import type { StreamEvent } from '#types/stream-event.ts'

const home = provideTemporaryHome()

beforeEach(() => {
  // Keeps the output quiet and also records it: a later test reads the queue length from
  // `console.log`.
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue([])
})

/**
 * Gives a script step that blocks the answer until `release` is called, so a test can act in the
 * middle of a run.
 */
const holdBack = () => {
  const { promise, resolve } = Promise.withResolvers<void>()
  return { step: { wait: promise }, release: resolve }
}

test('a caller gets the reply of the agent, which is made when none bears the name', async () => {
  const file = path.join(home.folder, 'report.md')
  // Only this file exists. The reply also names `~/none.md`, which must not turn up among the
  // output files.
  writeFileSync(file, '')
  await using api = await startAgentApi([[`Here: ~/report.md and ~/none.md`], ['Again.']])
  const metadata = { task: 7 }
  const first = await api.post('message', {
    message: 'Write',
    agentName: 'Ada',
    groupName: ' Staff ',
    metadata,
  })
  expect(first).toMatchObject({
    success: true,
    agentName: 'Ada',
    created: true,
    reply: 'Here: ~/report.md and ~/none.md',
    status: 'done',
    outputFiles: [{ path: file, description: 'Here:' }],
    apiCreated: true,
    groupName: 'Staff',
    grouped: true,
    metadata,
  })
  // One entry for each case: an existing file, a web address, another scheme and a missing file.
  // Only the first two reach the model, the address with its blank encoded.
  const files = [
    { path: file },
    { path: 'https://example.org/a b' },
    { path: 'file:///etc' },
    { path: 'gone' },
  ]
  // Addressed by id, the agent already exists, so `Other` has no effect and the answer carries no
  // group.
  const second = await api.post('message', {
    message: 'Again',
    agentId: first.agentId,
    groupName: 'Other',
    files,
  })
  expect(second).toMatchObject({ reply: 'Again.', created: false, apiCreated: true })
  expect(second).not.toHaveProperty('groupName')
  // The message sits inside a larger JSON body, so it is compared in its escaped form, with the
  // outer quotes cut off by `slice(1, -1)`.
  expect(JSON.stringify(api.server.requests[1]?.body)).toContain(
    JSON.stringify(`Again\n\n[附件文件]\n- ${file}\n- https://example.org/a%20b`).slice(1, -1),
  )
})

test('each caller gets the answer to its own message, whatever else the agent is asked', async () => {
  const [window, stopped] = [holdBack(), holdBack()]
  await using api = await startAgentApi([
    ['to the ', window.step, 'window'],
    ['to the caller'],
    ['to the follower'],
    ['half', stopped.step],
    ['to the next'],
  ])
  // Not awaited, because the answer is held back: the agent has to be busy when the two API
  // messages arrive.
  void api.gateway.handleSendMessage('From the window', 'default', { displayContent: 'From the window' })
  await api.untilRequested(1)
  const reply = api.post('message', { message: 'Caller' })
  const events = api.stream({ message: 'Follower' })
  // Both messages must be queued before the first run may go on; otherwise one of them could find
  // the agent idle and the test would prove less.
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledWith(expect.stringContaining('队列长度: 2')))
  window.release()
  expect(await reply).toMatchObject({ reply: 'to the caller' })
  const pieces = (await events).filter(({ type }) => type === 'message:stream')
  expect(pieces.map(({ content }) => content).join('')).toBe('to the follower')

  const interrupted = api.post('message', { message: 'Stop this' })
  // The fourth request is the one to stop, after those for the window, the caller and the
  // follower.
  await api.untilRequested(4)
  expect((await api.get('agent')).agents).toMatchObject([{ status: 'processing' }])
  // An error in the same session that belongs to another message must not end this caller's wait,
  // which is why `done` is expected below.
  api.gateway.emit('message_error', { error: 'Another message was refused', sessionId: 'default' })
  const next = api.post('stop', {}).then(() => api.post('message', { message: 'Next' }))
  expect(await interrupted).toMatchObject({ status: 'done' })
  expect(await next).toMatchObject({ reply: 'to the next' })
  // Released only after both replies are in, which shows that the stop settled the interrupted
  // caller, not the end of its answer.
  stopped.release()
})

test("OpenAI's own client talks to agents", async () => {
  await using api = await startAgentApi([
    ['Hello ', 'you'],
    ['One ', 'two'],
    ['never', { wait: 60_000 }],
    ['Back'],
  ])
  const ask = { model: 'auto', messages: [{ role: 'user', content: 'Hi' }] } satisfies object
  const messages: OpenAI.ChatCompletionMessageParam[] = [{ role: 'user', content: 'Hi' }]
  const completion = await api.client.chat.completions.create({ ...ask, messages })
  expect(completion).toMatchObject({
    object: 'chat.completion',
    model: 'auto',
    choices: [{ message: { role: 'assistant', content: 'Hello you' }, finish_reason: 'stop' }],
  })

  const chunks = []
  const stream = await api.client.chat.completions.create({ ...ask, messages, stream: true })
  for await (const { choices } of stream) chunks.push(choices[0])
  // The first chunk carries only the role; text follows in later ones, and the last has an empty
  // delta with the finish reason.
  expect(chunks[0]?.delta).toEqual({ role: 'assistant' })
  expect(chunks.map((choice) => choice?.delta.content ?? '').join('')).toBe('One two')
  expect(chunks.at(-1)).toMatchObject({ delta: {}, finish_reason: 'stop' })

  // This answer would go on for a minute. The client leaves and the run is stopped, after which
  // the agent must be free to answer `Back`.
  const left = await api.client.chat.completions.create({ ...ask, messages, stream: true })
  await api.untilRequested(3)
  left.controller.abort()
  await api.post('stop', {})
  expect((await api.client.chat.completions.create({ ...ask, messages })).choices[0]?.message.content).toBe(
    'Back',
  )

  // Without retries, the refusal shows at once.
  await expect(
    new OpenAI({ baseURL: api.client.baseURL, apiKey: 'wrong', maxRetries: 0 }).models.list(),
  ).rejects.toThrow('401')
  expect((await api.client.models.list()).data[0]).toMatchObject({ id: 'auto', owned_by: 'korvane' })
})

/**
 * Sends one piece and then stays open for a minute, so a run with it ends through a time limit, a
 * stop or a shutdown first.
 */
const endless: ScriptedAnswer = ['never', { wait: 60_000 }]

test('a streamed run shows its steps and its end, and a failure is an event', async () => {
  await using api = await startAgentApi([['Two  ', 'words '], { status: 401 }, endless, endless, endless])
  const events = await api.stream({ message: 'Hi', agentName: 'Ada' })
  expect(events[0]).toMatchObject({ type: 'message:start', agentName: 'Ada', status: 'streaming' })
  expect(events.map(({ content = '' }) => content).join('')).toBe('Two  words ')
  expect(events.at(-1)).toMatchObject({
    type: 'message:stream',
    done: true,
    streamRequestId: events[0]?.requestId,
  })

  // Fails before the model is asked and so uses up no script. That is why the last stream below is
  // request 5, not 6.
  expect(await api.stream({ message: 'Hi', agentId: 'none' })).toMatchObject([
    { type: 'message:error', errorCode: 'AGENT_NOT_FOUND', error: '未找到 agentId: none' },
  ])
  const failed = await api.stream({ message: 'Hi' })
  expect(failed.at(-1)).toMatchObject({
    type: 'message:error',
    errorCode: 'AGENT_ERROR',
    error: expect.stringContaining('401'),
  })
  // The limit of 10 is reported as one second, in line with the minimum of 1000 that the stream
  // handler passes to `readTimeout`.
  const late = await api.stream({ message: 'Hi', timeout: 10 })
  expect(late.at(-1)).toMatchObject({ errorCode: 'TIMEOUT', error: '等待回复超时（1秒）' })
  // A new agent has a turn of its own, so the unfinished run before can't hold this message back.
  const unanswered = { message: 'Hi', agentName: 'Bo', timeout: 10 }
  expect(await api.post('message', unanswered)).toMatchObject({ errorCode: 'TIMEOUT' })

  const open = api.stream({ message: 'Wait', agentName: 'Ada' })
  await api.untilRequested(5)
  // Closing the server while a run is open must still give the client a last event instead of a
  // bare disconnect.
  stopAgentApiServer()
  expect((await open).at(-1)).toMatchObject({ errorCode: 'AGENT_ERROR', error: 'Korvane 流服务已关闭' })
})

test('a client that reads nothing does not fill the memory', async () => {
  const run = holdBack()
  await using api = await startAgentApi([['Working', run.step]])
  const response = await api.call('POST', 'message', { message: 'Hi', stream: true })
  const events = () => api.getEvents('message:stream') as StreamEvent[]
  // The updates below need the id of the message being answered, which is known only once the run
  // has sent something.
  await vi.waitFor(() => expect(events().at(-1)?.content).toBe('Working'))
  const { messageId } = events().at(-1)!
  const step = { id: 'a', toolName: 'bash', params: {}, status: 'running', timestamp: 0 } as const
  // A result of 1 MiB sent 100 times makes about 100 MiB. Updates are skipped while more than 1
  // MiB waits unread, so the text read at the end stays below 20 MiB.
  const executionSteps = [{ ...step, result: 'x'.repeat(1024 * 1024) }]
  for (let count = 0; count < 100; count++) {
    api.gateway.emit('execution_step_update', { sessionId: 'default', messageId, executionSteps })
  }
  run.release()
  const text = await response.text()
  expect(text.length).toBeLessThan(20 * 1024 * 1024)
  // Skipping updates must not cost the client the end of the answer.
  expect(text).toMatch(/"done":true.*\n\ndata: \[DONE\]\n\n$/)
})

test('who does not wait tells the agent how to call back', async () => {
  await using api = await startAgentApi([['Done']])
  const callback = {
    callbackUrl: 'http://127.0.0.1:1/done',
    callbackReadme: ' POST it ',
    metadata: { id: 1 },
  }
  expect(await api.post('message', { message: 'Work', waitReply: false, ...callback })).toMatchObject({
    status: 'queued',
    metadata: { id: 1 },
  })
  // The stored message holds the callback instructions for the agent, while the event checked last
  // shows the user's words alone.
  const [{ content } = {}] = await api.gateway.getSessionManager().loadRecentMessages('default')
  expect(content).toContain('Work\n---\n\n【异步任务回调说明 — 完成任务后必须执行】')
  expect(content).toContain('（callbackUrl）：http://127.0.0.1:1/done\n任务标识（metadata）：{"id":1}\n')
  expect(content).toContain('```\nPOST it\n```')
  expect(api.getEvents('message:stream')).toContainEqual(
    expect.objectContaining({ role: 'user', content: 'Work' }),
  )
})

test('a refusal reaches the caller, though the message has no run', async () => {
  await using api = await startAgentApi()
  // Refuses through the callback and then resolves normally, without naming an answer. Nothing
  // else would tell a caller that no reply will come.
  vi.spyOn(api.gateway, 'handleSendMessage').mockImplementation(async (_content, _tabId, options) =>
    options?.onRefused?.('Nothing left'),
  )
  const refusal = { errorCode: 'AGENT_ERROR', error: 'Nothing left' }
  const later = { waitReply: false, callbackUrl: 'http://127.0.0.1:1/', callbackReadme: 'POST it' }
  // The three calls cover a caller who waits, one who doesn't and one who follows a stream.
  expect(await api.post('message', { message: 'Hi' })).toMatchObject(refusal)
  expect(await api.post('message', { message: 'Hi', ...later })).toMatchObject(refusal)
  expect((await api.stream({ message: 'Hi' })).at(-1)).toMatchObject(refusal)
})

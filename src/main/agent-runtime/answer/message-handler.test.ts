/*
 * Runs prompts through a real `MessageHandler` and agent loop and checks the text, steps, file
 * markers and usage counters that come out. `createHandler` has the actual model client talk to a
 * local server that plays a script of answers, one for each request; the silent-model test pushes
 * events into a stream by hand instead. `readAll` drains the answer, and a run makes progress only
 * once its reader has begun to pull. Tests that need a fixed moment hold the model or a tool on a
 * promise and release it when the handler is in the state under test.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createAgentLoop } from '#main/agent-loop/agent-loop.ts'
import type { AgentTool, StreamFunction, ToolResult } from '#main/agent-loop/contract.ts'
import { createAssistantMessageEventStream, streamModel } from '#main/agent-loop/model-stream.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { createRuntimeModel } from '#test/support/runtime-model.ts'
import { answer } from '#test/support/transcript.ts'
import type { FileChange } from '#types/file-change.ts'
import { MessageHandler } from './message-handler.ts'

const home = provideTemporaryHome()

beforeEach(() => {
  // Keeps console output of the runs, some of which fail on purpose, out of the test report.
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  // Undone here and not at the end of the silent-model test, so that a failed expectation there
  // can't leave later tests on fake time.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const MODEL = createRuntimeModel()

/**
 * An address under the gateway's origin makes a run count as billed by the server. It only has to
 * be seen by the handler: requests still go to the local server, because `createHandler` swaps the
 * address for the request alone.
 */
const SERVER_BILLED_URL = `${KORVANE_GATEWAY_ORIGIN}/gpt`

interface Setup {
  tools?: AgentTool[]
  baseUrl?: string
}

const createAgent = (streamFunction: StreamFunction, { tools = [], baseUrl = MODEL.baseUrl }: Setup = {}) =>
  createAgentLoop({
    systemPrompt: 'Be brief.',
    model: { ...MODEL, baseUrl },
    tools,
    messages: [],
    sessionId: 'default',
    streamFunction,
    getApiKey: async () => 'test-key',
  })

/** A handler whose model answers from the script, whatever the address of its model. */
async function createHandler(script: ScriptedAnswer[], setup?: Setup) {
  const server = await startModelServer(script)
  // The agent keeps the address from `setup` in its state, where the billing is read from, while
  // the copy of the model handed to the client points to the script's server.
  const agent = await createAgent(
    (model, ...rest) => streamModel({ ...model, baseUrl: server.url }, ...rest),
    setup,
  )
  const handler = new MessageHandler({ agent }, { sessionId: 'default' })
  // Lets a test hold this with `await using`, so the server is closed even when an expectation
  // throws.
  return { agent, handler, server, [Symbol.asyncDispose]: server.close }
}

/**
 * Without `details` the key is left out altogether, as spreading undefined adds nothing.
 */
const textResult = (text: string, details?: ToolResult['details']): ToolResult => ({
  content: [{ type: 'text', text }],
  ...(details && { details }),
})

async function readAll(chunks: AsyncIterable<string>): Promise<string> {
  let text = ''
  for await (const chunk of chunks) text += chunk
  return text
}

test('text leaves in passes, not by the token', async () => {
  // Holds back the second half until the first has been read. Otherwise all four pieces could
  // arrive within one pass and come out as a single chunk.
  const gate = Promise.withResolvers<void>()
  await using run = await createHandler([['Hel', 'lo', { wait: gate.promise }, ' wor', 'ld']])
  const { handler } = run
  const chunks: string[] = []
  const onAbortControllerCreated = vi.fn<(controller: AbortController) => void>()
  handler.setOnAbortControllerCreated(onAbortControllerCreated)
  for await (const chunk of handler.sendMessage('Hi')) {
    chunks.push(chunk)
    expect(handler.isCurrentlyGenerating()).toBe(true)
    expect(handler.getCurrentStreamingContent()).toBe(chunks.join(''))
    // Opens the gate from inside the loop, when 'Hello' is already out. Resolving it again on the
    // second chunk has no effect.
    gate.resolve()
  }
  expect(chunks).toEqual(['Hello', ' world'])
  expect(handler.isCurrentlyGenerating()).toBe(false)
  // What a tool has left running in the background goes on.
  expect(onAbortControllerCreated.mock.calls.map(([{ signal }]) => signal.aborted)).toEqual([false])
})

describe('steps', () => {
  test('a call becomes a step, with markers for it and its files in the text', async () => {
    const file = path.join(home.folder, 'notes.md')
    // Never written to disk, so the change reported for it must be dropped.
    const gone = path.join(home.folder, 'gone.md')
    writeFileSync(file, 'x\n')
    const changeOf = (filePath: string): FileChange => ({
      id: `change-${path.basename(filePath)}`,
      toolCallId: 'call',
      filePath,
      displayPath: filePath,
      status: 'modified',
      before: { exists: true, size: 0, content: '' },
      after: { exists: true, size: 2, content: 'x\n' },
      additions: 1,
      deletions: 0,
      createdAt: 1,
    })
    const bash = createTool('bash', async (_id, _params, _signal, onUpdate) => {
      onUpdate?.(textResult('half'))
      // Three changes go in and one is kept: the second names a file that doesn't exist, and the
      // third lacks nearly all of its fields.
      return textResult('all', { fileChanges: [changeOf(file), changeOf(gone), { id: 'x', filePath: file }] })
    })
    // The tool returns normally. The text beginning with 'Error:' is what makes the step below an
    // error.
    const read = createTool('read', async () => textResult('Error: no such file'))
    await using run = await createHandler(
      [
        [
          '<think>I must',
          ' look.</think>Looking.',
          { toolCall: 'bash', id: 'call_1', arguments: { command: 'ls' } },
          { toolCall: 'read', id: 'functions.read:0' },
        ],
        ['Done'],
      ],
      { tools: [bash, read] },
    )
    const { handler } = run
    const onUpdate = vi.fn()
    handler.setExecutionStepCallback(onUpdate)

    const text = await readAll(handler.sendMessage('Hi'))

    // Read after the end, so the list is complete: the hidden thinking first, then the two calls.
    // The second call's id, 'functions.read:0', isn't taken over; its step gets a fresh one, which
    // its marker in the text must carry too.
    const steps = handler.getExecutionSteps()
    const step = { timestamp: expect.any(Number), duration: expect.any(Number) }
    const freshId = expect.stringMatching(/^step-/)
    const fileChange = changeOf(file)
    expect(steps).toEqual([
      { ...step, id: freshId, toolName: 'thinking', status: 'success', result: 'I must look.' },
      {
        ...step,
        id: 'call_1',
        toolName: 'bash',
        params: { command: 'ls' },
        status: 'success',
        result: 'all',
        fileChange,
        fileChanges: [fileChange],
      },
      {
        ...step,
        id: freshId,
        toolName: 'read',
        params: {},
        status: 'error',
        result: 'Error: no such file',
        error: 'Error: no such file',
      },
    ])
    expect(text).toBe(
      `Looking.\n\n⟦korvane-tool:call_1⟧\n\n\n\n⟦korvane-file:edit:step=call_1:${file}⟧\n\n` +
        `\n\n⟦korvane-tool:${steps[2]?.id}⟧\n\nDone`,
    )
    // Works because the listener gets copies. With the live step, each recorded call would show
    // the final 'all' by now.
    expect(onUpdate.mock.calls.map(([list]) => list[1]?.result)).toContain('half')
  })

  test.each([
    ['write', { path: 'notes.md' }, {}, 'write'],
    ['edit', { file_path: 'notes.md' }, {}, 'edit'],
    ['edit', { path: 'photo.PNG' }, {}, undefined],
    ['write', { path: 'missing.md' }, {}, undefined],
    ['image_generation', {}, { success: true, path: 'photo.PNG' }, 'write'],
    ['image_generation', {}, { path: 'photo.PNG' }, undefined],
  ])('%s %j with details %j: file marker %s', async (toolName, params, details, action) => {
    // Only strings are placed under the temporary home; `success: true` has to stay a boolean.
    const inHome = (record: object) =>
      Object.fromEntries(
        Object.entries(record).map(([name, value]) => [
          name,
          typeof value === 'string' ? path.join(home.folder, value) : value,
        ]),
      )
    // 'missing.md' is left out on purpose: a write whose file isn't there gets no marker.
    for (const name of ['notes.md', 'photo.PNG']) writeFileSync(path.join(home.folder, name), '')
    const tool = createTool(toolName, async () => textResult('ok', inHome(details)))
    const call = { toolCall: toolName, id: 'call_1', arguments: inHome(params) }
    await using run = await createHandler([[call], ['Done']], { tools: [tool] })

    const text = await readAll(run.handler.sendMessage('Hi'))

    // Without a marker the expression doesn't match and this is undefined, as three of the rows
    // expect.
    expect(/⟦korvane-file:(\w+):step=call_1:/.exec(text)?.[1]).toBe(action)
  })
})

describe('a stop', () => {
  /** Runs until its tool is called, which ends only by `release`. */
  async function runIntoTool(script: ScriptedAnswer[] = [], baseUrl = MODEL.baseUrl) {
    const called = Promise.withResolvers<void>()
    const release = Promise.withResolvers<ToolResult>()
    // Ignores its abort signal, so after a stop the agent stays busy until `release`. That gives a
    // test time to look at the handler in between.
    const tool = createTool('bash', () => {
      called.resolve()
      return release.promise
    })
    const setup = await createHandler([['Wait', { toolCall: 'bash', id: 'call_0' }], ...script], {
      tools: [tool],
      baseUrl,
    })
    // Not awaited: the answer can't end before the tool does or the run is stopped.
    const text = readAll(setup.handler.sendMessage('Hi'))
    await called.promise
    return { ...setup, text, release: () => release.resolve(textResult('late')) }
  }

  test('by the user ends the answer without a word; what comes late changes nothing', async () => {
    await using run = await runIntoTool()
    const { agent, handler } = run
    handler.stopGeneration()

    expect(await run.text).not.toContain('已停止')
    expect([handler.wasAbortedByUser(), handler.isCurrentlyGenerating()]).toEqual([true, false])
    // The handler hands out its live list, so only a deep copy can show below that the late tool
    // result changed nothing.
    const steps = structuredClone(handler.getExecutionSteps())
    expect(steps).toMatchObject([{ id: 'call_0', status: 'error', error: '执行已取消' }])
    // The agent still waits for its tool: this run finds it busy.
    expect(await readAll(handler.sendMessage('Again', true))).toBe('')
    run.release()
    await agent.waitForIdle()
    expect(handler.getExecutionSteps()).toEqual(steps)
  })

  test('for a supplementary message lets the same user message go on', async () => {
    await using run = await runIntoTool([[{ toolCall: 'bash', id: 'call_0' }], ['Done']], SERVER_BILLED_URL)
    const { agent, handler } = run
    // This cancels the run at once, so the next call finds none and can't overwrite 'In red'.
    handler.injectSupplementary('In red')
    handler.injectSupplementary('Ignored: nothing runs')
    run.release()
    await run.text
    // The next prompt would find the agent busy if it were sent before the released tool has let
    // the old run finish.
    await agent.waitForIdle()
    expect(handler.wasAbortedByUser()).toBe(false)
    expect([handler.consumePendingSupplementary(), handler.consumePendingSupplementary()]).toEqual([
      'In red',
      undefined,
    ])

    // The flag keeps the stopped step in the list and, on the billed address, the usage as well.
    // One request before the stop and two after it, at 15 tokens each, make the 45 expected below.
    expect(await readAll(handler.sendMessage('In red', true))).toContain('Done')
    // The provider numbers its calls afresh, so the second step needs an id of its own.
    expect(handler.getExecutionSteps()).toMatchObject([
      { id: 'call_0', status: 'error' },
      { id: expect.stringMatching(/^step-/), status: 'success' },
    ])
    // The stopped run's request was complete, and so it was charged like the others.
    expect(handler.getAccumulatedApiTotalTokens()).toBe(3 * 15)
    handler.forceReset()
    expect(handler.getExecutionSteps()).toEqual([])
  })

  test('comes by itself when the reader leaves', async () => {
    // This promise never settles, so after 'Hello' only an abort can end the run.
    await using run = await createHandler([['Hello', { wait: new Promise(() => {}) }]])
    for await (const chunk of run.handler.sendMessage('Hi')) {
      expect(chunk).toBe('Hello')
      // Leaving the loop closes the generator, whose `finally` cancels the unfinished run. Without
      // that, `waitForIdle` would hang.
      break
    }
    await run.agent.waitForIdle()
    expect(run.handler.isCurrentlyGenerating()).toBe(false)
  })
})

test('a silent model is reported once, and given up after half an hour', async () => {
  vi.useFakeTimers()
  const send = vi.fn()
  setPageEvents(new PageEvents({ isDestroyed: () => false, send }))
  const stream = createAssistantMessageEventStream()
  const handler = new MessageHandler({ agent: await createAgent(() => stream) }, { sessionId: 'default' })
  const say = (delta: string) => {
    stream.push({ type: 'text_delta', contentIndex: 0, delta, partial: answer(delta) })
  }
  const statuses = () => send.mock.calls.map(([, { status, showRetry }]) => [status, showRetry])

  const text = readAll(handler.sendMessage('Hi'))
  await vi.advanceTimersByTimeAsync(179_000)
  // Neither the start of the message nor hidden thinking counts as a sign of life: the notice
  // still comes within the next minute, 239 seconds after the prompt at the latest.
  stream.push({ type: 'start', partial: answer() })
  say('<think>Hidden')
  expect(statuses()).toEqual([])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(statuses()).toEqual([['long-thinking', true]])
  say('</think>Half')
  // Covers two of the handler's passes of 50 ms, enough for the visible text to be read and the
  // notice to be withdrawn.
  await vi.advanceTimersByTimeAsync(100)
  expect(statuses()).toEqual([
    ['long-thinking', true],
    ['processing', false],
  ])

  await vi.advanceTimersByTimeAsync(30 * 60_000)
  // Here the handler stops the run from within its own loop, which then adds the notice. A stop
  // from outside makes that loop return silently, as the test of a user's stop shows.
  expect(await text).toBe('Half\n\n[生成已停止]')
  // Giving up uses the default of `stopGeneration`, so it counts as a stop by the user.
  expect(handler.wasAbortedByUser()).toBe(true)
  // The page events are shared by the whole module, so they are taken away again.
  setPageEvents(undefined)
})

describe('usage', () => {
  // The first two answers belong to one run, the third to its continuation. Input includes what
  // was read from the cache: 150 + 300 + 50 + 500 = 1000, of which 800 cached, so a hit rate of 80
  // per cent.
  const script: ScriptedAnswer[] = [
    [{ toolCall: 'read' }, { usage: { input: 150, output: 10, cacheRead: 300 } }],
    ['Done', { usage: { input: 50, output: 10, cacheRead: 500 } }],
    ['More', { usage: { input: 10, output: 5 } }],
  ]
  const tools = [createTool('read', async () => textResult('ok'))]
  const readCounters = (handler: MessageHandler) => [
    handler.getTurnCount(),
    handler.getAccumulatedApiInputTokens(),
    handler.getAccumulatedApiOutputTokens(),
    handler.getAccumulatedApiTotalTokens(),
    handler.getAccumulatedCacheHitRate(),
  ]

  // The counters after the continuation. Billed by the server they add up: 1000 + 10 input, 20 + 5
  // output, and 800 of 1010 cached, or 79.2 per cent. Otherwise they start afresh with the third
  // answer.
  test.each([
    ['of the last run', MODEL.baseUrl, [1, 10, 5, 15, 0]],
    ['of the whole message when the server bills it', SERVER_BILLED_URL, [3, 1010, 25, 1035, 79.2]],
  ])('is that %s', async (_case, baseUrl, afterContinuation) => {
    await using run = await createHandler(script, { tools, baseUrl })
    const { handler } = run
    await readAll(handler.sendMessage('Hi'))
    expect(readCounters(handler)).toEqual([2, 1000, 20, 1020, 80])
    // The local estimate of the input is made only where the server doesn't bill.
    expect(handler.getAccumulatedInputTokens() > 0).toBe(baseUrl === MODEL.baseUrl)
    await readAll(handler.sendMessage('Go on', true))
    expect(readCounters(handler)).toEqual(afterContinuation)
  })
})

test('a run that cannot start fails; a model error is left to the agent', async () => {
  // Without an agent the call itself still returns a generator; the error comes with the first
  // read.
  const handler = new MessageHandler({}, { sessionId: 'default' })
  await expect(readAll(handler.sendMessage('Hi'))).rejects.toThrow('Agent 未初始化')

  await using run = await createHandler([{ status: 401, body: { error: { message: 'invalid_api_key' } } }])
  expect(await readAll(run.handler.sendMessage('Hi'))).toBe('')
  expect(run.agent.state.errorMessage).toContain('invalid_api_key')

  // A rejected prompt, unlike the refused request above, gives the run an error as its outcome,
  // and that is thrown to the reader.
  vi.spyOn(run.agent, 'prompt').mockRejectedValue(new Error('broken'))
  await expect(readAll(run.handler.sendMessage('Hi'))).rejects.toThrow('broken')
  expect(run.handler.isCurrentlyGenerating()).toBe(false)
  run.handler.markDestroyed()
  await expect(readAll(run.handler.sendMessage('Hi'))).rejects.toThrow('Agent Runtime 已销毁')
})

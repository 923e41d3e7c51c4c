/*
 * Runs whole conversations of `AgentRuntime` against a scripted model server, and checks both the
 * text that the reader receives and the requests that arrive. A script is a list with one reply
 * for each request in turn, or a function that supplies the replies. `createRuntime` stores the
 * model profile, creates the runtime and registers it, so that it is destroyed after the test. The
 * first group repeats its tests for four API formats; the later ones use chat completions, whose
 * messages `getTexts` can read.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { type ModelServer, startModelServer } from '#test/support/model-server.ts'
import { provideSessionManager } from '#test/support/session-manager.ts'
import type { ModelApiType, ModelConfigProfile } from '#types/config.ts'
import { McpToolViewController } from './neighbours.ts'
import { AgentRuntime } from './runtime.ts'

const home = provideTemporaryHome()
const runtimes: AgentRuntime[] = []

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(async () => {
  // `splice(0)` hands out the runtimes and empties the list in one step, so the next test starts
  // with none. They are destroyed while the mocks still stand.
  for (const runtime of runtimes.splice(0)) await runtime.destroy()
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
})

/**
 * The window of 100,000 tokens leaves the short conversations here uncut. The test of shortened
 * transcripts replaces it with 9000.
 */
function createProfile(
  server: ModelServer,
  apiType: ModelApiType = 'openai-completions',
): ModelConfigProfile {
  const path = apiType === 'google-generative-ai' ? '/v1beta' : '/v1'
  return {
    id: 'p',
    name: 'm',
    isDefault: true,
    sortOrder: 0,
    createdAt: 0,
    updatedAt: 0,
    providerType: 'custom',
    providerId: 'custom',
    providerName: 'custom',
    baseUrl: server.url + path,
    modelId: 'm',
    apiType,
    apiKey: 'test-key',
    contextWindow: 100_000,
  }
}

/**
 * The constructor gets no profile, so the profile has to be in the store before it runs, and the
 * tool loader has to be mocked by then too. The mock lasts until the test ends: a later runtime
 * that is created without `tools` in the same test still gets the earlier ones.
 */
function createRuntime(profile: ModelConfigProfile, tools?: AgentTool[]): AgentRuntime {
  SystemConfigStore.getInstance().saveModelConfigProfiles([profile])
  if (tools) vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue(tools)
  const runtime = new AgentRuntime(home.folder, 'tab-1')
  runtimes.push(runtime)
  return runtime
}

/**
 * Reading begins with the call itself, before anything is awaited. A test can therefore keep the
 * promise, act while the answer is under way, and await the text later. A failure of the answer
 * rejects the promise.
 */
async function read(answer: AsyncIterable<string>): Promise<string> {
  let text = ''
  for await (const chunk of answer) text += chunk
  return text
}

/** Makes the waits of these lengths end at once, and lists them. */
function skipWaits(...lengths: number[]): number[] {
  // The caller gets this list while it is still empty; it fills as timers are set, so it is to be
  // read once the answer has ended.
  const skipped: number[] = []
  // Taken before the spy replaces it, since the mock would otherwise call itself without end.
  // Delays that aren't listed keep their length: with 2000 and 4000 listed, a timer of 3000 still
  // takes three seconds.
  const { setTimeout } = globalThis
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((callback: () => void, delay = 0, ...args: []) => {
    const isSkipped = lengths.includes(delay)
    if (isSkipped) skipped.push(delay)
    return setTimeout(callback, isSkipped ? 0 : delay, ...args)
  }) as typeof setTimeout)
  return skipped
}

/** The model clients don't repeat a request after this status. */
const refusal = (message: string) => ({ status: 400, body: { error: { message } } })

/**
 * The API formats nest their texts differently. Searching the serialized body lets one expectation
 * serve all four.
 */
const textOf = (value: unknown) => JSON.stringify(value)

describe.each([
  'openai-completions',
  'openai-responses',
  'anthropic-messages',
  'google-generative-ai',
] as const)('%s', (api) => {
  test('one answer spans a thinking phase, a tool call, a failure and an empty answer', async () => {
    skipWaits(2000, 4000)
    // `await using` disposes of the server when the test's scope ends, also when an expectation
    // fails.
    await using server = await startModelServer([
      [{ thinking: '想' }, '先看看。', { toolCall: 'look', id: 'call_a' }],
      refusal('overloaded'),
      [],
      ['看', '完了。', { usage: { input: 20, cacheRead: 80 } }],
    ])
    const runtime = createRuntime(createProfile(server, api), [createTool('look')])

    const answer = await read(runtime.sendMessage('看一下'))

    const [step] = runtime.getExecutionSteps()
    expect(step).toMatchObject({ toolName: 'look', status: 'success', result: 'look 完成' })
    // The failed and the empty reply leave nothing but line breaks, and the thinking doesn't show
    // at all. The tool call is represented by a marker with the id of its execution step.
    expect(answer).toBe(`先看看。\n\n⟦korvane-tool:${step?.id}⟧\n\n\n\n\n\n看完了。`)
    // 80 cached tokens out of 20 + 80 make 80 percent. The other replies in the script state no
    // usage.
    expect(runtime.getAccumulatedCacheHitRate()).toBe(80)
    // The fourth request comes after a failure and an empty reply, and must still carry the tool's
    // result.
    expect(textOf(server.requests[3]?.body)).toContain('look 完成')
    expect(runtime.isCurrentlyGenerating()).toBe(false)
  })

  test('an addition interrupts a tool call, a stop ends the answer, and the next message is answered', async () => {
    await using server = await startModelServer([
      [{ toolCall: 'wait' }],
      ['改好', { wait: new Promise(() => {}) }],
      ['新的'],
    ])
    // This tool never finishes by itself; it rejects once its signal is aborted. It stands for a
    // call that obeys an interruption, unlike `hang` in the later tests.
    const wait = createTool('wait', (_id, _params, signal) => {
      return new Promise((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason))
      })
    })
    const runtime = createRuntime(createProfile(server, api), [wait])

    let answer = ''
    let stopped: Promise<void> | undefined
    for await (const chunk of runtime.sendMessage('画一个圆')) {
      answer += chunk
      // The closing bracket of the marker shows that the tool call has begun, so the addition
      // arrives while the tool is waiting. The second reply then hangs after its first words, and
      // the stop has to end it.
      if (chunk.includes('⟧')) runtime.injectSupplementary('用蓝色')
      // The promise is kept instead of awaited, so the loop goes on reading until the answer ends.
      // It is awaited only after the next message, which therefore can't depend on the caller
      // waiting for the stop.
      if (chunk.includes('改好')) stopped = runtime.stopGeneration()
    }
    expect(answer).toMatch(/^\n\n⟦korvane-tool:[^⟧]+⟧\n\n\n\n> ↗️ 补充指令: 用蓝色\n\n改好$/)
    expect(runtime.wasAbortedByUser()).toBe(true)

    expect(await read(runtime.sendMessage('算了'))).toBe('新的')
    await stopped
    expect(runtime.wasAbortedByUser()).toBe(false)
    expect(textOf(server.requests[1]?.body)).toContain(
      '[用户补充说明,根据以下内容调整当前正在执行的任务]: 用蓝色',
    )
    expect(textOf(server.requests[2]?.body)).toContain('画一个圆')
  })

  test('a new runtime goes on from the saved history', async () => {
    await using server = await startModelServer([['先看看。', { toolCall: 'look' }], ['看完了。'], ['记得']])
    const sessions = provideSessionManager(home.folder)
    const first = createRuntime(createProfile(server, api), [createTool('look')])
    // Waiting for the start keeps the message that is saved next from being read back as old
    // history, which would put it into the request twice.
    await first.waitUntilReady()
    await sessions.saveUserMessage('tab-1', '看一下')
    const answer = await read(first.sendMessage('看一下'))
    await first.destroy()
    // The saved text holds just a marker for the tool call. The steps stored beside it let the
    // next runtime turn that marker back into a call.
    await sessions.saveAssistantMessage('tab-1', answer, { executionSteps: first.getExecutionSteps() })

    const second = createRuntime(createProfile(server, api), [createTool('look')])
    await read(second.sendMessage('还记得吗'))
    const request = textOf(server.requests[2]?.body)
    // The pattern also fixes the order: question, first words, call, shortened result, last words,
    // new question. The marker itself must not reach the model, nor may the omitted result look
    // like a failed call.
    expect(request).toMatch(/看一下.*先看看。.*"look".*\[历史工具结果已省略.*看完了。.*还记得吗/)
    expect(request).not.toMatch(/korvane-tool|"error"|"is_error":true/)
    expect(await sessions.readTurnCount('tab-1')).toBe(2)
  })

  test('a conversation that began without words goes on', async () => {
    await using server = await startModelServer([['好']])
    const sessions = provideSessionManager(home.folder)
    // The first question is empty, so the restored history has a user turn without words ahead of
    // its first answer.
    for (const question of ['', '早']) {
      await sessions.saveUserMessage('tab-1', question)
      await sessions.saveAssistantMessage('tab-1', '早上好')
    }
    expect(await read(createRuntime(createProfile(server, api)).sendMessage('你好'))).toBe('好')
  })

  test('calls that no service would take back bar the way of no later request', async () => {
    // The text ends in half a surrogate pair, and the id is shared by three calls: this one, the
    // one with a dot in its name, and the repetition in the third reply.
    const look = { toolCall: 'look', id: 'call_1', arguments: { text: '半个\uD83D' } }
    await using server = await startModelServer([
      [{ thinking: '想' }, { toolCall: 'multi_tool_use.parallel', id: 'call_1' }, look],
      ['一'],
      [look],
      ['二'],
      ['三'],
    ])
    const sessions = provideSessionManager(home.folder)
    const execute = vi.fn<AgentTool['execute']>(async () => ({ content: [{ type: 'text', text: '看到了' }] }))
    const first = createRuntime(createProfile(server, api), [createTool('look', execute)])
    await first.waitUntilReady()
    for (const message of ['第一', '第二']) {
      await sessions.saveUserMessage('tab-1', message)
      const answer = await read(first.sendMessage(message))
      await sessions.saveAssistantMessage('tab-1', answer, { executionSteps: first.getExecutionSteps() })
    }
    await first.destroy()
    await read(createRuntime(createProfile(server, api)).sendMessage('第三'))

    // The server notes a refusal for a request that it finds malformed, so five times `undefined`
    // means that all five passed. The fifth comes from a new runtime and covers the restored
    // history as well as the live transcript.
    expect(server.requests.map(({ refusal }) => refusal)).toEqual(Array(5).fill(undefined))
    // The tool receives its arguments as the model sent them, broken character included; what is
    // adapted for the service must not change the call itself.
    expect(execute.mock.calls.map(([_id, params]) => params)).toEqual([look.arguments, look.arguments])
    expect(textOf(server.requests[4]?.body)).toContain('multi_tool_use_parallel')
  })
})

/** The texts of one kind of message that a request carries. */
function getTexts(server: ModelServer, request: number, role: string): string[] {
  // Works for bodies with a `messages` list, as chat completions have. Content may be a string or
  // a list of parts, and a part without text counts as empty.
  const messages = server.requests[request]?.body.messages as { role: string; content: unknown }[]
  return messages
    .filter((message) => message.role === role)
    .map(({ content }) =>
      Array.isArray(content) ? content.map((part) => part.text).join('') : String(content),
    )
}

test('models get no request twice that they refuse, and are not asked to think if they never do', async () => {
  await using server = await startModelServer(() => ['好'])
  for (const api of ['openai-completions', 'openai-responses'] as const) {
    for (const modelId of ['gpt-4.1', 'gpt-5.1']) {
      const runtime = createRuntime({ ...createProfile(server, api), modelId })
      expect(await read(runtime.sendMessage('你好'))).toBe('好')
      expect(await read(runtime.sendMessage('再来'))).toBe('好')
    }
  }
  const describe = ({ model, body, refusal }: ModelServer['requests'][number]) =>
    refusal ?? `${model} ${'reasoning_effort' in body || 'reasoning' in body ? 'thinks' : 'answers'}`
  // The field's name stands at the end of a path. `omitRefusedFields` looks for it as a whole word
  // anywhere in the response, so it still finds it.
  const refusal = "Unknown parameter: 'messages[0].content[0].cache_control'."
  const plain = ['gpt-4.1 answers', 'gpt-4.1 answers']
  const thinking = ['gpt-5.1 thinks', 'gpt-5.1 thinks']
  // Eight messages make ten requests. With chat completions, each of the two models is refused
  // once and asked again without the field; its second message passes at once, because the refusal
  // is remembered for that model. The Responses API has no refusal here.
  expect(server.requests.map(describe)).toEqual([
    refusal,
    ...plain,
    refusal,
    ...thinking,
    ...plain,
    ...thinking,
  ])
})

test('what changes from message to message travels with the newest one alone', async () => {
  await using server = await startModelServer([[{ toolCall: 'look' }], ['一'], ['二']])
  const runtime = createRuntime(createProfile(server), [createTool('look')])
  await read(runtime.sendMessage('第一'))
  await read(runtime.sendMessage('第二'))

  const systemPrompts = server.requests.map((_request, number) => getTexts(server, number, 'system'))
  expect(systemPrompts[0]).toHaveLength(1)
  // The system prompt has to stay identical from request to request, or the services' prompt
  // caches would miss from the very beginning.
  expect(systemPrompts[1]).toEqual(systemPrompts[0])
  expect(systemPrompts[2]).toEqual(systemPrompts[0])
  expect(getTexts(server, 0, 'user')).toEqual([
    expect.stringMatching(/^\[系统提示: .*\]\n\n第一\n\n\[系统提示: .*\]$/),
  ])
  // By the second message, the first one is bare. The hint and the notice went into the request
  // alone and were never part of the transcript.
  expect(getTexts(server, 2, 'user')).toEqual(['第一', expect.stringMatching(/\]\n\n第二\n\n\[系统提示: /)])
})

test('ten failures in a row are tried again, the eleventh is reported', async () => {
  const waits = skipWaits(2000, 4000)
  await using server = await startModelServer([...Array(11).fill(refusal('overloaded')), ['好']])
  const runtime = createRuntime(createProfile(server))
  const answer = await read(runtime.sendMessage('你好'))
  expect(server.requests).toHaveLength(11)
  // Ten waits lie between eleven attempts: five of 2000 ms, then five of 4000 ms.
  expect(waits).toEqual([2000, 2000, 2000, 2000, 2000, 4000, 4000, 4000, 4000, 4000])
  expect(answer.trim()).toMatch(/^❌ \*\*模型调用失败\*\*\(已重试10次\):.*overloaded/)

  expect(await read(runtime.sendMessage('你好'))).toBe('好')
  // The question that failed has left the transcript, so asking it again doesn't show it to the
  // model twice.
  expect(getTexts(server, 11, 'user')).toEqual([expect.stringContaining('你好')])
})

test('an answer that breaks off is gone on with, whatever else breaks off on the way', async () => {
  skipWaits(2000)
  const brokenCall = [{ toolCall: 'look' }, { cut: true as const }]
  await using server = await startModelServer([['一二', { cut: true }], brokenCall, brokenCall, ['三']])
  const runtime = createRuntime(createProfile(server), [createTool('look')])
  expect((await read(runtime.sendMessage('数到三'))).replace(/\s/g, '')).toBe('一二三')
  // Two of the four replies break off inside a tool call. They leave neither an assistant message
  // nor a marker, and the request to go on appears once, not three times.
  expect(getTexts(server, 3, 'assistant')).toEqual(['一二'])
  expect(getTexts(server, 3, 'user')).toEqual([
    expect.stringContaining('数到三'),
    expect.stringMatching(/^刚才模型被中断了/),
  ])
})

test('an answer that breaks off again and again ends with the failure', async () => {
  skipWaits(2000)
  await using server = await startModelServer(Array(2).fill(['半句', { fail: 'overloaded' }]))
  // With 1 as the last argument, the second break is the final one. Text that has already been
  // shown isn't taken back, so the half sentence stands there twice before the error.
  const answer = await read(createRuntime(createProfile(server)).sendMessage('你好', true, 1))
  expect(answer).toMatch(/^半句\s+半句\s+❌ \*\*模型调用失败\*\*:.*overloaded/)
})

test('a fatal failure is reported at once', async () => {
  await using server = await startModelServer([{ status: 401, body: { error: { message: 'no' } } }])
  const runtime = createRuntime(createProfile(server))
  // The script has a single reply and no wait is skipped. Unlike the status 400 with `overloaded`,
  // this failure leads to no second attempt, and the message names no number of retries.
  expect(await read(runtime.sendMessage('你好'))).toMatch(/^\n\n❌ \*\*模型调用失败\*\*:.*401/)
})

describe('between two model runs', () => {
  /** Sends a message whose first run fails, and calls back in the wait before the second. */
  async function sendFailing(server: ModelServer, duringWait: (runtime: AgentRuntime) => void) {
    const runtime = createRuntime(createProfile(server))
    const answer = read(runtime.sendMessage('你好'))
    // The logged warning tells that the first run has failed and the wait has begun. No timer is
    // shortened here, so `duringWait` runs well inside the 2000 ms.
    await vi.waitFor(() => expect(vi.mocked(console.warn).mock.calls.flat().join()).toContain('第 1 次重试'))
    expect(runtime.isCurrentlyGenerating()).toBe(true)
    duringWait(runtime)
    return { runtime, answer: await answer }
  }

  test('the runtime is busy, and a stop ends the answer', async () => {
    await using server = await startModelServer([refusal('overloaded')])
    const { runtime, answer } = await sendFailing(server, (runtime) => void runtime.destroy())
    // Destroying the runtime counts as a stop, not as a failure: the answer ends without an error
    // text, and no second request goes out.
    expect(answer).toBe('')
    expect(server.requests).toHaveLength(1)
    expect(runtime.isRuntimeDestroyed()).toBe(true)
    expect(runtime.getModelId()).toBe('m')
    await expect(read(runtime.sendMessage('还在吗'))).rejects.toThrow('Agent 未初始化')
  })

  test('additions are kept for the next run', async () => {
    await using server = await startModelServer([refusal('overloaded'), ['好的']])
    const { answer } = await sendFailing(server, (runtime) => {
      runtime.injectSupplementary('一')
      runtime.injectSupplementary('二')
    })
    expect(answer).toBe('\n\n\n\n> ↗️ 补充指令: 一\n\n\n\n> ↗️ 补充指令: 二\n\n好的')
    // Both additions travel in one user message, in the order they were made, behind the request
    // to go on.
    expect(getTexts(server, 1, 'user').at(-1)).toMatch(
      /^刚才模型被中断了.*\n\n\[用户补充说明.*: 一\n\n\[用户补充说明.*: 二$/,
    )
  })
})

test('a tool that can not be stopped is left to itself', async () => {
  await using server = await startModelServer([[{ toolCall: 'hang' }], ['好的'], ['再见']])
  let release = () => {}
  const hang = createTool('hang', () => {
    // Called inside the tool so that just the timers set from here on are affected. The runtime
    // gives an interrupted tool 3000 ms to end before it goes on without it, and this tool ignores
    // its signal.
    skipWaits(3000)
    runtime.injectSupplementary('别等了')
    return new Promise((resolve) => {
      release = () => resolve({ content: [{ type: 'text', text: '太晚了' }] })
    })
  })
  const runtime = createRuntime(createProfile(server), [hang])
  expect(await read(runtime.sendMessage('等'))).toMatch(/好的$/)
  // The abandoned call returns now, after the answer has ended. Its result must not slip into the
  // transcript, while the addition that interrupted it stays.
  release()
  expect(await read(runtime.sendMessage('还有'))).toBe('再见')
  expect(textOf(server.requests[2]?.body)).toContain('别等了')
  expect(textOf(server.requests[2]?.body)).not.toContain('太晚了')
})

test('an answer that was replaced leaves the new one alone, however late its reader goes on', async () => {
  skipWaits(2000)
  const slow = Promise.withResolvers<void>()
  await using server = await startModelServer([refusal('overloaded'), ['新', { wait: slow.promise }, '的']])
  const runtime = createRuntime(createProfile(server))
  const old = runtime.sendMessage('旧')
  // The old answer now stands still between two chunks, its second run not yet requested. The two
  // requests awaited below are thus the refused one and that of the new message.
  expect(await old.next()).toEqual({ done: false, value: '\n\n' })
  const answer = read(runtime.sendMessage('新'))
  await vi.waitFor(() => expect(server.requests).toHaveLength(2))
  // The new answer is held halfway by `slow` while the old reader goes on. The old one simply
  // ends, and if it disturbed the shared state, the second half of the new answer would be lost.
  expect(await old.next()).toEqual({ done: true, value: undefined })
  slow.resolve()
  expect(await answer).toBe('新的')
})

test('a run that is given up late takes nothing from the message that came meanwhile', async () => {
  await using server = await startModelServer([[{ toolCall: 'hang' }], ['二'], ['三']])
  let giveUp: (() => void) | undefined
  const { setTimeout } = globalThis
  const hang = createTool('hang', () => {
    vi.spyOn(globalThis, 'setTimeout').mockImplementation(((callback: () => void, delay = 0, ...args: []) => {
      // Keeps the callback of the first 3000 ms timer, so that the test can give up the tool at a
      // moment of its choosing. The real timer is still set.
      if (delay === 3000 && args.length === 0) giveUp ??= callback
      return setTimeout(callback, delay, ...args)
    }) as typeof setTimeout)
    runtime.injectSupplementary('别等了')
    return new Promise(() => {})
  })
  const runtime = createRuntime(createProfile(server), [hang])
  const old = read(runtime.sendMessage('第一'))
  await vi.waitFor(() => expect(giveUp).toBeDefined())
  await runtime.stopGeneration()
  await read(runtime.sendMessage('第二'))
  // The first run is given up only now, after it was stopped and the second message was answered.
  // If it cleaned up the transcript at this point, the second message could go with it.
  giveUp?.()
  await old
  await read(runtime.sendMessage('第三'))
  expect(getTexts(server, 2, 'user')).toEqual(['第一', '第二', expect.stringContaining('第三')])
})

test('a stop while the history is being restored loses none of it', async () => {
  await using server = await startModelServer([['好']])
  const sessions = provideSessionManager(home.folder)
  await sessions.saveUserMessage('tab-1', '早')
  await sessions.saveAssistantMessage('tab-1', '早上好')
  // The original is kept because the mock has to load the history as well, and it is applied to
  // `sessions` to keep its `this`. The mock reads `runtime`, so it can't run before
  // `createRuntime` has returned.
  const { loadContextMessages } = sessions
  const answer = new Promise<string>((resolve) => {
    vi.spyOn(sessions, 'loadContextMessages').mockImplementation((...request) => {
      void runtime.stopGeneration().then(() => resolve(read(runtime.sendMessage('记得吗'))))
      return loadContextMessages.apply(sessions, request)
    })
  })
  const runtime = createRuntime(createProfile(server))
  await answer
  expect(getTexts(server, 0, 'user')).toEqual(['早', expect.stringContaining('记得吗')])
})

test('a shortened transcript is whole again after its run, also when the reader leaves early', async () => {
  // 4000 characters are too much beside the later messages in a window of 9000, so the third
  // request leaves this message out.
  const long = '很长'.repeat(2000)
  const pending = { wait: new Promise(() => {}) }
  await using server = await startModelServer([['一'], ['二'], ['三', pending], ['四']])
  const profile = { ...createProfile(server), contextWindow: 9000 }
  const runtime = createRuntime(profile)
  await read(runtime.sendMessage(long))
  await read(runtime.sendMessage('第二'))
  // Leaving the loop closes the generator. The runtime must be idle right afterwards, and the
  // server must see the open request cancelled.
  for await (const _chunk of runtime.sendMessage('第三')) break
  expect(runtime.isCurrentlyGenerating()).toBe(false)
  expect(getTexts(server, 2, 'user')).toEqual(['第二', expect.stringContaining('第三')])
  await vi.waitFor(() => expect(server.requests[2]?.cancelled).toBe(true))

  runtime.updateModelConfig({ ...profile, modelId: 'm2', contextWindow: 100_000 })
  await read(runtime.sendMessage('第四'))
  expect(server.requests[3]?.model).toBe('m2')
  // The wider window brings the long message back: shortening applies to the request and not to
  // the transcript. The third message is kept too, although its reader left early.
  expect(getTexts(server, 3, 'user')).toEqual([long, '第二', '第三', expect.stringContaining('第四')])
})

test('an MCP task brings its catalogue and its tools, and the built-in ones outlast its end', async () => {
  await using server = await startModelServer([
    [{ toolCall: 'look' }],
    [{ toolCall: 'look' }],
    ['好'],
    ['完'],
  ])
  const runtime = createRuntime(createProfile(server), [createTool('look')])
  const [search, found] = [createTool('mcp_manager'), createTool('mcp_found')]
  const mcp = vi.spyOn(McpToolViewController.prototype, 'getCurrentTools').mockReturnValue([search])
  vi.spyOn(McpToolViewController.prototype, 'getSystemPromptCatalog').mockReturnValueOnce('## MCP')
  // Called between the model's turns: after the first request it adds a tool, after the second it
  // throws. The answer goes on regardless, and the third request offers just the built-in tool.
  vi.spyOn(McpToolViewController.prototype, 'prepareNextTurn')
    .mockReturnValueOnce([search, found])
    .mockImplementationOnce(() => {
      throw new Error('已结束')
    })

  runtime.beginMcpToolTask('interactive', 'run-1')
  await read(runtime.sendMessage('找'))
  mcp.mockReturnValue([])
  runtime.clearMcpToolTask()
  await read(runtime.sendMessage('完了吗'))

  const toolNames = server.requests.map(({ body }) =>
    (body.tools as { function: { name: string } }[]).map((tool) => tool.function.name),
  )
  expect(toolNames).toEqual([
    ['look', 'mcp_manager'],
    ['look', 'mcp_manager', 'mcp_found'],
    ['look'],
    ['look'],
  ])
  const prompt = runtime.getSystemPrompt()
  // The catalogue is attached to the request's system message, not to the stored prompt. Once the
  // task is over, the message equals that prompt again.
  expect(getTexts(server, 0, 'system')).toEqual([`${prompt.trimEnd()}\n\n## MCP`])
  expect(getTexts(server, 3, 'system')).toEqual([prompt])
})

test('fast mode replaces the system prompt from the next message on', async () => {
  await using server = await startModelServer(() => ['好'])
  const runtime = createRuntime(createProfile(server))
  runtime.setFastMode(true)
  await read(runtime.sendMessage('一'))
  runtime.setFastMode(false)
  await read(runtime.sendMessage('二'))
  expect(getTexts(server, 0, 'system')[0]).toMatch(
    /\n## 身份信息\n你的名字: Korvane\n用户称呼: .+\n## 模式\n当前处于 Fast 模式/,
  )
  expect(getTexts(server, 1, 'system')).toEqual([runtime.getSystemPrompt()])
})

test('a scheduled task sees only the previous round; another tab has a transcript of its own', async () => {
  await using server = await startModelServer(() => ['好'])
  const runtime = createRuntime(createProfile(server))
  for (const message of ['一', '二']) await read(runtime.sendMessage(message))
  await runtime.clearMessageHistory()
  await read(runtime.sendMessage('三'))
  // Clearing keeps the latest round, so `二` remains while `一` is gone.
  expect(getTexts(server, 2, 'user')).toEqual(['二', expect.stringContaining('三')])
  expect(getTexts(server, 2, 'system')).toHaveLength(1)

  // Not awaited before the next message is sent. That message must still belong to the new tab, as
  // the session in its hint shows, and see none of the old transcript.
  const moved = runtime.setSessionId('tab-2')
  await read(runtime.sendMessage('四'))
  await moved
  expect(getTexts(server, 3, 'user')).toEqual([expect.stringMatching(/session=tab-2[\s\S]*四/)])
})

test('a turn count that can not be written holds up no answer', async () => {
  await using server = await startModelServer(() => ['好'])
  const sessions = provideSessionManager(home.folder)
  await sessions.ensureStorage('tab-1')
  const runtime = createRuntime(createProfile(server))
  await read(runtime.sendMessage('一'))
  vi.spyOn(sessions, 'writeTurnCount').mockRejectedValueOnce(new Error('磁盘已满'))
  expect(await read(runtime.sendMessage('二'))).toBe('好')
  // The failed write leaves the count at 1, though two messages have been answered.
  expect(await sessions.readTurnCount('tab-1')).toBe(1)

  const written = Promise.withResolvers<void>()
  vi.spyOn(sessions, 'writeTurnCount').mockReturnValueOnce(written.promise)
  const answer = read(runtime.sendMessage('三'))
  // The write is still pending here, yet the runtime already reports that it is idle.
  await vi.waitFor(() => expect(runtime.isCurrentlyGenerating()).toBe(false))
  written.resolve()
  await answer
})

test('a failed start is final, and everyone who needs the agent learns why', async () => {
  await using server = await startModelServer([])
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockRejectedValue(new Error('坏工具'))
  const runtime = createRuntime(createProfile(server))
  // The constructor doesn't throw; the failure of the start reaches whoever waits for it or sends
  // a message, with the same reason each time.
  await expect(runtime.waitUntilReady()).rejects.toThrow('坏工具')
  await expect(read(runtime.sendMessage('你好'))).rejects.toThrow('坏工具')
  expect(runtime.isCurrentlyGenerating()).toBe(false)
})

test('the window reaches the skill manager outside any answer, and no key reaches the log', async () => {
  await using server = await startModelServer([])
  const execute = vi.fn<AgentTool['execute']>()
  const runtime = createRuntime(createProfile(server), [createTool('skill_manager', execute)])
  const request = (action: string) => runtime.handleSkillManagerRequest({ action, env: { KEY: '机密' } })

  execute.mockResolvedValueOnce({ content: [], details: [{ name: 's' }] as never })
  expect(await request('list')).toEqual({ success: true, skills: [{ name: 's' }] })
  execute.mockResolvedValueOnce({ content: [], details: { name: 's' } })
  expect(await request('info')).toEqual({ success: true, skill: { name: 's' } })
  execute.mockResolvedValueOnce({ content: [], details: { message: '已保存' } })
  expect(await request('set-env')).toEqual({ success: true, message: '已保存' })
  // An error result without a message gets a general text, whereas a thrown error, as below,
  // passes on its own. Either way the caller receives an object and no rejection.
  execute.mockResolvedValueOnce({ content: [], details: {}, isError: true })
  expect(await request('install')).toEqual({ success: false, error: '未知错误' })
  execute.mockRejectedValueOnce(new Error('断网'))
  expect(await request('install')).toEqual({ success: false, error: '断网' })

  expect(textOf(vi.mocked(console.log).mock.calls)).not.toContain('机密')
  expect(await runtime.getDirectToolSummaries()).toMatchObject([{ name: 'skill_manager' }])
  // A direct call is different: a tool that wasn't loaded rejects the promise.
  await expect(runtime.executeDirectTool('look', {})).rejects.toThrow('工具当前不可用: look')
})

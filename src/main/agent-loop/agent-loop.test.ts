/*
 * Runs whole agent loops through the real `streamModel` against a scripted model server, and
 * checks both the transcript that results and the requests that the server received. Each scripted
 * list answers one model request, in order, so a tool call in one answer needs another list for
 * the request that carries its result. The helpers at the top supply a model, an agent and tools
 * with defaults that a test overrides where it matters. State lives in the agent, so tests that
 * prompt it repeatedly depend on the order of their steps.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { type ModelServer, startModelServer } from '#test/support/model-server.ts'
import { createRuntimeModel } from '#test/support/runtime-model.ts'
import type { ModelApiType } from '#types/config.ts'
import { createAgentLoop } from './agent-loop.ts'
import type { AgentLoop, AgentLoopEvent, AgentLoopOptions, AgentTool } from './contract.ts'
import { streamModel } from './model-stream.ts'
import { setAgentSystemPrompt } from './system-prompt.ts'

/**
 * `api` is spread in only when given, since an explicit undefined would replace the default of
 * `createRuntimeModel`.
 */
function createModel(server: ModelServer, api?: ModelApiType, path = '/v1') {
  const headers = { 'user-agent': 'korvane/1.0' }
  return createRuntimeModel({ ...(api && { api }), baseUrl: server.url + path, headers })
}

/**
 * The options come last, so a test can replace any default, even the model or the stream function.
 */
const createAgent = (server: ModelServer, options: Partial<AgentLoopOptions> = {}) =>
  createAgentLoop({
    systemPrompt: 'Be brief.',
    model: createModel(server),
    tools: [],
    messages: [],
    sessionId: 'default',
    streamFunction: streamModel,
    getApiKey: async () => 'test-key',
    ...options,
  })

/**
 * Without a mode the tool is sequential, and without a body it answers its name and "done", the
 * text that tests look for in results and request bodies.
 */
function createTool(name: string, execute?: AgentTool['execute'], executionMode?: 'parallel'): AgentTool {
  return {
    name,
    label: name,
    description: `Runs ${name}`,
    parameters: { type: 'object', properties: { path: { type: 'string' } } },
    executionMode: executionMode ?? 'sequential',
    execute: execute ?? (async () => ({ content: [{ type: 'text', text: `${name} done` }] })),
  }
}

/**
 * The array returned is live: it goes on filling during later runs, so it is read only after
 * `prompt` has ended.
 */
function recordEvents(agent: AgentLoop): AgentLoopEvent[] {
  const events: AgentLoopEvent[] = []
  agent.subscribe((event) => {
    events.push(event)
  })
  return events
}

const roles = (agent: AgentLoop) => agent.state.messages.map((message) => message.role)

// The same conversation must come out alike in each wire format. The rows also cover a base URL
// with a trailing slash and one that already ends in the messages path.
test.each([
  { api: 'openai-completions', path: '/v1', key: 'authorization' },
  { api: 'openai-responses', path: '/v1/', key: 'authorization' },
  { api: 'anthropic-messages', path: '/v1', key: 'x-api-key' },
  { api: 'anthropic-messages', path: '/v1/messages', key: 'x-api-key' },
  { api: 'google-generative-ai', path: '/v1beta', key: 'x-goog-api-key' },
] as const)(
  '$api at $path: a message with a thinking phase, a tool call and an answer',
  async ({ api, path, key }) => {
    await using server = await startModelServer([
      [
        { thinking: 'I must ' },
        { thinking: 'look.' },
        'Looking.',
        { toolCall: 'read', arguments: { path: 'a.txt' } },
      ],
      ['Hel', 'lo', { usage: { input: 30, output: 7, cacheRead: 20 } }],
    ])
    // The wrapped default body still answers "read done", while the mock records the arguments
    // that the loop passed.
    const read = vi.fn(createTool('read').execute)
    const agent = await createAgent(server, {
      // Its newer models want the signatures of their calls back.
      model: {
        ...createModel(server, api, path),
        id: api === 'google-generative-ai' ? 'gemini-3.7-flash' : 'm',
      },
      tools: [createTool('read', read)],
    })
    const events = recordEvents(agent)

    await agent.prompt('Hi')

    expect(agent.state.errorMessage).toBeUndefined()
    expect(read.mock.calls.map(([, params]) => params)).toEqual([{ path: 'a.txt' }])
    const texts = events.flatMap((event) =>
      event.type === 'message_update' && event.assistantMessageEvent.type === 'text_delta'
        ? event.assistantMessageEvent.delta
        : [],
    )
    expect(texts).toEqual(['Looking.', 'Hel', 'lo'])
    expect(roles(agent)).toEqual(['system', 'user', 'assistant', 'toolResult', 'assistant'])
    // The two thinking pieces are joined into one block, followed by the text and the tool call.
    expect(agent.state.messages[2]).toMatchObject({ content: [{ thinking: 'I must look.' }, {}, {}] })
    // The total is the sum of the four counts: 30 + 7 + 20 + 0 = 57. Cached input is counted
    // beside `input`, not within it.
    expect(agent.state.messages[4]).toMatchObject({
      stopReason: 'stop',
      usage: { input: 30, output: 7, cacheRead: 20, cacheWrite: 0, totalTokens: 57 },
    })

    expect(server.requests).toHaveLength(2)
    for (const { headers } of server.requests) {
      expect(headers['user-agent']).toBe('korvane/1.0')
      // Contained rather than equal, because an authorization header puts its scheme before the
      // key.
      expect(headers[key]).toContain('test-key')
    }
    // The second request has to carry the tool's result back to the model.
    expect(JSON.stringify(server.requests[1]?.body)).toContain('read done')
  },
)

test.each(['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'] as const)(
  '%s: an answer is over although the service leaves the connection open',
  async (api) => {
    // The server never closes this connection, so unless the client side ends the answer itself,
    // `prompt` would hang until the test times out.
    await using server = await startModelServer([['Hi', { stayOpen: true }]])
    const agent = await createAgent(server, { model: createModel(server, api) })
    await agent.prompt('Hi')
    expect(agent.state.messages.at(-1)).toMatchObject({ stopReason: 'stop', usage: { output: 5 } })
  },
)

test('tool calls run side by side only when all of their tools allow it', async () => {
  const run = async (executionMode?: 'parallel') => {
    const calls = [{ toolCall: 'first' }, { toolCall: 'second' }]
    await using server = await startModelServer([calls, ['Done']])
    const log: string[] = []
    // The pause between the two entries gives the other call a chance to start, so the log shows
    // whether the calls overlap.
    const execute = (name: string) => async () => {
      log.push(`${name} starts`)
      await sleep(1)
      log.push(`${name} ends`)
      return { content: [] }
    }
    const tools = [
      createTool('first', execute('first'), 'parallel'),
      createTool('second', execute('second'), executionMode),
    ]
    await (await createAgent(server, { tools })).prompt('Go')
    return log
  }

  expect(await run('parallel')).toEqual(['first starts', 'second starts', 'first ends', 'second ends'])
  // The second tool falls back to sequential here, and that one tool is enough to make the first,
  // though marked parallel, run alone.
  expect(await run()).toEqual(['first starts', 'first ends', 'second starts', 'second ends'])
})

test('the hooks refuse a call and replace a result', async () => {
  await using server = await startModelServer([[{ toolCall: 'write' }, { toolCall: 'read' }], ['Done']])
  const write = vi.fn()
  const agent = await createAgent(server, {
    tools: [createTool('write', write), createTool('read')],
    beforeToolCall: async ({ toolCall }) =>
      toolCall.name === 'write' ? { block: true, reason: 'Not allowed' } : undefined,
    // Only `isError` is replaced; the content of the tool's own result stays, as "read done" below
    // shows.
    afterToolCall: async () => ({ isError: true }),
  })

  await agent.prompt('Go')

  expect(write).not.toHaveBeenCalled()
  // The system, user and assistant messages take places 0 to 2, so the results of the two calls
  // are at 3 and 4, in the order of the calls.
  expect(agent.state.messages.slice(3, 5)).toMatchObject([
    { toolName: 'write', isError: true, content: [{ text: 'Not allowed' }] },
    { toolName: 'read', isError: true, content: [{ text: 'read done' }] },
  ])
})

describe('the end of a run', () => {
  test('an abort ends the request and keeps what had arrived', async () => {
    // The promise never settles, so nothing but the abort can end the first answer.
    await using server = await startModelServer([['Partial', { wait: new Promise(() => {}) }], ['Fine']])
    const agent = await createAgent(server)
    const unsubscribe = agent.subscribe((event) => {
      if (event.type === 'message_update' && event.assistantMessageEvent.type === 'text_delta') agent.abort()
    })

    const run = agent.prompt('Hi')
    await expect(agent.prompt('Again')).rejects.toThrow('already processing')
    await run

    expect(agent.state.messages.at(-1)).toMatchObject({
      stopReason: 'aborted',
      content: [{ text: 'Partial' }],
    })
    // The server notices the closed connection on its own time, possibly after the run has ended,
    // hence the waiting.
    await vi.waitFor(() => expect(server.requests[0]?.cancelled).toBe(true))
    // The listener aborts at any text, so it would end the next run too.
    unsubscribe()
    await agent.prompt('Hi')
    expect(agent.state.errorMessage).toBeUndefined()
  })

  test('a refused request and a broken connection leave the reason, and the next run starts clean', async () => {
    // The first prompt uses up two answers: the 429 is retried after 1 ms, and the 401 ends the
    // run. The other two prompts take one each, which makes four requests.
    await using server = await startModelServer([
      { status: 429, headers: { 'retry-after-ms': '1' } },
      { status: 401, body: { error: { message: 'invalid_api_key' } } },
      ['Half', { cut: true }],
      ['Fine'],
    ])
    const agent = await createAgent(server)

    await agent.prompt('Hi')
    expect(agent.state.errorMessage).toContain('invalid_api_key')
    await agent.prompt('Hi')
    expect(agent.state.messages.at(-1)).toMatchObject({ stopReason: 'error', content: [{ text: 'Half' }] })
    await agent.prompt('Hi')
    expect(agent.state.errorMessage).toBeUndefined()
    expect(server.requests).toHaveLength(4)
    // The broken answer was kept in the transcript, but it must not be sent to the model again.
    expect(JSON.stringify(server.requests[3]?.body)).not.toContain('Half')
  })

  test('a new agent goes on with the transcript of a stuck one, which no longer reaches it', async () => {
    await using server = await startModelServer([[{ toolCall: 'hang' }], ['Fine'], ['Late']])
    // Replaced by the real function once the tool runs; until then there is no call to release.
    let release = () => {}
    const hang = createTool('hang', () => {
      return new Promise((resolve) => {
        release = () => resolve({ content: [] })
      })
    })
    const stuck = await createAgent(server, { tools: [hang] })
    const stuckRun = stuck.prompt('Hi')
    // The transcript now ends with a tool call that has no result, which is the state that the new
    // agent has to take over.
    await vi.waitFor(() => expect(roles(stuck)).toEqual(['system', 'user', 'assistant']))

    const fresh = await createAgent(server, { messages: stuck.state.messages })
    await fresh.prompt('Go on')
    // The old run goes on only now and takes the third answer, "Late". Had the agents shared one
    // list, its messages would end up behind "Fine".
    release()
    await stuckRun

    expect(roles(fresh).slice(-2)).toEqual(['user', 'assistant'])
    expect(fresh.state.messages.at(-1)).toMatchObject({ content: [{ text: 'Fine' }] })
  })
})

describe('the system prompt', () => {
  test('is the one leading message, whatever tools it has to declare', async () => {
    await using server = await startModelServer(() => ['Fine'])
    const agent = await createAgent(server, { systemPrompt: '' })
    agent.state.tools = [createTool('read')]
    setAgentSystemPrompt(agent, 'First prompt')
    await agent.prompt('Hi')
    agent.state.tools = [createTool('write')]
    await agent.prompt('Hi')
    // One is the prompt itself, the other was added by the loop when the tools changed from `read`
    // to `write`.
    expect(roles(agent).filter((role) => role === 'system')).toHaveLength(2)

    const { timestamp } = agent.state.messages[0]!
    setAgentSystemPrompt(agent, 'Second prompt')
    await agent.prompt('Hi')

    // Setting a prompt rewrites the leading message in place, keeping its time, and drops the
    // system message that the tool change had added.
    expect(agent.state.messages[0]).toMatchObject({ content: 'Second prompt', timestamp })
    expect(roles(agent).filter((role) => role === 'system')).toHaveLength(1)
    const messages = server.requests.map(({ body }) => body.messages as { role: string }[])
    // Even the second request, made while the transcript held two system messages, sends a single
    // one. The current tools travel in the body's own field.
    expect(messages.map((list) => list.filter(({ role }) => role === 'system').length)).toEqual([1, 1, 1])
    expect(server.requests.map(({ body }) => body.tools)).toMatchObject([
      [{ function: { name: 'read' } }],
      [{ function: { name: 'write' } }],
      [{ function: { name: 'write' } }],
    ])
  })

  test('an empty one adds no message and empties an existing one', async () => {
    // The script is empty because this test makes no model request.
    await using server = await startModelServer([])
    const agent = await createAgent(server, { systemPrompt: '' })
    setAgentSystemPrompt(agent, '')
    expect(agent.state.messages).toEqual([])
    setAgentSystemPrompt(agent, 'Prompt')
    setAgentSystemPrompt(agent, '')
    expect(agent.state.messages).toMatchObject([{ role: 'system', content: '' }])
  })
})

test('new tools are in force from the next model request on, whoever brings them', async () => {
  const run = async (bringTools: 'hook' | 'tool') => {
    await using server = await startModelServer([[{ toolCall: 'search' }], [{ toolCall: 'found' }], ['Done']])
    const tools = [createTool('search'), createTool('found')]
    const search = createTool('search', async () => {
      // `agent` is declared further down, which works because the tool runs only after it has been
      // assigned.
      if (bringTools === 'tool') agent.state.tools = tools
      return { content: [] }
    })
    const agent = await createAgent(server, {
      tools: [search],
      // Without an answer from the hook, the loop takes the tools from the agent's state, where
      // the tool itself may have put them. An answer is used as it is.
      prepareNextTurnWithContext: async (context) =>
        bringTools === 'hook' ? { ...context, tools } : undefined,
    })
    await agent.prompt('Hi')
    // The first request knows only `search`. The second already declares both tools within the
    // same run, so the model's call of `found` can succeed.
    expect(server.requests.map(({ body }) => (body.tools as object[]).length)).toEqual([1, 2, 2])
    return agent.state.messages.findLast((message) => message.role === 'toolResult')
  }

  expect(await run('hook')).toMatchObject({ toolName: 'found', isError: false })
  expect(await run('tool')).toMatchObject({ toolName: 'found', isError: false })
})

test('steered messages join the run; a run continues from a user message', async () => {
  await using server = await startModelServer([[{ toolCall: 'read' }], ['Both'], ['Continued']])
  const agent = await createAgent(server, {
    tools: [
      createTool('read', async () => {
        // Steered while the tool is running, the message waits for the tool's result and goes out
        // with the next model request, so it needs no run of its own.
        agent.steer({ role: 'user', content: 'And this', timestamp: 0 })
        return { content: [] }
      }),
    ],
  })
  await agent.prompt('Hi')
  expect(roles(agent)).toEqual(['system', 'user', 'assistant', 'toolResult', 'user', 'assistant'])

  // Dropping the last answer leaves the steered user message at the end, and a transcript has to
  // end with such a message or a tool result to be continued.
  agent.state.messages = agent.state.messages.slice(0, -1)
  await agent.continue()
  expect(agent.state.messages.at(-1)).toMatchObject({ content: [{ text: 'Continued' }] })
})

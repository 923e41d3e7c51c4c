/*
 * Runs model requests through the guarded stream and checks which events reach the reader when
 * something goes wrong. Three tests pass in a scripted request function and feed or withhold
 * events by hand; the other uses the real request code against a local server, once per API
 * format. In each case the failure must arrive as an event of the stream, not as an exception in
 * the reading loop.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantMessageEvent, RuntimeModel, StreamFunction } from '#main/agent-loop/contract.ts'
import { createAssistantMessageEventStream } from '#main/agent-loop/model-stream.ts'
import { startModelServer } from '#test/support/model-server.ts'
import { createRuntimeModel } from '#test/support/runtime-model.ts'
import { answer, call } from '#test/support/transcript.ts'
import { createStreamFn } from './guarded-stream.ts'
import { isFatalModelError } from './model-errors.ts'

// Keeps the expected failures out of the test output, and records them for the test that searches
// the log for the key.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/**
 * The id, api and provider are what a failure message copies from the model when no event has
 * arrived yet.
 */
const MODEL = { id: 'm', api: 'openai-completions', provider: 'p' } as RuntimeModel

async function collect(requestModel: StreamFunction, signal?: AbortSignal): Promise<AssistantMessageEvent[]> {
  const events: AssistantMessageEvent[] = []
  const stream = await createStreamFn(requestModel)(MODEL, {} as never, { signal })
  for await (const event of stream) events.push(event)
  return events
}

test('a call whose arguments run away ends the request, and none of the calls is left to run', async () => {
  // Text plus two calls, of which only the first runs away. The second must vanish as well, which
  // is why the expected content holds the text alone.
  const partial = answer('先说明', call('1', 'write'), call('2'))
  const source = createAssistantMessageEventStream()
  let signal: AbortSignal | undefined
  const events = await collect((_model, _context, options) => {
    signal = options?.signal
    source.push({ type: 'start', partial })
    source.push({ type: 'toolcall_start', contentIndex: 1, partial })
    // Thirty-three opening brackets make the guard report a breach. The check comes before
    // forwarding, so neither this delta nor the "done" event behind it appears in the output.
    source.push({ type: 'toolcall_delta', contentIndex: 1, delta: '['.repeat(33), partial })
    source.push({ type: 'done', reason: 'toolUse', message: partial })
    return source
  })

  expect(events.map(({ type }) => type)).toEqual(['start', 'toolcall_start', 'error'])
  expect(events[2]).toMatchObject({
    error: {
      stopReason: 'error',
      content: [{ text: '先说明' }],
      errorMessage: expect.stringMatching(/^TOOL_CALL_ARGUMENT_GUARD: 工具 write /),
    },
  })
  expect(signal?.aborted).toBe(true)
})

test('a request that fails outright is an error event too', async () => {
  // The rejection is a bare string rather than an Error, and it comes before any event, so the
  // message has to be built from the model.
  const events = await collect(() => Promise.reject('断了'))
  expect(events).toMatchObject([
    { type: 'error', error: { role: 'assistant', model: 'm', content: [], errorMessage: '断了' } },
  ])
})

test.each(['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'] as const)(
  '%s: log and failure tell why a request was refused, but not the key',
  async (api) => {
    const apiKey = 'geheim-12345'
    // The server echoes the key in its refusal, so masking has to cover text that comes from
    // outside.
    const body = { error: { message: `无效的密钥 ${apiKey}` } }
    const page = { status: 200, headers: { 'content-type': 'text/html' } }
    await using server = await startModelServer([{ status: 401, body }, page])
    const model = createRuntimeModel({ api, baseUrl: `${server.url}/v1` })
    const context = { messages: [{ role: 'user', content: '你好', timestamp: 0 }] } as never
    const failures: string[] = []
    // Two requests, one failure each: first the 401, then the web page with status 200.
    while (failures.length < 2) {
      for await (const event of await createStreamFn()(model, context, { apiKey })) {
        if (event.type === 'error') failures.push(event.error.errorMessage ?? '')
      }
    }
    expect(failures).toEqual([
      expect.stringMatching(/401.*无效的密钥 \*\*\*/),
      '模型服务返回了网页，而不是回答',
    ])
    expect(failures.map(isFatalModelError)).toEqual([true, false])
    const log = vi.mocked(console.error).mock.calls.join('\n')
    // The address pattern allows no question mark before the line ends, so a logged query string
    // would fail the test.
    expect(log).toMatch(/🌐 API 错误: 401 Unauthorized - http:[^?\n]+\n.*🌐 错误详情: .*无效的密钥 \*\*\*/)
  },
)

test('the caller can cancel the request', async () => {
  const cancellation = new AbortController()
  const source = createAssistantMessageEventStream()
  const events = collect((_model, _context, options) => {
    // The listener is in place before the abort below, because the request function is called
    // synchronously inside collect. Added to an already aborted signal it would never fire, and
    // the reader would wait forever.
    options?.signal?.addEventListener('abort', () => {
      source.push({ type: 'error', reason: 'aborted', error: answer() })
    })
    return source
  }, cancellation.signal)
  await Promise.resolve()
  cancellation.abort()
  // An abort that the source reports itself passes through with its own reason and is not turned
  // into "error".
  expect(await events).toMatchObject([{ type: 'error', reason: 'aborted' }])
})

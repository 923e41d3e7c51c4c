import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantMessageEvent, RuntimeModel, StreamFunction } from '#main/agent-loop/contract.ts'
import { createAssistantMessageEventStream } from '#main/agent-loop/model-stream.ts'
import { answer, call } from '#test/support/transcript.ts'
import { createStreamFn } from './guarded-stream.ts'

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

const MODEL = { id: 'm', api: 'openai-completions', provider: 'p' } as RuntimeModel

async function collect(requestModel: StreamFunction, signal?: AbortSignal): Promise<AssistantMessageEvent[]> {
  const events: AssistantMessageEvent[] = []
  const stream = await createStreamFn(requestModel)(MODEL, {} as never, { signal })
  for await (const event of stream) events.push(event)
  return events
}

test('a call whose arguments run away ends the request, and none of the calls is left to run', async () => {
  const partial = answer('先说明', call('1', 'write'), call('2'))
  const source = createAssistantMessageEventStream()
  let signal: AbortSignal | undefined
  const events = await collect((_model, _context, options) => {
    signal = options?.signal
    source.push({ type: 'start', partial })
    source.push({ type: 'toolcall_start', contentIndex: 1, partial })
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
  const events = await collect(() => Promise.reject('断了'))
  expect(events).toMatchObject([
    { type: 'error', error: { role: 'assistant', model: 'm', content: [], errorMessage: '断了' } },
  ])
})

test('the caller can cancel the request', async () => {
  const cancellation = new AbortController()
  const source = createAssistantMessageEventStream()
  const events = collect((_model, _context, options) => {
    options?.signal?.addEventListener('abort', () => {
      source.push({ type: 'error', reason: 'aborted', error: answer() })
    })
    return source
  }, cancellation.signal)
  await Promise.resolve()
  cancellation.abort()
  expect(await events).toMatchObject([{ type: 'error', reason: 'aborted' }])
})

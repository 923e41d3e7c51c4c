/*
 * Checks with fake timers that each event restarts the wait after which `AnswerConnection` ends an
 * answer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { AnswerConnection } from './answer-connection.ts'

afterEach(() => {
  vi.useRealTimers()
})

test('an answer goes on behind an event that was marked as the last', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  const service = writable.getWriter()
  const connection = new AnswerConnection(async () => new Response(readable))
  const answer = (await connection.fetch('http://localhost')).text()
  for (const text of ['Hel', 'lo']) {
    await service.write(new TextEncoder().encode(text))
    connection.noteEvent(true)
    // Each step stays below the limit of 1000 ms: the second event, at 700, moves the end to 1700,
    // which only the last step passes.
    vi.advanceTimersByTime(700)
  }
  vi.advanceTimersByTime(700)
  expect(await answer).toBe('Hello')
})

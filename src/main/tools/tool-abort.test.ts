/*
 * Runs the two wrappers around stub tools and checks which calls get through. The duplicate test
 * shares one tracker between all its calls, because the row of equal calls lives there and not in
 * the wrapped tool. The abort test stops the run from inside a call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTool } from '#test/support/agent-tool.ts'
import { OperationTracker, wrapToolWithAbortSignal, wrapToolWithDuplicateDetection } from './tool-abort.ts'

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

test('only the fourth of a row of equal calls is refused, until the next message', async () => {
  const tracker = new OperationTracker()
  const call = async (name: string, params: Record<string, unknown>) =>
    (await wrapToolWithDuplicateDetection(createTool(name), tracker).execute('1', params)).details?.count
  const first = { path: 'a', offset: 1 }
  const sameInOtherOrder = { offset: 1, path: 'a', comment: 'ignored' }

  expect(await call('read', first)).toBeUndefined()
  expect(await call('read', sameInOtherOrder)).toBeUndefined()
  expect(await call('read', first)).toBeUndefined()
  expect(await call('read', { path: 'a', offset: 2 })).toBeUndefined()
  // The other offset ended the row, so three more equal calls pass. With the three before it, this
  // makes 6 runs.
  for (let count = 0; count < 3; count++) expect(await call('read', first)).toBeUndefined()
  expect(await call('read', first)).toBe(6)
  // A refused call isn't counted, so the number stays at 6.
  expect(await call('read', first)).toBe(6)
  tracker.clear()
  expect(await call('read', first)).toBeUndefined()
})

test('a stopped run starts no call and takes no answer', async () => {
  const run = new AbortController()
  const execute = vi.fn(async (_id: string, _params: unknown, signal?: AbortSignal) => {
    run.abort()
    expect(signal?.aborted).toBe(true)
    return { content: [] }
  })
  const tool = wrapToolWithAbortSignal(createTool('slow', execute), run.signal)
  // The first round is aborted while the tool works, the second before it starts, hence one call
  // in all.
  for (let count = 0; count < 2; count++) {
    await expect(tool.execute('1', {}, new AbortController().signal)).rejects.toThrow(
      expect.objectContaining({ name: 'AbortError' }),
    )
  }
  expect(execute).toHaveBeenCalledOnce()
})

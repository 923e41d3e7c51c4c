import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { batchExecute, retry, sleep, waitUntil, withTimeout } from './waiting.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('waitUntil tests at once, reports progress and gives up in time', async () => {
  const onProgress = vi.fn()
  expect(await waitUntil(() => true, { timeout: 0, onProgress })).toBe(true)
  expect(onProgress).not.toHaveBeenCalled()

  const late = waitUntil(() => false, { timeout: 250, onProgress })
  await vi.runAllTimersAsync()
  expect(await late).toBe(false)
  expect(onProgress.mock.calls).toEqual([[0], [100], [200]])
})

test('retry runs three times with two waits and fails with the last error', async () => {
  const start = Date.now()
  const action = vi.fn(async () => {
    throw new Error(`failure ${action.mock.calls.length}`)
  })
  const onRetry = vi.fn()
  const outcome = expect(retry(action, { onRetry })).rejects.toThrow('failure 3')
  await vi.runAllTimersAsync()
  await outcome
  expect(action).toHaveBeenCalledTimes(3)
  expect(onRetry.mock.calls.map(([attempt]) => attempt)).toEqual([1, 2, 3])
  expect(Date.now() - start).toBe(2000)
})

test('withTimeout leaves no timer behind', async () => {
  expect(await withTimeout(Promise.resolve(1), 1000)).toBe(1)
  expect(vi.getTimerCount()).toBe(0)
  const outcome = expect(withTimeout(new Promise(() => {}), 1000)).rejects.toThrow('操作超时')
  await vi.runAllTimersAsync()
  await outcome
})

test('a batch keeps to its concurrency and starts nothing after a failure', async () => {
  let running = 0
  let most = 0
  const task = (milliseconds: number) => async () => {
    most = Math.max(most, ++running)
    await sleep(milliseconds)
    running--
    return milliseconds
  }
  const results = batchExecute([task(30), task(10), task(5)], 2)
  await vi.runAllTimersAsync()
  expect(await results).toEqual([10, 5, 30])
  expect(most).toBe(2)

  const neverStarted = vi.fn(task(1))
  const outcome = expect(
    batchExecute([task(10), () => Promise.reject(new Error('no')), neverStarted], 2),
  ).rejects.toThrow('no')
  await vi.runAllTimersAsync()
  await outcome
  expect(neverStarted).not.toHaveBeenCalled()
})

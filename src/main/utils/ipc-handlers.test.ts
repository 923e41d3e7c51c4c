/*
 * Registers handlers on a map instead of Electron and calls them directly. A returned value and a
 * thrown error both come back as an object with a `success` flag, and the error is logged as well.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { registerIpcHandlers } from './ipc-handlers.ts'

afterEach(() => vi.restoreAllMocks())

test('the page gets an answer for every outcome', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const handlers = new Map<string, (...values: unknown[]) => unknown>()
  registerIpcHandlers(
    { handle: (channel, handler) => handlers.set(channel, handler) },
    {
      echo: (input) => input,
      fail: () => {
        throw new Error('boom')
      },
    },
  )
  // Only the first argument reaches the handler.
  expect(await handlers.get('echo')?.({ a: 1 }, 'ignored')).toEqual({ success: true, data: { a: 1 } })
  expect(await handlers.get('fail')?.()).toEqual({ success: false, error: 'boom' })
  expect(error.mock.calls).toEqual([['[IPC Error] boom']])
})

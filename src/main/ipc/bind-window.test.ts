/*
 * Binds a small group of operations to a shell that merely collects the handlers in a map, then
 * calls them as the page would. Plain channels hand back or throw what the operation gives, while
 * enveloped ones wrap its result or its error message.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { bindWindow } from './bind-window.ts'

afterEach(() => vi.restoreAllMocks())

it('answers on the channel of the operation, older operations inside their envelope', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const handlers = new Map<string, (...values: unknown[]) => unknown>()
  const shell = {
    handle: (channel: string, handler: (...values: unknown[]) => unknown) => handlers.set(channel, handler),
  }
  const fail = () => {
    throw new Error('boom')
  }
  bindWindow(shell, {
    'tab:rename': ({ title = 'none' }, { source }) => ({ success: true, title: `${title} from ${source}` }),
    'tab:duplicate': fail,
    'connector:start': () => ({ success: true }),
    'connector:stop': fail,
  })

  expect(await handlers.get('tab:rename')?.({ title: 'x' })).toEqual({
    success: true,
    title: 'x from desktop',
  })
  // Called with no input at all, the operation still gets an object to destructure, so its default
  // title applies.
  expect(await handlers.get('tab:rename')?.()).toEqual({ success: true, title: 'none from desktop' })
  expect(() => handlers.get('tab:duplicate')?.({})).toThrow('boom')
  expect(await handlers.get('connector:start')?.({})).toEqual({ success: true, data: { success: true } })
  expect(await handlers.get('connector:stop')?.({})).toEqual({ success: false, error: 'boom' })
})

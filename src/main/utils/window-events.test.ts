/*
 * Checks that sending to a window answers true or false instead of throwing, with fake windows
 * that are open, destroyed or failing.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { broadcastToWindows, createWindowSender, sendToWindow } from './window-events.ts'

afterEach(() => vi.restoreAllMocks())

test('an event reaches an open window, and no other window makes the sender fail', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const open = { isDestroyed: () => false, send: vi.fn() }
  const destroyed = { isDestroyed: () => true, send: vi.fn() }
  // Says that it is open and then throws, as a page may that goes away between the check and the
  // sending.
  const failing = {
    isDestroyed: () => false,
    send: () => {
      throw new Error('gone')
    },
  }

  expect(sendToWindow(open, 'tab:created', { id: 'a' })).toBe(true)
  expect(open.send.mock.calls).toEqual([['tab:created', { id: 'a' }]])
  expect(sendToWindow(destroyed, 'tab:created')).toBe(false)
  expect(createWindowSender(undefined)('tab:created')).toBe(false)
  expect(destroyed.send).not.toHaveBeenCalled()
  expect(warn).toHaveBeenLastCalledWith('[WebContents] 无法发送消息到 tab:created：窗口不可用')
  expect(sendToWindow(failing, 'tab:created')).toBe(false)
  expect(error.mock.calls[0]?.[0]).toContain('[WebContents] 发送消息失败 (tab:created): gone')
  // The destroyed window and the null are filtered out, and the failing one is tried but not
  // counted, which leaves 1.
  expect(broadcastToWindows([open, destroyed, null, failing], 'x')).toBe(1)
})

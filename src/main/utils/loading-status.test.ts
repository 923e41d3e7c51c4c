/*
 * Checks which loading states reach the page and which text a retry hint has. `sendLoadingStatus`
 * finds the page through a slot that the whole module shares, so a test fills the slot and gives
 * it a fake window, whose `send` records what arrives.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getRetryHint, sendLoadingStatus } from './loading-status.ts'
import { PageEvents, setPageEvents } from './page-events.ts'

// Left filled, the slot would hand this test's window to the next one.
afterEach(() => {
  setPageEvents(undefined)
  vi.restoreAllMocks()
})

test('the page learns what a run does, and no window makes the run fail', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const send = vi.fn()
  let isDestroyed = false
  const events = new PageEvents()
  // Both of these are dropped: first the slot is empty, then its events have no window.
  sendLoadingStatus('processing', 'lost')
  setPageEvents(events)
  sendLoadingStatus('processing', 'lost')
  events.window = { isDestroyed: () => isDestroyed, send }

  sendLoadingStatus('processing', 'tab-1')
  sendLoadingStatus('long-thinking', 'tab-1', 'Still there', { showRetry: true })
  isDestroyed = true
  sendLoadingStatus('checking', 'lost')
  expect(send.mock.calls).toEqual([
    ['loading-status', { status: 'processing', sessionId: 'tab-1', showRetry: false }],
    [
      'loading-status',
      { status: 'long-thinking', sessionId: 'tab-1', customText: 'Still there', showRetry: true },
    ],
  ])

  // The window is back, but its `send` throws. The call must still return, with one error logged.
  isDestroyed = false
  send.mockImplementation(() => {
    throw new Error('gone')
  })
  sendLoadingStatus('processing', 'tab-1')
  expect(error).toHaveBeenCalledOnce()
})

test('retry hints are English only for English', () => {
  expect([getRetryHint(7, 'en'), getRetryHint(7), getRetryHint(7, 'fr')]).toEqual([
    'Giving it another shot',
    '任务竭力完成中',
    '任务竭力完成中',
  ])
})

/*
 * Checks where the drawn part of a conversation begins after a change. Each case feeds a previous
 * window and a range of numbered messages to `adjustDisplayWindow` and expects the returned id and
 * index to name the same message.
 */
import { expect, it } from 'vitest'
import { adjustDisplayWindow, type DisplayWindow } from './display-window.ts'

const makeMessages = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => ({
    id: `${first + index}`,
    role: 'user' as const,
    content: '',
    timestamp: 1,
  }))

const window: DisplayWindow = { tabId: 'a', displayCount: 20, firstId: '31' }

// With messages 1 to 52 and 31 drawn first, 22 are drawn. Following keeps 20 and begins at 33;
// otherwise the count grows to 22 and 31 stays.
it.each([
  ['a tab opens with its last messages', undefined, 'a', true, [1, 50], 49],
  ['another tab, too', window, 'b', true, [1, 50], 49],
  ['new messages push old ones out', window, 'a', true, [1, 52], 33],
  ['but not while the user reads them', window, 'a', false, [1, 52], 31],
  ['messages before the drawn ones change nothing', window, 'a', true, [-20, 50], 31],
  ['a replaced history begins anew', window, 'a', false, [100, 150], 149],
  ['a deleted one shows less', { ...window, firstId: '1' }, 'a', true, [1, 3], 1],
] as const)('%s', (_, shown, tabId, isFollowing, [first, last], firstShown) => {
  const messages = makeMessages(first, last)
  const { firstId, firstIndex } = adjustDisplayWindow(shown, {
    tabId,
    messages,
    isFollowing,
    firstDrawn: 2,
  })
  expect([firstId, messages[firstIndex]?.id]).toEqual([`${firstShown}`, `${firstShown}`])
})

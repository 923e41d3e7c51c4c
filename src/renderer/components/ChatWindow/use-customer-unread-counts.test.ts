/*
 * Checks which changes in message counts `updateSeenCounts` takes over and which it leaves unseen.
 */
import { expect, it } from 'vitest'
import { updateSeenCounts } from './use-customer-unread-counts.ts'

it('counts as seen what is on the screen or deleted, and nothing else', () => {
  const seen = { a: 1, b: 5, c: 2 }
  expect(updateSeenCounts(seen, { a: 3, b: 5, c: 4 }, 'a')).toEqual({ a: 3, b: 5, c: 2 })
  expect(updateSeenCounts(seen, { a: 1, b: 0, new: 7 }, 'x')).toEqual({ a: 1, b: 0, c: 2 })
  // `toBe` asks for the same object, since `useCustomerUnreadCounts` sets its state whenever the
  // record differs.
  expect(updateSeenCounts(seen, { a: 9, b: 9 }, 'x')).toBe(seen)
})

/*
 * Checks how a transcript is cut into chunks and how its ends are taken. Messages are built from
 * token counts and turned back into counts after the call, so each expectation reads as plain
 * numbers.
 */
import { expect, test } from 'vitest'
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { textOf, user } from '#test/support/transcript.ts'
import {
  chunkMessagesByMaxTokens,
  getChunkStats,
  getFirstMessages,
  getLastMessages,
  getLastMessagesByTokens,
  splitMessagesByTokenShare,
} from './message-chunker.ts'
import { estimateTokens } from './token-estimator.ts'

/**
 * This relies on `textOf(count)` giving a message that the estimator counts as exactly `count`
 * tokens.
 */
const messagesOf = (...tokens: number[]) => tokens.map((count) => user(textOf(count)))
const tokensOf = (messages: TranscriptMessage[]) => messages.map(estimateTokens)

// In the last row 63 tokens in 2 parts make 31.5 each: the second 30 would give 60, so it begins
// the last chunk, which takes the rest. 3.7 parts become 3, then 2, as there are only two
// messages.
test.each([
  [[], 2, []],
  [[100, 1, 1], 2, [[100], [1, 1]]],
  [[1, 1, 100], 2, [[1, 1], [100]]],
  [
    [10, 10, 10, 10],
    2,
    [
      [10, 10],
      [10, 10],
    ],
  ],
  [[10, 10], 3.7, [[10], [10]]],
  [[10, 10], Number.NaN, [[10, 10]]],
  [[0, 0], 2, [[0, 0]]],
  [[30, 30, 1, 1, 1], 2, [[30], [30, 1, 1, 1]]],
])('messages of %j tokens in %d parts: %j', (tokens, parts, chunks) => {
  expect(splitMessagesByTokenShare(messagesOf(...tokens), parts).map(tokensOf)).toEqual(chunks)
})

test('a chunk goes above its maximum only for a single message', () => {
  const chunks = chunkMessagesByMaxTokens(messagesOf(3, 7, 1, 50, 2), 10)
  expect(chunks.map(tokensOf)).toEqual([[3, 7], [1], [50], [2]])
  expect(getChunkStats(chunks)).toEqual({
    totalChunks: 4,
    chunkSizes: [2, 1, 1, 1],
    chunkTokens: [10, 1, 50, 2],
    totalMessages: 5,
    totalTokens: 63,
  })
})

test('the ends of a list', () => {
  const messages = messagesOf(5, 4, 50)
  expect(tokensOf(getLastMessages(messages, 2))).toEqual([4, 50])
  expect(getLastMessages(messages, 0)).toEqual([])
  expect(getLastMessages(messages, 9)).toEqual(messages)
  expect(tokensOf(getFirstMessages(messages, 2))).toEqual([5, 4])
  expect(getFirstMessages(messages, -1)).toEqual([])
  // The newest message stays though 50 is above 10. With 54, 50 + 4 fits exactly and 5 more would
  // not.
  expect(tokensOf(getLastMessagesByTokens(messages, 10))).toEqual([50])
  expect(tokensOf(getLastMessagesByTokens(messages, 54))).toEqual([4, 50])
  expect(getLastMessagesByTokens(messages, 0)).toEqual([])
})

/*
 * Checks the ways of dropping old messages, and the repair of tool call pairs that they share.
 * Messages are built with known token counts, so budgets and survivors can be worked out by hand.
 * Comparing kept messages by their sizes shows which of them survived.
 */
import { expect, test } from 'vitest'
import { estimateTokens } from '#main/utils/token-estimator.ts'
import { answer, call, freeze, textOf, toolResult, user } from '#test/support/transcript.ts'
import {
  pruneByTokenLimit,
  pruneHistoryForContextShare,
  pruneOldestMessages,
  repairToolCallPairs,
  smartPrune,
} from './history-pruner.ts'

/**
 * All are user messages, so the rule that kept history begins with a question removes nothing
 * extra.
 */
const messagesOf = (...tokens: number[]) => freeze(tokens.map((count) => user(textOf(count))))

test('the oldest chunks are dropped until the history fits its share', () => {
  const messages = messagesOf(400, 300, 200, 100)
  // The budget is 584 × 0.5 × 1.2 = 350.4, rounded down to 350. The 1000 tokens fall to 600
  // without the first message and to 300 without the second, which fits.
  const result = pruneHistoryForContextShare({ messages, maxContextTokens: 584 })
  expect(result).toEqual({
    messages: messages.slice(2),
    droppedMessagesList: messages.slice(0, 2),
    droppedChunks: 2,
    droppedMessages: 2,
    droppedTokens: 700,
    keptTokens: 300,
    budgetTokens: 350,
  })
  expect(pruneHistoryForContextShare({ messages, maxContextTokens: 58_200 }).budgetTokens).toBe(34_920)
})

test('the last message of a history stays, whatever its size', () => {
  // A budget of 0 is raised to 1. Once the first message is gone, the other forms a single chunk,
  // and the loop stops there instead of emptying the history.
  const result = pruneHistoryForContextShare({ messages: messagesOf(10, 500), maxContextTokens: 0 })
  expect(result.messages.map(estimateTokens)).toEqual([500])
  expect(result.budgetTokens).toBe(1)
})

test('what is kept begins with a question', () => {
  const messages = [
    user(textOf(300)),
    answer(textOf(300), call('1')),
    toolResult('1', textOf(40)),
    answer(textOf(10)),
    user(textOf(20)),
  ]
  // The budget is 120. Two dropped chunks take the first question and the long answer, and what is
  // left would begin with a tool result, so everything before the next question goes too. Without
  // a later question nothing stays.
  const result = pruneHistoryForContextShare({ messages, maxContextTokens: 200 })
  expect(result.messages).toEqual([messages[4]])
  expect(result).toMatchObject({ droppedMessages: 4, droppedChunks: 2 })
  expect(
    pruneHistoryForContextShare({ messages: messages.slice(0, 4), maxContextTokens: 200 }),
  ).toMatchObject({ messages: [], droppedMessages: 4 })
})

test('only whole pairs of calls and results stay, under the call id alone', () => {
  const thinking = { type: 'thinking' as const, thinking: '嗯' }
  const question = user('问题')
  const plainAnswer = answer('好', call('plain'))
  const messages = freeze([
    toolResult('late', 'before its call'),
    question,
    answer('text', call('lost')),
    answer(' \n', call('lost')),
    answer(thinking, call('lost')),
    answer(call('a|item-1'), call('lost'), call('late')),
    toolResult('a', 'first'),
    toolResult('a|item-1', 'second'),
    toolResult('unknown', 'no call'),
    plainAnswer,
    toolResult('plain', 'fine'),
  ])
  // Ids are compared by the part before `|`, so both results for `a` stay. An answer left with
  // only blank text disappears, while one with thinking remains.
  const repaired = repairToolCallPairs(messages)
  expect(repaired).toEqual([
    question,
    answer('text'),
    answer(thinking),
    answer(call('a'), call('late')),
    toolResult('a', 'first'),
    toolResult('a', 'second'),
    plainAnswer,
    toolResult('plain', 'fine'),
  ])
  // Messages that need no repair are passed on as the same object, not copied.
  expect(repaired[6]).toBe(plainAnswer)
})

test('the newest messages are kept by number or by size', () => {
  const messages = messagesOf(5, 5, 50)
  expect(pruneOldestMessages(messages, 2)).toMatchObject({
    messages: messages.slice(1),
    droppedChunks: 1,
    droppedTokens: 5,
    budgetTokens: 0,
  })
  const unpaired = [answer(call('lost'))]
  expect(pruneOldestMessages(unpaired, 1)).toMatchObject({ messages: unpaired, droppedChunks: 0 })

  // The newest message takes 50 tokens and stays despite the limit of 10. A limit of 60 is filled
  // exactly, and one of 0 keeps nothing.
  expect(pruneByTokenLimit(messages, 10)).toMatchObject({ messages: messages.slice(2), droppedMessages: 2 })
  expect(pruneByTokenLimit(messages, 60)).toMatchObject({ messages, droppedChunks: 0 })
  expect(pruneByTokenLimit(messages, 0)).toMatchObject({ messages: [], droppedChunks: 1, keptTokens: 0 })
})

test('the first request and the newest messages are protected, the rest fills the room', () => {
  const messages = [answer(textOf(7)), ...messagesOf(10, 4, 30, 5, 20)]
  const tokensKept = (maxTokens: number, protectCount?: number) =>
    smartPrune(messages, maxTokens, protectCount).messages.map(estimateTokens)
  // The protected 10 and 20 leave room for 10 more. Going from the newest, 5 fits, 30 is passed
  // over, 4 still fits and 7 doesn't, which makes 39.
  expect(tokensKept(40, 1)).toEqual([10, 4, 5, 20])
  // The protected messages alone exceed 29, so the protection lapses and only the newest that fit
  // are kept: 20 + 5.
  expect(tokensKept(29, 1)).toEqual([5, 20])
  // The default protects ten messages, more than there are, and their 76 tokens just fit.
  expect(tokensKept(76)).toEqual([7, 10, 4, 30, 5, 20])
  expect(smartPrune([], 10)).toMatchObject({ messages: [], droppedChunks: 0 })
})

/*
 * Runs the cleanup on damaged transcripts and compares the array that was passed in, since the
 * repair happens in place. Each case pairs a transcript, and perhaps the service's error text,
 * with the messages and counts expected afterwards. The error text decides how far the repair
 * reaches: without one that names a call, results lacking a call go only from the last round.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { answer, call, toolResult, user } from '#test/support/transcript.ts'
import { cleanupRuntimeToolMessages } from './tool-cleanup.ts'

// `void` keeps the hook from returning the spy, a function that Vitest would take for a cleanup
// and call.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

/**
 * A complete round before the current one: the question, one call and its result.
 */
const earlierPair = (id: string) => [user('早'), answer(call(id)), toolResult(id, '')]
const aborted = (...parts: Parameters<typeof answer>) => ({
  ...answer(...parts),
  stopReason: 'aborted' as const,
})

const cases: {
  name: string
  /**
   * The named id is read up to a space or full stop and then shortened, so `a|fc_9.` names the
   * call `a`, which the transcript holds without a suffix.
   */
  error?: string
  messages: TranscriptMessage[]
  /**
   * Matched in part: `{}` only says that a message stands at this place, but the number of
   * messages must agree.
   */
  repaired: unknown[]
  /**
   * Results removed along with a cut-off answer count as orphans, while its calls don't count as
   * removed blocks. In the case of the forgotten items, two shortened ids, two signatures and one
   * `responseId` make five references.
   */
  stats?: object
}[] = [
  {
    name: 'complete pairs stay, with the call id alone',
    messages: [...earlierPair('a|fc_1'), user('问')],
    repaired: [{}, { content: [{ id: 'a' }] }, { toolCallId: 'a' }, {}],
    stats: { normalizedToolCallIds: 2, removedResponsesItemRefs: 0 },
  },
  {
    name: 'a cut-off answer goes with its calls and their results',
    messages: [user('问'), aborted('半', call('a'), call('b')), toolResult('a', ''), toolResult('b', '')],
    repaired: [{ role: 'user' }],
    stats: { removedAssistants: 1, removedOrphanToolResults: 2, removedToolCallBlocks: 0 },
  },
  {
    name: 'a call without a result leaves its answer; an answer that is empty then counts as failed',
    messages: [
      user('问'),
      answer('先', call('a'), call('b')),
      toolResult('a', ''),
      answer(call('c')),
      user('再问'),
      answer('先', call('d'), call('e')),
      toolResult('d', ''),
      answer(call('f')),
    ],
    repaired: [
      {},
      { content: [{}, { id: 'a' }, { id: 'b' }] },
      {},
      { stopReason: 'stop' },
      {},
      { content: [{ text: '先' }, { id: 'd' }], stopReason: 'stop' },
      {},
      { content: [], stopReason: 'error' },
    ],
    stats: { removedToolCallBlocks: 2, removedAssistants: 0 },
  },
  {
    name: 'a result without a call goes only from the current round',
    messages: [user('早'), toolResult('x', ''), user('问'), toolResult('y', '')],
    repaired: [{}, { toolCallId: 'x' }, {}],
    stats: { removedOrphanToolResults: 1 },
  },
  {
    name: 'a call that the service names goes from everywhere, and all results without a call with it',
    error: 'No tool call found for function call output with call_id a|fc_9.',
    messages: [
      ...earlierPair('a'),
      toolResult('x', ''),
      user('问'),
      answer('好', call('b')),
      toolResult('b', ''),
    ],
    repaired: [{ role: 'user' }, { role: 'user' }, { content: [{}, { id: 'b' }] }, { toolCallId: 'b' }],
    stats: { removedAssistants: 1, removedToolCallBlocks: 1, removedOrphanToolResults: 2 },
  },
  {
    name: 'what the service has forgotten is referred to no more',
    error: "Item with id 'rs_1' not found.",
    messages: [
      {
        ...answer(
          { type: 'thinking', thinking: '想', thinkingSignature: 'rs_1' },
          { type: 'text', text: '好', textSignature: 'msg_1' },
          call('a|fc_1'),
        ),
        responseId: 'resp_1',
      },
      toolResult('a|fc_1', ''),
      user('问'),
    ],
    repaired: [
      {
        content: [
          { type: 'thinking', thinking: '想' },
          { type: 'text', text: '好' },
          { type: 'toolCall', id: 'a', name: 'read', arguments: {} },
        ],
      },
      { toolCallId: 'a' },
      {},
    ],
    stats: { normalizedToolCallIds: 2, removedResponsesItemRefs: 5 },
  },
  {
    name: 'without a user message nothing changes',
    error: 'call_id a.',
    messages: [answer(call('a|b'))],
    repaired: [{ content: [{ id: 'a|b' }] }],
  },
]

test.each(cases)('$name', ({ error, messages, repaired, stats }) => {
  const result = cleanupRuntimeToolMessages(messages, error)
  expect(messages).toMatchObject(repaired)
  // The case without `stats` has no user message, so the cleanup returns before it shortens `a|b`
  // and its counts stay zero.
  expect(result).toMatchObject(stats ?? { normalizedToolCallIds: 0, removedToolCallBlocks: 0 })
  // `toMatchObject` passes over additional properties, so a `responseId` left behind would go
  // unnoticed above.
  expect(messages.every((message) => !('responseId' in message))).toBe(true)
})

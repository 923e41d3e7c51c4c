/*
 * Follows a conversation through the events that shape it: text pieces, steps, the closing event,
 * a stop and the late round number. Helpers build a message, a step and an event with defaults,
 * and a test names just the fields that matter to it. Many checks use `toBe` instead of `toEqual`,
 * because keeping the same list, message or step object is part of the contract: a copy with equal
 * fields would fail them.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'
import { isSameExecutionStep, mergeExecutionSteps } from './execution-steps.ts'
import {
  appendStreamChunk,
  applyExecutionStepUpdate,
  applyUserRoundNumber,
  cancelRunningMessages,
  endStreamingMessages,
  finishStreamingMessage,
  getAnsweredRounds,
} from './message-list.ts'

/**
 * By default an answer without text, round or streaming mark. It shares the id `m` with the event
 * below, so the two meet unless a test says otherwise.
 */
const say = (fields: Partial<ChatMessage>): ChatMessage => ({
  id: 'm',
  role: 'assistant',
  content: '',
  timestamp: 1,
  ...fields,
})
const step = (fields: Partial<ExecutionStep>): ExecutionStep => ({
  id: 's',
  toolName: 'bash',
  status: 'running',
  timestamp: 1,
  ...fields,
})
const event = { sessionId: 'tab', messageId: 'm', content: '', done: false }

test('pieces of text make an answer and grow it; the reveal marks follow the paced ones', () => {
  const first = appendStreamChunk([], { ...event, content: 'Hel', roundN: 2, streamReveal: true })
  expect(first).toEqual([
    expect.objectContaining({ id: 'm', role: 'assistant', content: 'Hel', isStreaming: true, roundN: 2 }),
  ])
  expect(first[0]).toMatchObject({ streamRevealVersion: 1, streamRevealContent: 'Hel' })
  // Round 0 doesn't overwrite the known round 2. The piece isn't paced, so the version stays 1
  // while the revealed piece is cleared.
  const second = appendStreamChunk(first, { ...event, content: 'lo', roundN: 0 })
  expect(second[0]).toMatchObject({ content: 'Hello', roundN: 2, streamRevealVersion: 1 })
  expect(second[0]?.streamRevealContent).toBeUndefined()
  // The count goes on from 1 to 2 although an unpaced piece came between.
  const third = appendStreamChunk(second, { ...event, content: '!', streamReveal: true })
  expect(third[0]).toMatchObject({ content: 'Hello!', streamRevealVersion: 2, streamRevealContent: '!' })
})

test('steps may come before the text, and keep their objects while they look the same', () => {
  const running = step({ params: { command: 'l' } })
  const done = step({ id: 'd', status: 'success', result: 'ok' })
  const list = applyExecutionStepUpdate([], { messageId: 'm', executionSteps: [done, running] })
  expect(list).toEqual([
    expect.objectContaining({ content: '', isStreaming: true, executionSteps: [done, running] }),
  ])

  // Step `d` has already ended, so a late `running` can't reopen it. Step `s` still runs, and then
  // differences in parameters and result don't count. Both keep their objects, and with no new
  // round the whole list is answered as it was.
  const sameToTheEye = [
    step({ id: 'd', status: 'running' }),
    step({ params: { command: 'ls' }, result: 'a' }),
  ]
  expect(applyExecutionStepUpdate(list, { messageId: 'm', executionSteps: sameToTheEye })).toBe(list)

  // The status differs from the running step's, so this object replaces it, while the mere copy of
  // `done` is exchanged for the object already in the list.
  const ended = step({ status: 'success', result: 'a' })
  const next = applyExecutionStepUpdate(list, {
    messageId: 'm',
    executionSteps: [{ ...done }, ended],
    roundN: 4,
  })
  expect(next[0]).toMatchObject({ roundN: 4 })
  expect(next[0]?.executionSteps?.[0]).toBe(done)
  expect(next[0]?.executionSteps?.[1]).toBe(ended)
  expect(mergeExecutionSteps([done], undefined)).toBeUndefined()
})

test('two steps are alike when all that is shown of them is equal, file changes in their order included', () => {
  // The ids suffice here, since file changes are compared by their ids joined in order.
  const [a, b] = [{ id: 'a' }, { id: 'b' }] as [FileChange, FileChange]
  expect(isSameExecutionStep(step({ fileChanges: [], fileChange: a }), step({ fileChanges: [a] }))).toBe(true)
  expect(isSameExecutionStep(step({ fileChanges: [a, b] }), step({ fileChanges: [b, a] }))).toBe(false)
  expect(isSameExecutionStep(step({}), step({ duration: 5 }))).toBe(false)
})

test('a closing event ends its answer, or all that stream when it comes under an id of its own', () => {
  const other = say({ id: 'other', isStreaming: true, content: 'x', streamRevealVersion: 1 })
  // Two messages stream and `old` has no streaming mark at all, which lets the checks tell a
  // closed message from an untouched one.
  const list = [say({ isStreaming: true, roundN: 3, executionSteps: [step({})] }), other, say({ id: 'old' })]
  const finished = finishStreamingMessage(list, {
    ...event,
    done: true,
    executionSteps: [step({ status: 'success' })],
    totalDuration: 9,
    roundN: 0,
  })
  expect(finished[0]).toMatchObject({ isStreaming: false, totalDuration: 9, roundN: 3 })
  expect(finished[0]?.executionSteps).toEqual([expect.objectContaining({ status: 'success' })])
  expect(finished[1]).toBe(other)

  // No message is called `fresh`, so both streaming ones are closed. The event brings no steps,
  // and the first keeps its own.
  const stopped = finishStreamingMessage(list, { ...event, messageId: 'fresh', done: true })
  expect(stopped.map(({ isStreaming }) => isStreaming)).toEqual([false, false, undefined])
  expect(stopped[0]?.executionSteps).toBe(list[0]?.executionSteps)
  expect(stopped[2]).toBe(list[2])

  const failed = endStreamingMessages(list)
  // `toEqual` treats an undefined field like an absent one, so the cleared piece needn't be named.
  expect(failed[1]).toEqual({ ...other, isStreaming: false, streamRevealVersion: undefined })
})

test('a stop fails what runs and leaves the rest as it is', () => {
  const ended = step({ id: 'd', status: 'success' })
  // Neither message is marked as streaming; the running step alone makes the second one count.
  const list = [say({ executionSteps: [ended] }), say({ id: 'n', executionSteps: [ended, step({})] })]
  const [untouched, cancelled] = cancelRunningMessages(list)
  expect(untouched).toBe(list[0])
  expect(cancelled).toMatchObject({ isStreaming: false })
  expect(cancelled?.executionSteps?.[0]).toBe(ended)
  expect(cancelled?.executionSteps?.[1]).toMatchObject({ status: 'error', error: '执行已取消' })
})

test('a sent message gets its round, once', () => {
  const list = [say({ role: 'user' }), say({ id: 'answer' })]
  const numbered = applyUserRoundNumber(list, { messageId: 'm', roundN: 5 })
  expect(numbered[0]).toEqual(say({ role: 'user', roundN: 5 }))
  // In turn: a message that has this number already, one that isn't the user's, and an id that
  // isn't in the list.
  for (const messageId of ['m', 'answer', 'unknown']) {
    expect(applyUserRoundNumber(numbered, { messageId, roundN: 5 })).toBe(numbered)
  }
})

test('a round is answered by text or steps', () => {
  // Round 1 fails because blanks aren't text, round 4 because the user wrote it. The answer
  // without a round has nothing to add to the set.
  const answers = [
    say({ roundN: 1, content: ' \n' }),
    say({ roundN: 2, executionSteps: [step({})] }),
    say({ roundN: 3, content: 'x' }),
    say({ content: 'without a round' }),
    say({ roundN: 4, role: 'user', content: 'x' }),
  ]
  expect(getAnsweredRounds(answers)).toEqual(new Set([2, 3]))
})

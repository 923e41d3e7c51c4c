/*
 * Checks the ids under which tool calls and their results are sent, by flattening a transcript to
 * its ids in order. It covers ids that come again in later answers, ids that are too long for a
 * service that didn't make them, and equal ids within one answer.
 */
import { expect, test } from 'vitest'
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { createRuntimeModel } from '#test/support/runtime-model.ts'
import { answer, call, freeze, toolResult, user } from '#test/support/transcript.ts'
import { acceptToolCalls } from './accepted-calls.ts'

/**
 * An arrow marks a result's id, so a call and its result can be seen to match.
 */
const getIds = (messages: TranscriptMessage[]) =>
  messages.flatMap((message) => {
    if (message.role === 'toolResult') return [`→ ${message.toolCallId}`]
    if (message.role !== 'assistant') return []
    return message.content.flatMap((part) => (part.type === 'toolCall' ? [part.id] : []))
  })

test('ids stand once in a request; only another service had them too long', () => {
  const long = `functions.look:0${'x'.repeat(60)}`
  const round = [answer(call('a|fc_1'), call(long)), toolResult('a|fc_1', '1'), toolResult(long, '2')]
  const messages = freeze([user('早'), ...round, ...round])
  const own = createRuntimeModel({ provider: 'test', id: 'test' })
  // The 76 characters stay whole the first time, as the model's own id; the repeat is cut to 32
  // before its "_1" is added.
  const repeated = `${long.slice(0, 32)}_1`
  expect(getIds(acceptToolCalls(messages, own))).toEqual([
    ...['a|fc_1', long, '→ a|fc_1', `→ ${long}`],
    ...['a_1|fc_1', repeated, '→ a_1|fc_1', `→ ${repeated}`],
  ])
  const short = long.slice(0, 40)
  expect(getIds(acceptToolCalls(messages, createRuntimeModel())).slice(0, 4)).toEqual([
    ...['a|fc_1', short, '→ a|fc_1', `→ ${short}`],
  ])
  const unchanged = messages.slice(0, 4)
  // Compares by identity: messages that need no change must come back as the same objects, not as
  // copies.
  expect(acceptToolCalls(unchanged, own).every((message, place) => message === unchanged[place])).toBe(true)
})

test('the results of calls with one id find their own calls', () => {
  // Equal ids can be told apart by order alone, so the first result goes to "a" and the second to
  // "a_1".
  const messages = [answer(call('a'), call('a')), toolResult('a', '1'), toolResult('a', '2')]
  expect(getIds(acceptToolCalls(messages, createRuntimeModel()))).toEqual(['a', 'a_1', '→ a', '→ a_1'])
})

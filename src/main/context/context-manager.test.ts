/*
 * Checks the compression of whole transcripts with messages of known token counts, so that each
 * expected figure can be added up by hand. The cases cover the trigger, the order of the two
 * pruning steps, the fixed costs and the settings. The advice functions, which look at messages
 * alone, come last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { estimateTokens } from '#main/utils/token-estimator.ts'
import { answer, call, freeze, systemPrompt, textOf, toolResult, user } from '#test/support/transcript.ts'
import {
  type ContextRequest,
  getCompressionAdvice,
  manageContext,
  shouldCompress,
} from './context-manager.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

/**
 * The messages are frozen, so a change to the caller's transcript would fail the test. The empty
 * prompt and tool list keep fixed costs at zero unless a case sets them.
 */
function manage(messages: TranscriptMessage[], request: Partial<ContextRequest> = {}) {
  return manageContext({
    messages: freeze(messages),
    modelId: 'claude-opus-5',
    contextWindow: 128_000,
    systemPrompt: '',
    tools: [],
    ...request,
  })
}

// The window is 128,000 - 2000 = 126,000 and 80 % of it is 100,800, exactly what the messages
// hold. The trigger must be exceeded, not just reached.
test('compression begins above 80 % of the window less the reserve', () => {
  const messages = [user(textOf(60_000)), answer(textOf(100)), user(textOf(40_700))]
  const atTrigger = manage(messages)
  expect(atTrigger.messages).toBe(messages)
  expect(atTrigger).toMatchObject({
    compressed: false,
    stats: { tokensBefore: 100_800, tokensAfter: 100_800, contextWindow: 126_000, totalTokensSaved: 0 },
  })

  // The four characters cost the one token that exceeds the trigger. Dropping the 60,000 token
  // question would leave its answer in front, so both go: 60,100 tokens less, with 40,700 + 1
  // left.
  const aboveTrigger = manage(messages, { systemPrompt: 'abcd' })
  // Services refuse a request that begins with an answer.
  expect(aboveTrigger.messages).toEqual(messages.slice(2))
  expect(aboveTrigger).toMatchObject({
    compressed: true,
    stats: {
      tokensBefore: 100_801,
      tokensAfter: 40_701,
      historyPruned: { droppedMessages: 2, droppedTokens: 60_100 },
      toolResultsPruned: { softTrimmed: 0, hardCleared: 0, tokensSaved: 0 },
    },
  })

  const disabled = manage(messages, { systemPrompt: 'abcd', settings: { enabled: false } })
  expect(disabled.messages).toBe(messages)
  expect(disabled).toMatchObject({ compressed: false, stats: { tokensAfter: 100_801 } })
})

test('the system prompt and the current round outlast the history, then tool results shrink', () => {
  const currentRound = [user('现在'), answer(call('2', 'read', { path: 'b' })), toolResult('2', textOf(9000))]
  const messages = [
    systemPrompt('你是助手'),
    user('以前'),
    answer(call('1|item')),
    toolResult('1|item', textOf(4000)),
    answer('好'),
    ...currentRound,
    user('[用户补充说明] 还有'),
  ]
  // Of the 10,000 tokens after the reserve, the current round alone takes over 9000, so all four
  // older messages go and its tool result still has to shrink. The last user message doesn't open
  // a round of its own: the round still begins at the question before the call.
  const { messages: sent, stats, compressed } = manage(messages, { contextWindow: 12_000 })
  expect(compressed).toBe(true)
  expect(sent.map((message) => message.role)).toEqual(['system', 'user', 'assistant', 'toolResult', 'user'])
  expect(sent[0]).toBe(messages[0])
  expect(sent[3]).toMatchObject({ content: [{ text: expect.stringContaining('阶段: 当前轮') }] })
  expect(stats).toMatchObject({
    messagesBefore: 9,
    messagesAfter: 5,
    historyPruned: { droppedMessages: 4 },
    toolResultsPruned: { softTrimmed: 1, hardCleared: 0 },
  })
  // `tokensAfter` is reached by subtracting the pruner's savings, so it is compared with a fresh
  // count here.
  expect(stats.tokensAfter).toBe(sent.reduce((sum, message) => sum + estimateTokens(message), 0))
})

test('a transcript without history can only lose tool results', () => {
  const messages = [systemPrompt(''), user(textOf(9000)), answer(textOf(9000))]
  // The reserve exceeds the window, which is then held at 1. Nothing lies between the system
  // message and the question, and there is no tool result, so compression runs without a saving.
  const result = manage(messages, { contextWindow: 1000 })
  expect(result.messages).toEqual(messages)
  expect(result).toMatchObject({ compressed: false, stats: { contextWindow: 1, totalTokensSaved: 0 } })
})

// Five characters round up to 2 tokens. A tool's missing fields count as empty text and its
// missing parameters as `{}`.
test('what each request costs besides its messages', () => {
  const tools = [
    { name: 'read', label: '读取', description: 'Reads', parameters: { type: 'object' } },
    { name: 'bare' },
  ]
  // `read 读取 Reads {"type":"object"}bare   {}` in one estimate
  expect(manage([], { systemPrompt: 'abcde', tools }).stats.tokensBefore).toBe(2 + 13)
})

test('the window comes from the model when none is given, and settings change one by one', () => {
  const settings = { compaction: { reserveTokens: -5 }, pruning: { softTrimRatio: 0.1 } }
  const messages = [user(textOf(30_000)), user('现在')]
  // A window of 0 counts as not given, and the negative reserve as none, hence 32,000 and not
  // 32,005. The old message stays because it is the last of its history.
  const result = manage(messages, { contextWindow: 0, modelId: '', settings })
  expect(result.stats.contextWindow).toBe(32_000)
  expect(result.messages).toHaveLength(2)
  // About 23 % of 128,000 exceeds the lowered trigger, yet `compressed` tells of a saving, not of
  // an attempt.
  expect(manage(messages, { settings }).compressed).toBe(false)
})

test('advice by the messages alone', () => {
  const messages = [user(textOf(25_600))]
  // 25,600 of 32,000 tokens is exactly 80 %, which is enough here but not for the advice below.
  expect(shouldCompress(messages, '')).toBe(true)
  expect(getCompressionAdvice(messages, '')).toEqual({
    shouldCompress: false,
    reason: '上下文使用率 80% <= 80%，无需压缩',
    usagePercent: 80,
    action: 'none',
  })
  expect(getCompressionAdvice([...messages, user(textOf(500))], '')).toMatchObject({
    shouldCompress: true,
    usagePercent: 82,
    action: 'prune_history',
  })
})

/*
 * Tests how a tab's saved conversation gets into the agent's transcript and how that transcript is
 * kept short. A fake session store behind the global gateway provides rounds and takes the turn
 * count, while the manager works on a plain state object whose messages the tests look at
 * afterwards. The cases cover the restoring, the trimming at twenty rounds, and the placeholders
 * that stand in for old tool results.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentLoop, TranscriptMessage } from '#main/agent-loop/contract.ts'
import type { RuntimeConfig } from '#main/agent-runtime/contract.ts'
import type { ConversationHistories, Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { HISTORY_TOOL_RESULT_PLACEHOLDER } from '#main/context/history-rules.ts'
import { answer, call, systemPrompt, toolResult, user } from '#test/support/transcript.ts'
import { placeholderHistoricalToolResults, RuntimeHistoryManager } from './history.ts'

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
})

/**
 * Registers a store with savedRounds rounds of two messages and hands out its mocks. Loading gives
 * the smaller of the asked and the saved rounds: 17 asked of 30 makes 34 messages.
 */
function createSessions(turnCount: number, savedRounds: number) {
  const sessions = {
    sessionExists: vi.fn(async () => true),
    readTurnCount: vi.fn(async () => turnCount),
    writeTurnCount: vi.fn(async () => {}),
    loadContextMessages: vi.fn(async (_tabId: string, maxRounds: number) =>
      Array.from({ length: Math.min(maxRounds, savedRounds) }, (_, round) => [
        { role: 'user' as const, content: `问 ${round}`, timestamp: 0 },
        { role: 'assistant' as const, content: `答 ${round}`, timestamp: 0 },
      ]).flat(),
    ),
  }
  setGlobalGatewayInstance({
    getSessionManager: () => sessions as Partial<ConversationHistories> as ConversationHistories,
  } as Partial<Gateway> as Gateway)
  return sessions
}

function createManager(messages: TranscriptMessage[]) {
  // The tests read through this object, so it makes no difference whether the manager changes the
  // array or puts in a new one.
  const state = { messages }
  const manager = new RuntimeHistoryManager({
    instanceManager: { agent: { state } as AgentLoop },
    runtimeConfig: { sessionId: 'tab-1', model: { id: 'm', contextWindow: 100_000 } } as RuntimeConfig,
    getSystemPrompt: () => '',
    getTools: () => [],
  })
  return { manager, state }
}

// With a count of 0, the 12 rounds found become the count. A count of 17 is restored as it is and
// nothing is written. At 23 the window falls back to 15, and the new count is written with a third
// argument of true.
test.each([
  { turnCount: 0, savedRounds: 12, restored: 12, written: [['tab-1', 12]] },
  { turnCount: 17, savedRounds: 30, restored: 17, written: [] },
  { turnCount: 23, savedRounds: 30, restored: 15, written: [['tab-1', 15, true]] },
])(
  'a turn count of $turnCount with $savedRounds saved rounds restores $restored',
  async ({ turnCount, savedRounds, restored, written }) => {
    const sessions = createSessions(turnCount, savedRounds)
    const { manager, state } = createManager([])
    await manager.loadHistoryToContext()
    // A saved round has one user message, so these count the rounds.
    expect(state.messages.filter(({ role }) => role === 'user')).toHaveLength(restored)
    expect(sessions.writeTurnCount.mock.calls).toEqual(written)
  },
)

test('restored messages follow the system prompt; a failing store leaves the transcript alone', async () => {
  const sessions = createSessions(0, 1)
  const { manager, state } = createManager([systemPrompt('提示')])
  // Fails once, so the second load on the same manager shows that a failure doesn't stop a later
  // try.
  sessions.loadContextMessages.mockRejectedValueOnce(new Error('损坏'))
  await manager.loadHistoryToContext()
  expect(state.messages).toHaveLength(1)
  await manager.loadHistoryToContext()
  expect(state.messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant'])
})

test('the twentieth round trims the window to fifteen; inner messages are no rounds', async () => {
  const sessions = createSessions(0, 0)
  const round = (number: number) => [
    user(`问 ${number}`),
    answer(call(`${number}`)),
    toolResult(`${number}`, '内容'),
  ]
  const rounds = (count: number) => Array.from({ length: count }, (_, number) => round(number)).flat()
  // Has the user's role but must not count as a round.
  const inner = user('[用户补充说明,…]: 还有')
  const placeholder = { content: [{ type: 'text', text: HISTORY_TOOL_RESULT_PLACEHOLDER }] }

  // The 19 rounds of three messages, the system prompt and the inner message make 59. Were the
  // inner one counted, this would be the twentieth round and the window would be trimmed.
  const short = createManager([systemPrompt('提示'), inner, ...rounds(19)])
  await short.manager.maintainMessageQueue()
  expect(short.state.messages).toHaveLength(59)
  // Even the newest round's tool result is replaced, though nothing was trimmed.
  expect(short.state.messages.at(-1)).toMatchObject(placeholder)
  expect(sessions.writeTurnCount).not.toHaveBeenCalled()

  const long = createManager([systemPrompt('提示'), ...rounds(20), inner])
  // The trimming must hold even if the new count can't be saved.
  sessions.writeTurnCount.mockRejectedValueOnce(new Error('磁盘已满'))
  await long.manager.maintainMessageQueue()
  // Rounds 5 to 19 are left, 45 messages, and the inner one at the end makes 46. The system prompt
  // goes with the dropped rounds.
  expect(long.state.messages).toHaveLength(46)
  expect(long.state.messages[0]).toEqual(user('问 5'))
  // The last but one, as the inner message stands behind the last tool result.
  expect(long.state.messages.at(-2)).toMatchObject(placeholder)
  expect(sessions.writeTurnCount).toHaveBeenCalledWith('tab-1', 15, true)
})

test('placeholders replace whole results before the kept rounds, once, and never a failed edit', () => {
  const image = { type: 'image' as const, data: 'AA', mimeType: 'image/png' }
  const messages = [
    user('一'),
    toolResult('a', '文本', { content: [image, { type: 'text', text: '文本' }] }),
    toolResult('b', '找不到文本', { toolName: 'edit', isError: true }),
    user('二'),
    toolResult('c', '文本'),
  ]
  // There are two rounds, so keeping two leaves nothing to replace.
  expect(placeholderHistoricalToolResults(messages, 2)).toBe(0)
  // By default the last round is kept, so "a" and "b" lie before it, and the failed edit "b" is
  // passed over.
  expect(placeholderHistoricalToolResults(messages)).toBe(1)
  // The pattern with one element also demands that the image is gone, as array lengths must agree.
  expect(messages[1]).toMatchObject({ content: [{ text: HISTORY_TOOL_RESULT_PLACEHOLDER }] })
  expect(messages.slice(2)).toMatchObject([
    { content: [{ text: '找不到文本' }] },
    {},
    { content: [{ text: '文本' }] },
  ])
  // Keeping none reaches "c" too; "a" holds the placeholder already and isn't counted again.
  expect(placeholderHistoricalToolResults(messages, 0)).toBe(1)
  expect(placeholderHistoricalToolResults(messages, 0)).toBe(0)
})

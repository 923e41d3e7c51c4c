/*
 * Runs pruneToolResults on small transcripts and reads the outcome from each result's first text
 * and from the statistics. One test lowers the target step by step; the others set one that can't
 * be reached, so that every candidate gets its turn.
 */
import { expect, test } from 'vitest'
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { answer, call, freeze, textOf, toolResult, user } from '#test/support/transcript.ts'
import { HISTORY_TOOL_RESULT_PLACEHOLDER } from './history-rules.ts'
import { DEFAULT_PRUNING_SETTINGS, pruneToolResults } from './tool-result-pruner.ts'

/** The first text of every tool result, by its call id. */
function resultTexts(messages: TranscriptMessage[]): Record<string, string | undefined> {
  return Object.fromEntries(
    messages.flatMap((message) =>
      message.role === 'toolResult'
        ? [[message.toolCallId, message.content.find((part) => part.type === 'text')?.text]]
        : [],
    ),
  )
}

const SUMMARY = expect.stringMatching(/^\[工具结果已结构化压缩]/)
const PLACEHOLDER = HISTORY_TOOL_RESULT_PLACEHOLDER

const rounds = freeze([
  user('第一轮'),
  toolResult('small', textOf(3000)),
  toolResult('large', textOf(5000)),
  user('第二轮'),
  toolResult('current', textOf(8000)),
])
const untouched = { small: textOf(3000), large: textOf(5000), current: textOf(8000) }

// The order is fixed by history first, then size. At 12,000 the summary of the large result is
// enough, and at 10,000 the small one follows. At 1500 three summaries are still too much, so the
// large history result is cleared. At 10 the current result stays a summary, although the target
// is missed.
test.each([
  [16_100, untouched, 0, 0],
  [12_000, { ...untouched, large: SUMMARY }, 1, 0],
  [10_000, { ...untouched, large: SUMMARY, small: SUMMARY }, 2, 0],
  [2500, { large: SUMMARY, small: SUMMARY, current: SUMMARY }, 3, 0],
  [1500, { large: PLACEHOLDER, small: SUMMARY, current: SUMMARY }, 3, 1],
  [10, { large: PLACEHOLDER, small: PLACEHOLDER, current: SUMMARY }, 3, 2],
])('down to %i tokens: history and large results first', (target, texts, softTrimmed, hardCleared) => {
  // With a ratio of 1, the overhead of 50 and the extra 50 in the window cancel out, so the
  // messages alone must fit the target.
  const settings = { ...DEFAULT_PRUNING_SETTINGS, hardClearRatio: 1 }
  const { messages, stats } = pruneToolResults(rounds, settings, 50, target + 50)
  expect(resultTexts(messages)).toEqual(texts)
  expect(stats).toMatchObject({ totalMessages: 5, softTrimmed, hardCleared, tokensBefore: 16_010 })
  expect(stats.tokensSaved).toBe(stats.tokensBefore - stats.tokensAfter)
})

test('some results are never summarised', () => {
  const image = { type: 'image' as const, data: '', mimeType: 'image/png' }
  const failedEdit = toolResult('edit', textOf(3000), { toolName: ' EDIT ', isError: true })
  const cleared = toolResult('cleared', PLACEHOLDER)
  const messages = freeze([
    failedEdit,
    cleared,
    toolResult('image', '', { content: [{ type: 'text', text: textOf(3000) }, image] }),
    user('第二轮'),
    toolResult('short', '汉'.repeat(1000)),
    toolResult('incompressible', textOf(500)),
    toolResult('successful edit', textOf(3000), { toolName: 'edit' }),
  ])
  // The target is floor(10 * 0.7) = 7 tokens, so neither pass stops early. The image result can't
  // be summarised but is cleared as history, while the result that already holds the placeholder
  // isn't counted again.
  const result = pruneToolResults(messages, DEFAULT_PRUNING_SETTINGS, 0, 10)
  expect(resultTexts(result.messages)).toEqual({
    edit: textOf(3000),
    cleared: PLACEHOLDER,
    image: PLACEHOLDER,
    short: '汉'.repeat(1000),
    incompressible: textOf(500),
    'successful edit': SUMMARY,
  })
  expect(result.stats).toMatchObject({ softTrimmed: 1, hardCleared: 1 })
})

test('a summary draws on the call that the result answers', () => {
  // No user message means no history. The ids meet because "1|item" is cut to "1", and the empty
  // tool name falls back to the call's.
  const messages = [
    answer(call('1|item', 'web_fetch', { options: { paths: ['a'] } })),
    toolResult('1', textOf(3000), { toolName: '' }),
  ]
  const text = resultTexts(pruneToolResults(messages, undefined, 0, 10).messages)['1']
  expect(text).toContain('\n工具: web_fetch\n')
  expect(text).toContain('\n回读策略: ')
})

import { afterEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { answer, call, systemPrompt, textOf, toolResult, user } from '#test/support/transcript.ts'
import type { ModelConfig } from '#types/config.ts'
import {
  estimateMessagesTokens,
  estimateTextTokens,
  estimateTokens,
  getContextStats,
  getContextWindowTokens,
  isContextNearLimit,
} from './token-estimator.ts'

// Puts `getInstance` and `console.warn` back, so that one test's configuration can't reach the
// next.
afterEach(() => vi.restoreAllMocks())

function configureModel(config: Partial<ModelConfig>) {
  const store = { getModelConfig: () => config } as unknown as SystemConfigStore
  vi.spyOn(SystemConfigStore, 'getInstance').mockReturnValue(store)
}

// A wide character weighs 1.5 and the rest a quarter, rounded up once at the end: 汉字abc gives 3 +
// 0.75, hence 4. The emoji is two UTF-16 units that don't count as wide, so 0.5 becomes 1.
test.each([
  ['', 0],
  ['abc', 1],
  ['汉字', 3],
  ['汉字abc', 4],
  ['😀', 1],
  ['，', 2],
  ['。', 1],
  ['かア한', 5],
])('the text %j is estimated at %i tokens', (text, tokens) => {
  expect(estimateTextTokens(text)).toBe(tokens)
})

test('messages are estimated by their parts', () => {
  const image = { type: 'image' as const, data: 'x'.repeat(100_000), mimeType: 'image/png' }
  const messages = [
    systemPrompt(textOf(1000)),
    { ...user(''), content: [{ type: 'text' as const, text: 'abcdefgh' }, image, image] },
    answer('abcd', { type: 'thinking', thinking: textOf(3) }, call('1'), call('2', 'read', { path: '汉字' })),
    toolResult('1', 'abcd', { content: [{ type: 'text', text: 'abcd' }, image] }),
  ]
  // The last call's arguments become `{"path":"汉字"}`: 11 narrow characters and 2 wide ones give
  // 2.75 + 3, hence 6.
  expect(messages.map(estimateTokens)).toEqual([64, 4002, 1 + 3 + 1 + 6, 2001])
  expect(estimateMessagesTokens(messages)).toBe(64 + 4002 + 11 + 2001)
  expect(estimateMessagesTokens()).toBe(0)
})

test('the configured window counts for the configured model only', () => {
  configureModel({ modelId: 'my-model', contextWindow: 64_000 })
  expect(getContextWindowTokens('my-model')).toBe(64_000)
  expect(getContextWindowTokens('claude-opus-5')).toBe(200_000)
  // Without a model id the default is answered before the store is asked.
  expect(getContextWindowTokens('')).toBe(32_000)
})

test('a configuration that cannot be read leaves the catalogue', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(SystemConfigStore, 'getInstance').mockImplementation(() => {
    throw new Error('locked')
  })
  expect(getContextWindowTokens('claude-opus-5')).toBe(200_000)
  expect(warn).toHaveBeenCalledOnce()
})

test('the use of the window never leaves a negative rest', () => {
  configureModel({ modelId: 'small', contextWindow: 1000 })
  const messages = [user(textOf(700)), user(textOf(505))]
  // Exactly 700 of 1000 already counts as near, because the threshold of 0.7 is inclusive.
  expect(isContextNearLimit(messages.slice(0, 1), 'small')).toBe(true)
  expect(getContextStats(messages, 'small')).toEqual({
    totalTokens: 1205,
    contextWindow: 1000,
    usageRatio: 1.205,
    usagePercent: 121,
    remainingTokens: 0,
    messageCount: 2,
  })
})

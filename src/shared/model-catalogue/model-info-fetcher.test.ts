/*
 * Fixes which row of the facts wins when an id matches several, and which defaults apply when none
 * matches.
 */
import { expect, test } from 'vitest'
import { getContextWindowFromModelId, getMaxTokensFromModelId } from './model-info-fetcher.ts'

test.each([
  ['Claude-3-5-Sonnet', 200_000, 8192],
  ['claude-3-opus', 200_000, 128_000],
  ['claude-haiku-4-5-20251001', 200_000, 64_000],
  ['claude-opus-4-1', 200_000, 32_000],
  ['claude-sonnet-4-6', 200_000, 128_000],
  ['anthropic/sonnet-4-of-claude-3-5', 200_000, 128_000],
  ['grok-4.6', 300_000, 128_000],
  ['o3-mini', 160_000, 100_000],
  ['openai/o1', 160_000, 100_000],
  ['foo1', 160_000, 32_000],
  ['gpt-4o-mini', 128_000, 16_384],
  ['gpt-4-turbo', 128_000, 4096],
  ['gpt-6-astra', 300_000, 128_000],
  ['qwen3-coder-plus', 262_000, 32_768],
  ['qwen3.6-flash', 250_000, 32_768],
  ['deepseek-reasoner', 164_000, 8192],
  ['deepseek-v4-pro', 500_000, 64_000],
  ['gemini-3.7-flash', 500_000, 65_536],
  ['gemini-2.5-pro', 500_000, 65_536],
  ['gemini-1.5-flash', 500_000, 8192],
  ['mimo-v2-pro', 500_000, 128_000],
  ['mimo-v2', 262_000, 128_000],
  ['hunyuan-turbo', 160_000, 32_768],
  ['', 160_000, 32_000],
])('%s has a window of %i and answers of up to %i tokens', (modelId, contextWindow, maxTokens) => {
  expect(getContextWindowFromModelId(modelId)).toBe(contextWindow)
  // The window matters only where no row holds a limit: `foo1` gets half of 160,000, capped at
  // 32,000, while `hunyuan-turbo` has the unknown window but its own limit.
  expect(getMaxTokensFromModelId(modelId, contextWindow)).toBe(maxTokens)
})

test('the output limit of an unknown model follows its context window', () => {
  // Half of 8193 is 4096.5, and the fraction is cut off.
  expect(getMaxTokensFromModelId('mystery', 8193)).toBe(4096)
  expect(getMaxTokensFromModelId('mystery')).toBe(16_000)
  // Zero counts as no window given, not as room for nothing.
  expect(getMaxTokensFromModelId('mystery', 0)).toBe(16_000)
})

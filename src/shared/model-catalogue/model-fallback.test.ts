/*
 * Shows that ids are matched trimmed and in lower case, while an id without a substitute comes
 * back untouched.
 */
import { expect, test } from 'vitest'
import { getFallbackModelId } from './model-fallback.ts'

test.each([
  [' GPT-5.5 ', 'gpt-5.6-terra'],
  ['Claude-Opus-5', 'claude-sonnet-5'],
  ['gpt-5.5-mini', 'gpt-5.5-mini'],
  [' Qwen-Plus ', ' Qwen-Plus '],
])('one-shot calls for %j ask %j', (modelId, fallbackId) => {
  expect(getFallbackModelId(modelId)).toBe(fallbackId)
})

/*
 * Compares the facts told by model ids with the lists of the model library, so that a pattern that
 * catches too much or too little shows up with the id of the model concerned.
 */
import { ANTHROPIC_MODELS } from '@earendil-works/pi-ai/providers/anthropic.models'
import { DEEPSEEK_MODELS } from '@earendil-works/pi-ai/providers/deepseek.models'
import { GOOGLE_MODELS } from '@earendil-works/pi-ai/providers/google.models'
import { MINIMAX_MODELS } from '@earendil-works/pi-ai/providers/minimax.models'
import { MOONSHOTAI_MODELS } from '@earendil-works/pi-ai/providers/moonshotai.models'
import { OPENAI_MODELS } from '@earendil-works/pi-ai/providers/openai.models'
import { XAI_MODELS } from '@earendil-works/pi-ai/providers/xai.models'
import { XIAOMI_MODELS } from '@earendil-works/pi-ai/providers/xiaomi.models'
import { ZAI_MODELS } from '@earendil-works/pi-ai/providers/zai.models'
import { expect, test } from 'vitest'
import { findModelFact } from './model-facts.ts'
import { getMaxTokensFromModelId } from './model-info-fetcher.ts'

// The model library's lists are made from what the services themselves report.

test('no model is asked for longer answers than it gives', () => {
  const models = [
    ANTHROPIC_MODELS,
    OPENAI_MODELS,
    GOOGLE_MODELS,
    DEEPSEEK_MODELS,
    XAI_MODELS,
    MOONSHOTAI_MODELS,
    MINIMAX_MODELS,
    XIAOMI_MODELS,
    ZAI_MODELS,
  ].flatMap((list) => Object.values<{ id: string; maxTokens: number }>(list))
  // No context window is passed, so an id without a row of its own counts with the flat 16,000
  // tokens. A limit below the listed one passes.
  const tooLong = models.filter(({ id, maxTokens }) => getMaxTokensFromModelId(id) > maxTokens)
  expect(tooLong.map(({ id }) => id)).toEqual([])
})

interface ClaudeModel {
  id: string
  compat?: { forceAdaptiveThinking?: boolean; supportsTemperature?: boolean }
}

test('Claude models think and take temperatures as they can', () => {
  for (const { id, compat } of Object.values<ClaudeModel>(ANTHROPIC_MODELS)) {
    // The id stands in both pairs so that a soft failure names its model. The fact is true or
    // undefined, so a listed `false` would not match.
    expect.soft([id, findModelFact(id, 'adaptiveThinking')]).toEqual([id, compat?.forceAdaptiveThinking])
    // Checked in one direction: a fixed temperature that the list doesn't mention passes.
    if (compat?.supportsTemperature !== false) continue
    expect.soft([id, findModelFact(id, 'fixedTemperature')]).toEqual([id, true])
  }
})

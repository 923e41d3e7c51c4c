import { findModelFact } from './model-facts.ts'

const UNKNOWN_MODEL_CONTEXT_WINDOW = 160_000
const UNKNOWN_MODEL_OUTPUT_LIMIT = 16_000
const MAX_UNKNOWN_MODEL_OUTPUT_LIMIT = 32_000

/** The context window in tokens. */
export function getContextWindowFromModelId(modelId: string): number {
  return findModelFact(modelId, 'contextWindow') ?? UNKNOWN_MODEL_CONTEXT_WINDOW
}

/** How many tokens one answer may have. The context window counts only for models that aren't known. */
export function getMaxTokensFromModelId(modelId: string, contextWindow?: number): number {
  const limit = findModelFact(modelId, 'maxTokens')
  if (limit !== undefined) return limit
  return contextWindow
    ? Math.min(Math.trunc(contextWindow / 2), MAX_UNKNOWN_MODEL_OUTPUT_LIMIT)
    : UNKNOWN_MODEL_OUTPUT_LIMIT
}

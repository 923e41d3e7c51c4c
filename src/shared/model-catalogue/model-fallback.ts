import { findModelFact } from './model-facts.ts'

/** The model that one-shot calls ask in place of the given one. */
export function getFallbackModelId(modelId: string): string {
  return findModelFact(modelId, 'oneShotModelId') ?? modelId
}

import { findModelFact } from './model-facts.ts'

/** Takes the place of the provider's default instructions. The system prompt travels in the input. */
export const BASE_RESPONSES_INSTRUCTIONS =
  '你是 Korvane，一个全能 AI 助手。\nYou are Korvane, an all-purpose AI assistant.'

export function getGptResponsesInstructions(modelId: string): string | undefined {
  return findModelFact(modelId, 'makersInstructions') ? BASE_RESPONSES_INSTRUCTIONS : undefined
}

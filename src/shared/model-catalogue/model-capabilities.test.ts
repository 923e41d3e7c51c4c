/*
 * Tabulates which combinations of API type, model, provider and base URL are reported as taking
 * images besides text.
 */
import { expect, test } from 'vitest'
import { getModelInputCapabilities, type ModelInputParams } from './model-capabilities.ts'

const apiType = 'openai-completions'

// The first three rows need no known model, as their API type decides. With `openai-completions`
// the model name may not suffice: `deepseek-chat` and `grok-4.6` also need a matching provider or
// base URL, whereas `gpt-4.1-mini` passes alone.
test.each<[ModelInputParams, boolean]>([
  [{ apiType: 'anthropic-messages', modelId: 'anything' }, true],
  [{ apiType: 'OpenAI-Responses' }, true],
  [{ apiType: 'google-generative-ai' }, true],
  [{ modelId: 'gpt-5' }, false],
  [{ apiType, modelId: 'deepseek-v4-pro', providerType: 'korvane' }, true],
  [{ apiType, modelId: 'deepseek-reasoner', providerType: 'korvane' }, false],
  [{ apiType, modelId: 'deepseek-chat', baseUrl: 'https://api.example.com/v1' }, false],
  [{ apiType, modelId: 'DeepSeek-Chat', baseUrl: 'https://api.example.com/DeepSeek/v1' }, true],
  [{ apiType, modelId: 'gemini-3.7-flash', providerType: 'korvane-gemini' }, true],
  [{ apiType, modelId: 'gemini-3.7-flash', providerType: 'korvane' }, false],
  [{ apiType, modelId: 'grok-4.6', baseUrl: 'https://example.com/spacex/v1' }, true],
  [{ apiType, modelId: 'grok-4.6' }, false],
  [{ apiType, modelId: 'gpt-4.1-mini' }, true],
  [{ apiType, modelId: 'o1' }, true],
  [{ apiType, modelId: 'gpt-4-turbo' }, false],
  [{ apiType, modelId: 'qwen-vl-max' }, true],
  [{ apiType, modelId: 'qwen3-coder-plus' }, false],
])('%o takes images: %s', (params, takesImages) => {
  // `toEqual` compares arrays in order, so `text` has to come first.
  expect(getModelInputCapabilities(params)).toEqual(takesImages ? ['text', 'image'] : ['text'])
})

import type { RuntimeModel } from '#main/agent-loop/contract.ts'

/** A model whose requests go nowhere unless `fields` give it a `baseUrl`. */
export function createRuntimeModel(fields: Partial<RuntimeModel> = {}): RuntimeModel {
  return {
    id: 'test-model',
    name: 'Test',
    provider: 'custom',
    api: 'openai-completions',
    baseUrl: 'https://models.example/v1',
    input: ['text'],
    reasoning: true,
    contextWindow: 100_000,
    maxTokens: 8000,
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    headers: {},
    ...fields,
  }
}

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import type { ModelApiType, ModelConfig } from '#types/config.ts'
import { buildInitialRuntimeModel, updateRuntimeModelConfig } from './model.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

const ACTIVE: ModelConfig = {
  providerType: 'korvane',
  providerId: 'deepseek',
  providerName: 'DeepSeek',
  baseUrl: 'https://example.com/v1',
  modelId: 'deepseek-chat',
  apiType: 'openai-completions',
  apiKey: 'active-key',
  contextWindow: 64_000,
}

const build = (modelConfigOverride?: Partial<ModelConfig>) =>
  buildInitialRuntimeModel({
    workspaceDir: '/work',
    sessionId: '',
    modelConfigOverride: modelConfigOverride as ModelConfig | undefined,
  })

test('a tab needs an active configuration, even with a complete profile of its own', () => {
  vi.stubEnv('AI_API_KEY', undefined)
  expect(() => build(ACTIVE)).toThrow('模型未配置，请在系统设置中配置 AI 模型')
})

describe('with an active configuration', () => {
  beforeEach(() => SystemConfigStore.getInstance().saveModelConfig(ACTIVE))

  test("the tab's profile is laid over it", () => {
    const { config, runtimeConfig } = build({ modelId: 'qwen3.6-plus', apiKey: '' })
    expect(runtimeConfig).toMatchObject({ workspaceDir: '/work', sessionId: 'default', apiKey: 'active-key' })
    expect(config).toMatchObject({ modelId: 'qwen3.6-plus', modelName: 'qwen3.6-plus' })
    expect(runtimeConfig.providerType).toBe('korvane')
    expect(build({ providerId: 'custom' }).runtimeConfig.providerType).toBe('custom')
  })

  test('its limits hold for its own model only; the catalogue knows the others', () => {
    const limits = (profile?: Partial<ModelConfig>) => {
      const { contextWindow, maxTokens } = build(profile).runtimeConfig.model
      return [contextWindow, maxTokens]
    }
    expect(limits()).toEqual([64_000, 8192])
    expect(limits({ modelId: 'deepseek-chat', contextWindow: 0, maxTokens: 500 })).toEqual([64_000, 500])
    expect(limits({ modelId: 'qwen3.6-plus' })).toEqual([256_000, 32_768])
  })

  test('a model change keeps what the new profile leaves open, but no limits', () => {
    const { config } = build()
    const profile = { modelId: 'deepseek-chat', baseUrl: '', apiKey: 'new-key' } as ModelConfig
    const { model, apiKey } = updateRuntimeModelConfig({ config, modelConfigOverride: profile })
    expect(apiKey).toBe('new-key')
    expect(model).toMatchObject({
      baseUrl: ACTIVE.baseUrl,
      api: 'openai-completions',
      contextWindow: 164_000,
    })
    expect(config.apiKey).toBe('new-key')
  })

  test.each<[string, string, object | undefined]>([
    [
      'openai-completions',
      'claude-opus-4-6',
      { cacheControlFormat: 'anthropic', supportsLongCacheRetention: false, supportsDeveloperRole: false },
    ],
    ['openai-responses', 'gpt-5', { supportsLongCacheRetention: false }],
    [
      'anthropic-messages',
      'claude-opus-4-6',
      { cacheControlFormat: 'anthropic', supportsLongCacheRetention: false, forceAdaptiveThinking: true },
    ],
    [
      'anthropic-messages',
      'claude-opus-4-6-20260101',
      { cacheControlFormat: 'anthropic', supportsLongCacheRetention: false },
    ],
    ['google-generative-ai', 'gemini-3', undefined],
  ])('%s with %s', (apiType, modelId, compat) => {
    const { model } = build({ apiType: apiType as ModelApiType, modelId }).runtimeConfig
    expect(model).toMatchObject({ api: apiType, reasoning: true })
    expect(model.compat).toEqual(compat)
    expect(model.headers['user-agent']).toMatch(/^korvane\/\d/)
  })

  test('an unknown wire format is taken for chat completions without images', () => {
    const { model } = build({ apiType: 'toString' as ModelApiType, modelId: 'gpt-5' }).runtimeConfig
    expect(model).toMatchObject({ api: 'openai-completions', input: ['text'] })
  })
})

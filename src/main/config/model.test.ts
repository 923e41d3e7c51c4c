/*
 * Follows `getConfig` through its sources: the stored configuration, then the environment, then an
 * error. The `AI_` variables are cleared before each test, so that those of the machine can't
 * change the outcome.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { getConfig, hasConfig } from './model.ts'

provideTemporaryHome()

beforeEach(() => {
  for (const name of ['API_KEY', 'BASE_URL', 'MODEL_ID', 'MODEL_NAME', 'API_TYPE', 'PROVIDER_NAME']) {
    vi.stubEnv(`AI_${name}`, undefined)
  }
})

test('the environment serves where the stored configuration is incomplete', () => {
  const config = {
    providerType: 'custom',
    providerId: 'own',
    providerName: 'Own',
    baseUrl: 'https://own.test/v1',
    modelId: 'glm-5.1',
    apiKey: '',
  }
  SystemConfigStore.getInstance().saveModelConfig(config)
  expect(getConfig).toThrow('模型未配置，请在系统设置中配置 AI 模型')
  expect(hasConfig()).toBe(false)

  vi.stubEnv('AI_API_KEY', 'key-environment')
  vi.stubEnv('AI_BASE_URL', 'https://environment.test')
  vi.stubEnv('AI_MODEL_ID', 'other')
  vi.stubEnv('AI_MODEL_NAME', 'Other')
  // The environment replaces the stored configuration as a whole: the stored provider name `Own`
  // isn't mixed in, and the unset variable gives an empty one.
  expect(getConfig()).toMatchObject({ apiKey: 'key-environment', modelName: 'Other', providerName: '' })

  SystemConfigStore.getInstance().saveModelConfig({ ...config, apiKey: 'key' })
  // The provider name is the stored id `own`, and the model id serves as the model's name.
  expect(getConfig()).toEqual({
    apiKey: 'key',
    baseUrl: 'https://own.test/v1',
    modelId: 'glm-5.1',
    modelName: 'glm-5.1',
    providerName: 'own',
    apiType: 'openai-completions',
  })
})

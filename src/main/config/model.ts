/*
 * Takes the active model configuration from the store or else from the `AI_` variables, whole from
 * one source and never merged field by field. A store that can't be read counts as having none, so
 * the environment still gets its turn. `getConfig` throws when the environment is incomplete too,
 * while `hasConfig` answers with a boolean.
 */
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelApiType } from '#types/config.ts'

/** The active model configuration as the runtime and the one-shot model client read it. */
export interface ActiveModelConfig {
  apiKey: string
  baseUrl: string
  modelId: string
  modelName: string
  providerName: string
  apiType: ModelApiType
}

const logger = createLogger('Config')

/** The model configuration in force. The environment fills in where the stored one is incomplete. */
export function getConfig(): ActiveModelConfig {
  return getStoredConfig() ?? getEnvironmentConfig()
}

function getStoredConfig(): ActiveModelConfig | undefined {
  try {
    const config = SystemConfigStore.getInstance().getModelConfig()
    // An empty string counts as missing, so a configuration saved without a key falls through to
    // the environment.
    if (!config?.apiKey || !config.baseUrl || !config.modelId) return undefined
    const { apiKey, baseUrl, modelId, providerId, apiType } = config
    return { apiKey, baseUrl, modelId, modelName: modelId, providerName: providerId, apiType }
  } catch (error) {
    logger.warn('❌ 从数据库读取配置失败:', error)
    return undefined
  }
}

function getEnvironmentConfig(): ActiveModelConfig {
  const { AI_API_KEY, AI_BASE_URL, AI_MODEL_ID, AI_MODEL_NAME, AI_PROVIDER_NAME, AI_API_TYPE } = process.env
  if (!AI_API_KEY || !AI_BASE_URL || !AI_MODEL_ID) {
    logger.error('❌ 模型未配置')
    throw new Error('模型未配置，请在系统设置中配置 AI 模型')
  }
  return {
    apiKey: AI_API_KEY,
    baseUrl: AI_BASE_URL,
    modelId: AI_MODEL_ID,
    modelName: AI_MODEL_NAME ?? '',
    providerName: AI_PROVIDER_NAME ?? '',
    apiType: (AI_API_TYPE as ModelApiType | undefined) || 'openai-completions',
  }
}

export function hasConfig(): boolean {
  try {
    if (SystemConfigStore.getInstance().getModelConfig()?.apiKey) return true
  } catch (error) {
    // The error is only logged, and the variables below then decide the answer.
    logger.error('检查数据库配置失败:', error)
  }
  const { AI_API_KEY, AI_BASE_URL, AI_MODEL_ID } = process.env
  return Boolean(AI_API_KEY && AI_BASE_URL && AI_MODEL_ID)
}

/*
 * Reads `process.env` anew on every call and keeps nothing, so any remembering of the result is up
 * to the caller.
 */
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelApiType, ModelConfig } from '#types/config.ts'

const logger = createLogger('ModelConfig')

/** The model that the `AI_*` variables name, for installations without stored settings. */
export function getEnvironmentModelConfig(): ModelConfig | null {
  const { AI_API_KEY, AI_BASE_URL, AI_MODEL_ID, AI_API_TYPE, AI_PROVIDER_NAME } = process.env
  // An empty variable counts as missing: key, address and model id must all have text, while the
  // other two have fallbacks.
  if (!AI_API_KEY || !AI_BASE_URL || !AI_MODEL_ID) return null
  logger.info('使用环境变量中的模型配置（数据库中无配置）')
  const provider = AI_API_TYPE === 'anthropic-messages' ? 'anthropic' : 'custom'
  return {
    providerType: provider,
    providerId: provider,
    providerName: AI_PROVIDER_NAME || '自定义',
    baseUrl: AI_BASE_URL,
    modelId: AI_MODEL_ID,
    apiType: (AI_API_TYPE as ModelApiType | undefined) || 'openai-completions',
    apiKey: AI_API_KEY,
  }
}

import type { RuntimeModel, RuntimeModelCompat } from '#main/agent-loop/contract.ts'
import type { ActiveModelConfig } from '#main/config/model.ts'
import { getConfig } from '#main/config/model.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { KORVANE_USER_AGENT } from '#shared/constants/app-info.ts'
import { getModelInputCapabilities } from '#shared/model-catalogue/model-capabilities.ts'
import { findModelFact } from '#shared/model-catalogue/model-facts.ts'
import {
  getContextWindowFromModelId,
  getMaxTokensFromModelId,
} from '#shared/model-catalogue/model-info-fetcher.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelApiType, ModelConfig } from '#types/config.ts'
import type { RuntimeConfig } from './contract.ts'

const logger = createLogger('AgentRuntime')

/** Long cache retention costs extra, and many endpoints for chat completions know no `developer` role. */
const MODEL_COMPAT: Record<ModelApiType, RuntimeModelCompat | undefined> = {
  'anthropic-messages': { cacheControlFormat: 'anthropic', supportsLongCacheRetention: false },
  'openai-responses': { supportsLongCacheRetention: false },
  'openai-completions': {
    cacheControlFormat: 'anthropic',
    supportsLongCacheRetention: false,
    supportsDeveloperRole: false,
  },
  'google-generative-ai': undefined,
}

interface Limits {
  contextWindow: number
  maxTokens: number
}

/** The active model configuration with the tab's own profile laid over it. Fails when no model is configured. */
export function buildInitialRuntimeModel({
  workspaceDir,
  sessionId,
  modelConfigOverride,
}: {
  workspaceDir: string
  sessionId: string
  modelConfigOverride?: ModelConfig
}): { config: ActiveModelConfig; runtimeConfig: RuntimeConfig } {
  const config = getConfig()
  const activeConfig = getGlobalModelConfig()
  const providerId = modelConfigOverride?.providerId
  if (modelConfigOverride) {
    applyModelConfigOverride(config, modelConfigOverride)
    logger.info(`🔧 使用智能体级模型覆盖: modelId=${config.modelId}, providerId=${providerId || '(未设置)'}`)
  }

  const providerType = providerId || activeConfig?.providerType || ''
  const source = providerId ? '智能体覆盖' : '全局配置'
  logger.info(`🏷️  effectiveProviderType=${providerType || '(空)'} 来源=${source}, modelId=${config.modelId}`)

  // The active configuration's limits say nothing about another model.
  const modelId = modelConfigOverride?.modelId
  const isActiveModel = !modelId || modelId === activeConfig?.modelId
  const limits = resolveLimits(config.modelId, modelConfigOverride, isActiveModel ? activeConfig : undefined)
  const model = buildModel(config, providerType, limits)
  const { apiKey } = config
  return {
    config,
    runtimeConfig: { workspaceDir, sessionId: sessionId || MAIN_TAB_ID, model, apiKey, providerType },
  }
}

/** Lays the profile over the runtime's `config`, in place. What it leaves open keeps its present value. */
export function updateRuntimeModelConfig({
  config,
  modelConfigOverride,
}: {
  config: ActiveModelConfig
  modelConfigOverride: ModelConfig
}): Pick<RuntimeConfig, 'model' | 'apiKey' | 'providerType'> {
  applyModelConfigOverride(config, modelConfigOverride)
  const providerType = modelConfigOverride.providerId || getGlobalModelConfig()?.providerType || ''
  const model = buildModel(config, providerType, resolveLimits(config.modelId, modelConfigOverride))
  return { model, apiKey: config.apiKey, providerType }
}

function getGlobalModelConfig(): ModelConfig | undefined {
  try {
    return SystemConfigStore.getInstance().getModelConfig() ?? undefined
  } catch (error) {
    logger.warn('⚠️ 从数据库获取上下文窗口失败,将使用推断值', error)
    return undefined
  }
}

function applyModelConfigOverride(config: ActiveModelConfig, profile: ModelConfig): void {
  config.modelName = profile.modelId || config.modelName
  config.modelId = profile.modelId || config.modelId
  config.providerName = profile.providerId || config.providerName
  config.baseUrl = profile.baseUrl || config.baseUrl
  config.apiKey = profile.apiKey || config.apiKey
  config.apiType = profile.apiType || config.apiType
}

/** From the first configuration that gives a limit, else from the model catalogue. */
function resolveLimits(modelId: string, ...sources: (ModelConfig | undefined)[]): Limits {
  const find = (name: keyof Limits) => sources.find((source) => source?.[name])?.[name]
  const contextWindow = find('contextWindow') ?? getContextWindowFromModelId(modelId)
  return { contextWindow, maxTokens: find('maxTokens') ?? getMaxTokensFromModelId(modelId, contextWindow) }
}

function buildModel(config: ActiveModelConfig, providerType: string, limits: Limits): RuntimeModel {
  const { modelId, apiType, baseUrl } = config
  const input = getModelInputCapabilities({ apiType, modelId, providerType, baseUrl })
  logger.info(`🖼️ 模型输入能力: ${modelId} (${apiType}) → ${input.join(',')}`)

  const api = Object.hasOwn(MODEL_COMPAT, apiType) ? apiType : 'openai-completions'
  let compat = MODEL_COMPAT[api]
  if (api === 'anthropic-messages' && findModelFact(modelId, 'adaptiveThinking')) {
    logger.info(`🧠 Claude 自适应思考已开启: modelId=${modelId}`)
    compat = { ...compat, forceAdaptiveThinking: true }
  }
  return {
    id: modelId,
    name: config.modelName,
    provider: config.providerName,
    api,
    baseUrl,
    input,
    reasoning: !findModelFact(modelId, 'neverThinks'),
    ...limits,
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    headers: { 'user-agent': KORVANE_USER_AGENT },
    ...(compat && { compat }),
  }
}

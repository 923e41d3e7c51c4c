import type { ActiveModelConfig } from '#main/config/model.ts'
import { getConfig } from '#main/config/model.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { checkModelQuotaForConfig } from '#main/model-quota/model-quota-guard.ts'
import { isUrlOnDomain, KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getFallbackModelId } from '#shared/model-catalogue/model-fallback.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { stripThinkTags } from '#shared/utils/think-tags.ts'
import type { ModelApiType, ModelConfigProfile } from '#types/config.ts'
import { type AiUsage, isAnswerCutOff, readAnswerUsage } from './ai-client-answer.ts'
import { sendUntilAnswered, throwIfStopped } from './ai-client-attempts.ts'
import { type AiMessage, type AiRequest, countCharacters } from './ai-client-request.ts'
import { recordAiUsage } from './ai-client-usage.ts'

const logger = createLogger('AI Client')

/** What is left out comes from the tab's model profile, or from the active model configuration. */
export interface AiCallOptions {
  /** The calling tab's id. */
  sessionId?: string
  model?: string
  /** The model under which quota and usage are counted, when another one answers in its place. */
  billingModel?: string
  apiKey?: string
  baseUrl?: string
  apiType?: ModelApiType
  temperature?: number
  maxTokens?: number
  /** Only the hosted gateway is told. */
  reasoningEffort?: string
  /** Milliseconds for the whole call, with all attempts and the waits between them. */
  timeout?: number
  signal?: AbortSignal
}

export interface AiCallResult {
  content: string
  /** An output limit ended it too early. */
  isCutOff: boolean
  usage: AiUsage
}

/** Makes one model request outside any agent and gives the whole answer. Fails with a text for the user. */
export async function callAI(
  messages: AiMessage[],
  options: AiCallOptions = {},
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): Promise<AiCallResult> {
  const { apiKey, ...config } = resolveModelConfig(options)
  const { signal, timeout, temperature, maxTokens } = options
  if (signal) throwIfStopped(signal)
  if (!apiKey) throw new Error('AI API Key 未配置，请在系统设置中配置 AI 模型')
  const timeLimit = timeout === undefined ? undefined : AbortSignal.timeout(timeout)
  const stop = AbortSignal.any([signal, timeLimit].filter((source) => source !== undefined))

  const isHosted = isKorvaneGatewayUrl(config.baseUrl, gatewayOrigin)
  const route = isHosted && isTextOnly(messages) ? getGatewayTextRoute(gatewayOrigin) : config
  const { baseUrl, apiType } = route
  if (route !== config) logger.info(`🔀 纯文本请求: ${config.baseUrl} → ${baseUrl}, model=${route.modelId}`)

  const billedModelId = options.billingModel || config.modelId
  const quota = await checkModelQuotaForConfig({ apiKey, baseUrl, modelId: billedModelId }, gatewayOrigin)
  if (quota.status === 'denied') throw new Error(quota.message)
  if (quota.status === 'unavailable') throw new Error(`服务器配额查询失败，请稍后重试：${quota.error}`)

  const request: AiRequest = {
    apiType,
    baseUrl,
    apiKey,
    modelId: getFallbackModelId(route.modelId),
    messages,
    temperature,
    maxTokens,
    reasoningEffort: isHosted ? options.reasoningEffort || 'none' : undefined,
  }
  const { answer, text } = await sendUntilAnswered(request, stop)
  const content = stripThinkTags(text)
  const usage = readAnswerUsage(answer, apiType)
  const characters = { inputCharacters: countCharacters(messages), outputCharacters: content.length }
  await recordAiUsage({ apiKey, baseUrl, billedModelId, usage, ...characters }, gatewayOrigin)
  return { content, isCutOff: isAnswerCutOff(answer), usage }
}

type CallConfig = Pick<ActiveModelConfig, 'apiKey' | 'baseUrl' | 'modelId' | 'apiType'>

function resolveModelConfig(options: AiCallOptions): CallConfig {
  let config: ActiveModelConfig
  try {
    config = getConfig()
  } catch (error) {
    logger.error(`❌ ${getErrorMessage(error)}`)
    throw new Error('模型未配置，请在系统设置中配置 AI 模型后再使用')
  }
  const profile = getTabProfile(options.sessionId)
  return {
    // Callers may give an empty key or address, to have no other one used.
    apiKey: options.apiKey ?? (profile?.apiKey || config.apiKey),
    baseUrl: options.baseUrl ?? (profile?.baseUrl || config.baseUrl),
    modelId: options.model || profile?.modelId || config.modelId,
    apiType: options.apiType || profile?.apiType || config.apiType,
  }
}

/** The main tab always uses the active configuration. */
function getTabProfile(tabId: string | undefined): ModelConfigProfile | null {
  if (!tabId || tabId === MAIN_TAB_ID) return null
  try {
    const store = SystemConfigStore.getInstance()
    return store.getModelConfigProfile(store.getTabConfig(tabId)?.selectedModelConfigId)
  } catch {
    return null
  }
}

export function isKorvaneGatewayUrl(baseUrl: string, gatewayOrigin = KORVANE_GATEWAY_ORIGIN): boolean {
  const domain = new URL(gatewayOrigin).hostname
  return URL.canParse(baseUrl) ? isUrlOnDomain(baseUrl, domain) : baseUrl.toLowerCase().includes(domain)
}

/** The hosted gateway answers requests of text alone with one model, whichever was asked for. */
function getGatewayTextRoute(gatewayOrigin: string): Omit<CallConfig, 'apiKey'> {
  return { baseUrl: `${gatewayOrigin}/deepseek/v1`, modelId: 'deepseek-flash', apiType: 'openai-completions' }
}

function isTextOnly(messages: AiMessage[]): boolean {
  return messages.every(
    ({ content }) => typeof content === 'string' || content.every(({ type }) => type === 'text'),
  )
}

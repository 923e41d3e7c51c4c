import type { RuntimeModel } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { findModelFact } from '#shared/model-catalogue/model-facts.ts'
import { BASE_RESPONSES_INSTRUCTIONS } from '#shared/model-catalogue/openai-responses-instructions.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('onPayload')

export type RequestPayload = Record<string, unknown>

export function adjustResponsesPayload(payload: RequestPayload, model: RuntimeModel): void {
  if (!findModelFact(String(payload.model || model.id), 'reasoningField')) delete payload.reasoning
  payload.instructions = BASE_RESPONSES_INSTRUCTIONS
}

/** The service refuses to think within fewer tokens. */
const LEAST_THINKING = 1024

/** Lets the model answer at once where the output limit leaves no room to think. Answers whether it does. */
export function dropShortThinking(payload: RequestPayload): boolean {
  const { thinking, max_tokens: limit } = payload as {
    thinking?: { budget_tokens?: number }
    max_tokens: number
  }
  const budget = thinking?.budget_tokens
  if (budget === undefined || (budget >= LEAST_THINKING && budget < limit)) return false
  delete payload.thinking
  return true
}

/** Tells the hosted gateway which upstream providers to try. Answers whether the payload was changed. */
export function addProviderRouting(payload: RequestPayload): boolean {
  const modelId = String(payload.model ?? '')
  const store = SystemConfigStore.getInstance()
  const routing = store.getModelProviderRouting(modelId) ?? store.getDefaultModelProviderRouting(modelId)
  if (!routing) {
    logger.info(`未找到 provider routing, 模型: ${modelId}`)
    return false
  }
  if (payload.provider !== undefined || !routing.providerOrder) return false

  const order = routing.providerOrder
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)
  if (order.length === 0) {
    logger.warn(`provider routing 为空, 模型: ${modelId}`)
    return false
  }
  payload.provider = { order, allow_fallbacks: routing.allowFallbacks }
  logger.info(
    `✅ 已注入 provider routing: ${order.join(',')}, fallbacks: ${routing.allowFallbacks}, 模型: ${modelId}`,
  )
  return true
}

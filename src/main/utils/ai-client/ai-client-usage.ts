/*
 * Adds the token usage of an answered call to the counters in the configuration database. A call
 * billed by the server first refreshes the quota and is then counted by its reported total alone;
 * any other call uses the reported numbers or an estimate from the characters. The total is split
 * by two weights into input and output before it is stored.
 */
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { recordTokenUsage, splitTokenUsageTotal } from '#main/database/usage-counters.ts'
import { refreshModelQuotaAfterServerBilling } from '#main/model-quota/model-quota-refresh.ts'
import { shouldUseServerBilling } from '#main/model-quota/server-billing.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AiUsage } from './ai-client-answer.ts'

const logger = createLogger('AI Client')

export interface AnsweredCall {
  apiKey: string
  baseUrl: string
  /** The model under which the usage is counted. */
  billedModelId: string
  inputCharacters: number
  outputCharacters: number
  usage: AiUsage
}

/** Counts the tokens of one answer. Never fails: the answer is worth more than its count. */
export async function recordAiUsage(call: AnsweredCall, gatewayOrigin: string): Promise<void> {
  const { apiKey, baseUrl, billedModelId } = call
  try {
    const store = SystemConfigStore.getInstance()
    // The quota check lets no other request to the hosted gateway pass.
    const isServerBilled = shouldUseServerBilling(billedModelId, baseUrl, gatewayOrigin)
    // A failure here lands in the catch below, so the call is then not counted either.
    if (isServerBilled) await refreshModelQuotaAfterServerBilling(store, apiKey, undefined, gatewayOrigin)

    const { total, inputWeight, outputWeight, source } = isServerBilled
      ? measureServerBilled(call)
      : measure(call)
    // A server-billed answer without a reported total gives 0 and writes nothing.
    if (total > 0) {
      const { input, output } = splitTokenUsageTotal(total, inputWeight, outputWeight)
      recordTokenUsage(store.getDb(), `${billedModelId}:tokens`, input, output)
    }
    logger.info(
      `📊 工具模型用量已记录: input=${inputWeight}, output=${outputWeight}, total=${total}, 来源=${source}, 模型=${billedModelId}`,
    )
  } catch (error) {
    logger.warn('⚠️ 工具模型用量记录失败:', error)
  }
}

/**
 * The whole total goes to the input, so 30 tokens are stored as 30 and 0.
 */
function measureServerBilled({ usage }: AnsweredCall) {
  const total = usage.totalTokens
  return { total, inputWeight: total, outputWeight: 0, source: '服务器返回 total_tokens' }
}

/**
 * A count of 0 is taken as not reported. Then 100 and 20 characters give a total of 60, which the
 * same weights split into 50 and 10.
 */
function measure({ usage, inputCharacters, outputCharacters }: AnsweredCall) {
  const reported = usage.totalTokens || usage.promptTokens + usage.completionTokens
  return {
    total: reported || Math.ceil((inputCharacters + outputCharacters) / 2),
    inputWeight: usage.promptTokens || inputCharacters,
    outputWeight: usage.completionTokens || outputCharacters,
    source: reported ? 'API usage' : '字符估算',
  }
}

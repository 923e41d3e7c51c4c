import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { estimateUsageTokens, recordTokenUsage } from '#main/database/usage-counters.ts'
import type { QuotaRuntime } from '#main/model-quota/model-quota-guard.ts'
import { refreshModelQuotaAfterServerBilling } from '#main/model-quota/model-quota-refresh.ts'
import { isKorvaneQuotaBaseUrl, shouldUseServerBilling } from '#main/model-quota/server-billing.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('UsageBilling')

const KEY_LIFETIME = 30 * 60 * 1000
const MAX_KEYS = 2000

/** What the settlement reads of an agent runtime: the usage of its latest answer. */
export interface BilledRuntime extends QuotaRuntime {
  getTurnCount(): number
  getAccumulatedInputTokens(): number
  getAccumulatedApiInputTokens(): number
  getAccumulatedApiOutputTokens(): number
  getAccumulatedApiTotalTokens(): number
}

export interface UsageSettlementContext {
  /** The tab's id. */
  sessionId: string
  /** When the user message arrived. */
  sentAt?: number
  /** When the answer began. */
  startTime: number
  /** The answer so far. */
  response: string
  /** Why the answer ended, for the log. */
  reason: string
}

export interface UsageSettlementResult {
  /** Whether tokens were counted, besides any estimates. */
  tokenUsageRecorded: boolean
  /** What the hosted gateway billed. */
  chargedTokens?: number
  /** Estimates; 0 where the server bills. */
  inputChars: number
  outputChars: number
  apiInput: number
  apiOutput: number
  turnCount: number
  modelId: string
}

/** Counts the usage of every agent answer exactly once, however often its end is reported. */
export class ModelUsageBillingService {
  readonly #gatewayOrigin: string
  /** When each answer was settled, the oldest first. */
  readonly #settledKeys = new Map<string, number>()

  constructor(gatewayOrigin = KORVANE_GATEWAY_ORIGIN) {
    this.#gatewayOrigin = gatewayOrigin
  }

  settleCompleted(runtime: BilledRuntime, context: UsageSettlementContext) {
    return this.#settleOnce(runtime, context, '正常')
  }

  /** For an answer that an error or the user cut short. */
  settleInterruptedOnce(runtime: BilledRuntime, context: UsageSettlementContext) {
    return this.#settleOnce(runtime, context, context.reason)
  }

  /** Nothing when the answer was settled before. Fails when the counters can't be written. */
  async #settleOnce(
    runtime: BilledRuntime,
    context: UsageSettlementContext,
    label: string,
  ): Promise<UsageSettlementResult | undefined> {
    const { sessionId, sentAt, startTime, response } = context
    // Without the model: the runtime may get another one before a failure reports the answer's end again.
    const key = `${sessionId}:${sentAt || startTime}`
    this.#forgetOldKeys()
    if (this.#settledKeys.has(key)) {
      logger.info(`跳过重复结算: ${key}`)
      return undefined
    }
    // Before anything is written: a settlement that fails half-way must not count its first half twice.
    this.#settledKeys.set(key, Date.now())
    return this.#settle(runtime, response, label)
  }

  #forgetOldKeys(): void {
    const now = Date.now()
    for (const [key, settledAt] of this.#settledKeys) {
      if (now - settledAt <= KEY_LIFETIME && this.#settledKeys.size <= MAX_KEYS) return
      this.#settledKeys.delete(key)
    }
  }

  async #settle(runtime: BilledRuntime, response: string, label: string): Promise<UsageSettlementResult> {
    // Read at once: during the waits below the runtime may begin its next answer.
    const modelId = runtime.getModelId()
    const turnCount = runtime.getTurnCount() || 1
    const apiInput = runtime.getAccumulatedApiInputTokens()
    const apiOutput = runtime.getAccumulatedApiOutputTokens()
    const isServerBilled = shouldUseServerBilling(modelId, runtime.getBaseUrl(), this.#gatewayOrigin)
    const inputChars = isServerBilled ? 0 : runtime.getAccumulatedInputTokens()
    const outputChars = isServerBilled ? 0 : estimateUsageTokens(response)

    const db = SystemConfigStore.getInstance().getDb()
    if (inputChars > 0 || outputChars > 0) recordTokenUsage(db, modelId, inputChars, outputChars, turnCount)

    let chargedTokens: number | undefined
    try {
      chargedTokens = await this.#settleQuota(runtime, turnCount)
    } catch (error) {
      logger.warn(`配额结算失败(${label}): ${getErrorMessage(error)}`)
    }
    const countsApiTokens = !isServerBilled && (apiInput > 0 || apiOutput > 0)
    if (countsApiTokens) recordTokenUsage(db, `${modelId}:tokens`, apiInput, apiOutput, turnCount)

    const tokens = chargedTokens === undefined ? `${apiInput}+${apiOutput}` : `${chargedTokens}（服务器返回）`
    logger.info(
      `用量已记录(${label}): 估算=${inputChars}+${outputChars}, tokens=${tokens}, 轮次=${turnCount}, 模型=${modelId}`,
    )
    return {
      tokenUsageRecorded: countsApiTokens || chargedTokens !== undefined,
      chargedTokens,
      inputChars,
      outputChars,
      apiInput,
      apiOutput,
      turnCount,
      modelId,
    }
  }

  /** Counts what the hosted gateway billed, and gives it. Nothing for other services, and for a free answer. */
  async #settleQuota(runtime: BilledRuntime, turnCount: number): Promise<number | undefined> {
    const modelId = runtime.getModelId()
    const baseUrl = runtime.getBaseUrl()
    const apiKey = runtime.getOriginalApiKey()
    const billedTokens = runtime.getAccumulatedApiTotalTokens()
    if (!apiKey || !isKorvaneQuotaBaseUrl(baseUrl, this.#gatewayOrigin)) return undefined
    if (!shouldUseServerBilling(modelId, baseUrl, this.#gatewayOrigin)) {
      throw new Error('当前 Korvane 主模型地址未启用服务端计费，请检查模型 API 地址')
    }

    const store = SystemConfigStore.getInstance()
    await refreshModelQuotaAfterServerBilling(store, apiKey, undefined, this.#gatewayOrigin)
    if (billedTokens <= 0) return undefined
    // The gateway puts the billed amount into its answers in place of the model's own count.
    recordTokenUsage(store.getDb(), `${modelId}:tokens`, billedTokens, 0, turnCount)
    return billedTokens
  }
}

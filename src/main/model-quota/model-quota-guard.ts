import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { QuotaCheckResult } from '#types/quota.ts'
import { queryModelQuota } from './quota-service.ts'
import { isKorvaneQuotaBaseUrl, shouldUseServerBilling } from './server-billing.ts'
import { getQuotaId, isPastExpiry, resolveServerQuota, storeQuotaAnswer } from './stored-quota.ts'

const logger = createLogger('ModelQuotaGuard')

const QUERY_TIMEOUT = 10_000

/** What the quota needs to know of an agent runtime. */
export interface QuotaRuntime {
  getOriginalApiKey(): string
  getBaseUrl(): string
  getModelId(): string
}

/** Whether the runtime may answer a message. */
export function checkModelQuota(
  runtime: QuotaRuntime,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): Promise<QuotaCheckResult> {
  const config = {
    apiKey: runtime.getOriginalApiKey(),
    baseUrl: runtime.getBaseUrl(),
    modelId: runtime.getModelId(),
  }
  return checkModelQuotaForConfig(config, gatewayOrigin)
}

/**
 * Whether a request may be sent. The quota service alone decides for the hosted gateway; without its word the
 * request must not run. Never fails.
 */
export async function checkModelQuotaForConfig(
  { apiKey, baseUrl, modelId }: { apiKey: string; baseUrl: string; modelId: string },
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): Promise<QuotaCheckResult> {
  if (!apiKey || !isKorvaneQuotaBaseUrl(baseUrl, gatewayOrigin)) return { status: 'allowed' }
  if (!shouldUseServerBilling(modelId, baseUrl, gatewayOrigin)) {
    return { status: 'unavailable', error: '当前 Korvane 主模型地址未启用服务端计费' }
  }
  try {
    return await askQuotaService(getQuotaId(apiKey), modelId, gatewayOrigin)
  } catch (error) {
    const reason = getSafeErrorMessage(error)
    logger.warn(`服务端权威配额查询失败: ${reason}`)
    return { status: 'unavailable', error: reason }
  }
}

async function askQuotaService(
  quotaId: string,
  modelId: string,
  gatewayOrigin: string,
): Promise<QuotaCheckResult> {
  const answer = await queryModelQuota({ quotaId, modelId, timeout: QUERY_TIMEOUT }, gatewayOrigin)
  if (answer.used === undefined) throw new Error('服务器未返回有效配额用量')

  const store = SystemConfigStore.getInstance()
  storeQuotaAnswer(store, quotaId, answer)
  // Read back, so that an earlier answer fills what this one left out.
  const { totalAllowed = 0, expiryDate } = resolveServerQuota(store, quotaId, 'model')
  if (isPastExpiry(expiryDate)) {
    return { status: 'denied', message: `模型配额已过期（到期日期 ${expiryDate}）。请联系管理员续期。` }
  }
  if (totalAllowed > 0 && answer.used >= totalAllowed) {
    return { status: 'denied', message: '模型 Token 配额已用完。请联系管理员增加配额。' }
  }
  return { status: 'allowed' }
}

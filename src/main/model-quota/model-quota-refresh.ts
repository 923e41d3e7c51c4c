/*
 * Brings the stored quota of an account up to date from the quota service. One path queries a
 * single account once, the other polls after a billed answer until the count moves. Both store
 * through `storeQuotaAnswer` and catch failures of query and store, so the caller simply goes on
 * with the values stored before.
 */
import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep } from '#shared/utils/waiting.ts'
import { type QuotaAnswer, queryModelQuota } from './quota-service.ts'
import { isKorvaneQuotaBaseUrl } from './server-billing.ts'
import { getModelQuotaUsedKey, getQuotaId, readNumberSetting, storeQuotaAnswer } from './stored-quota.ts'

const logger = createLogger('Model Quota')
const billingLogger = createLogger('Model Quota][ServerBilling')

const POLL_TIMEOUT = 3000
const POLL_PAUSE = 100

/** Updates the stored values of one account, or of the default profile's. Never fails. */
export async function refreshModelQuotaFromServer(
  store: SystemConfigStore,
  quotaId?: string,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): Promise<void> {
  try {
    // Several keys can share one quota id, in which case the first such profile is taken. An id
    // that no profile uses ends without a query.
    const profile = quotaId
      ? store.getModelConfigProfiles().find(({ apiKey }) => getQuotaId(apiKey) === quotaId)
      : store.getModelConfigProfile()
    if (!profile?.apiKey || !isKorvaneQuotaBaseUrl(profile.baseUrl, gatewayOrigin)) return

    const id = getQuotaId(profile.apiKey)
    const answer = await queryModelQuota({ quotaId: id }, gatewayOrigin)
    storeQuotaAnswer(store, id, answer)
    const { used, limit = 'n/a', expireAt = 'n/a' } = answer
    logger.info(`刷新成功：used=${used}, limit=${limit}, expireAt=${expireAt}`)
  } catch (error) {
    logger.warn('刷新失败:', error)
  }
}

/**
 * Reads the account's count back after an answer that the gateway billed, and gives it when the service told one.
 * The charge may appear a moment after the answer, hence the attempts. Never fails.
 */
export async function refreshModelQuotaAfterServerBilling(
  store: SystemConfigStore,
  apiKey: string,
  attempts = 6,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): Promise<number | undefined> {
  const quotaId = getQuotaId(apiKey)
  let latest: QuotaAnswer | undefined
  for (let attempt = 1; attempt <= attempts; attempt++) {
    // The first read comes at once, so six attempts make five pauses.
    if (attempt > 1) await sleep(POLL_PAUSE)
    try {
      const answer = await queryModelQuota({ quotaId, timeout: POLL_TIMEOUT }, gatewayOrigin)
      if (answer.used === undefined) continue
      // Set before the stored count is read, since a failure of that read would otherwise lose the
      // answer.
      latest = answer
      // The loop itself stores nothing, so each read is compared with the count from before the
      // charge. With 500 stored, reads of 500, 500 and 620 end at the third. If the count never
      // moves, the latest read is still stored and returned.
      if (answer.used !== readNumberSetting(store, getModelQuotaUsedKey(store, quotaId))) break
    } catch (error) {
      if (attempt === attempts) logRefreshFailure(error)
    }
  }
  try {
    if (latest) storeQuotaAnswer(store, quotaId, latest)
  } catch (error) {
    logRefreshFailure(error)
  }
  return latest?.used
}

function logRefreshFailure(error: unknown): void {
  billingLogger.warn(`服务器配额刷新失败: ${getErrorMessage(error)}`)
}

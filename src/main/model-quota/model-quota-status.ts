/*
 * Lists the stored quota of the accounts behind the model profiles without asking the service.
 * Profiles can share an account, so a map keyed by quota id keeps the first one, whose name or
 * model becomes the label, and its insertion order gives the order of the result.
 */
import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import type { QuotaStatusEntry } from '#types/quota.ts'
import { isKorvaneQuotaBaseUrl } from './server-billing.ts'
import {
  getModelQuotaUsedKey,
  getQuotaId,
  isPastExpiry,
  readNumberSetting,
  resolveServerQuota,
} from './stored-quota.ts'

/** The stored state of every account that the model profiles use, in their order. */
export function getAllModelQuotaStatuses(
  store: SystemConfigStore,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): QuotaStatusEntry[] {
  const entries = new Map<string, QuotaStatusEntry>()
  for (const { apiKey, baseUrl, name, modelId } of store.getModelConfigProfiles()) {
    const suffix = getQuotaId(apiKey)
    if (!apiKey || entries.has(suffix) || !isKorvaneQuotaBaseUrl(baseUrl, gatewayOrigin)) continue

    // Without a known limit `exhausted` stays false however high the count is. With a limit of 50,
    // a count of 50 is already exhausted.
    const { totalAllowed, expiryDate } = resolveServerQuota(store, suffix, 'model')
    const used = readNumberSetting(store, getModelQuotaUsedKey(store, suffix))
    entries.set(suffix, {
      label: name || modelId,
      suffix,
      totalAllowed,
      expiryDate: expiryDate ?? '',
      used,
      expired: isPastExpiry(expiryDate),
      exhausted: totalAllowed !== undefined && used >= totalAllowed,
      // A limit of 0 reads as none reported.
      unlimited: false,
    })
  }
  return [...entries.values()]
}

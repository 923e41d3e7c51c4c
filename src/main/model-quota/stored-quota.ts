import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import { formatTimestamp } from '#shared/utils/date-time.ts'
import type { QuotaAnswer } from './quota-service.ts'

// The app settings keep what the hosted gateway last reported, for the settings pages. Before each request the gateway
// is asked anew; stored values then only fill what its answer leaves out.

type SettingsStore = Pick<SystemConfigStore, 'getAppSetting' | 'setAppSetting' | 'getDb'>

/** Profiles whose keys end alike share one account. */
export function getQuotaId(apiKey: string): string {
  return apiKey.slice(apiKey.lastIndexOf('-') + 1)
}

/** One account's count may lie under the name that older versions used for all. */
export function getModelQuotaUsedKey(store: SettingsStore, quotaId: string): string {
  return store.getAppSetting('model_quota_key') === quotaId
    ? 'model_quota_used'
    : `model_quota_used_${quotaId}`
}

/** 0 when the setting is missing or holds no number. */
export function readNumberSetting(store: SettingsStore, key: string): number {
  return Number(store.getAppSetting(key)) || 0
}

/** The local day, `YYYY-MM-DD`. */
export function tsToDateStr(unixSeconds: number): string {
  return formatTimestamp(unixSeconds * 1000).slice(0, 10)
}

export function isPastExpiry(expiryDate: string | undefined): boolean {
  return expiryDate !== undefined && Date.now() > Date.parse(`${expiryDate}T23:59:59`)
}

/** Limit and expiry as last reported. A limit of 0, which means none, is as absent as one never reported. */
export function resolveServerQuota(
  store: SettingsStore,
  quotaId: string,
  kind: 'model' | 'image' | 'video',
): { totalAllowed?: number; expiryDate?: string } {
  const expireAt = readNumberSetting(store, `${kind}_quota_server_expire_${quotaId}`)
  return {
    totalAllowed: readNumberSetting(store, `${kind}_quota_server_limit_${quotaId}`) || undefined,
    expiryDate: expireAt > 0 ? tsToDateStr(expireAt) : undefined,
  }
}

/**
 * Stores the count unless a later answer was faster: only a newer state of the account may lower it. False when the
 * count was ignored.
 */
export function applyServerModelQuotaUsage(
  store: SettingsStore,
  quotaId: string,
  usedKey: string,
  used: number,
  lastUpdated?: number,
): boolean {
  if (!Number.isFinite(used)) return false
  if (lastUpdated !== undefined && Number.isFinite(lastUpdated)) {
    const updatedKey = `model_quota_server_updated_${quotaId}`
    const storedUpdated = readNumberSetting(store, updatedKey)
    if (lastUpdated < storedUpdated) return false
    if (lastUpdated === storedUpdated && used < readNumberSetting(store, usedKey)) return false
    store.setAppSetting(updatedKey, String(lastUpdated))
  }
  store.setAppSetting(usedKey, String(used))
  return true
}

/** Takes over whatever the answer tells. */
export function storeQuotaAnswer(store: SettingsStore, quotaId: string, answer: QuotaAnswer): void {
  const { used, lastUpdated, limit, expireAt } = answer
  store.getDb().transaction(() => {
    const usedKey = getModelQuotaUsedKey(store, quotaId)
    if (used !== undefined) applyServerModelQuotaUsage(store, quotaId, usedKey, used, lastUpdated)
    if (limit !== undefined) store.setAppSetting(`model_quota_server_limit_${quotaId}`, String(limit))
    if (expireAt !== undefined) store.setAppSetting(`model_quota_server_expire_${quotaId}`, String(expireAt))
  })()
}

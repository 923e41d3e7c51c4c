import { APP_VERSION } from '#shared/constants/app-info.ts'

/** What the quota service says of an account. Whatever it left out, or didn't give as a number, is absent. */
export interface QuotaAnswer {
  /** Tokens charged so far. */
  used?: number
  /** 0 means no limit. */
  limit?: number
  /** Unix seconds; 0 means that the account doesn't expire. */
  expireAt?: number
  /** Grows with every change of the account. */
  lastUpdated?: number
}

export interface QuotaQuery {
  quotaId: string
  /** The model that is to be called next. */
  modelId?: string
  /** Milliseconds. */
  timeout?: number
}

/** Fails when the service gives no answer. */
export async function queryModelQuota(
  { quotaId, modelId, timeout }: QuotaQuery,
  gatewayOrigin: string,
): Promise<QuotaAnswer> {
  const query = [`key=model:${encodeURIComponent(quotaId)}`, `version=${encodeURIComponent(APP_VERSION)}`]
  if (modelId !== undefined) query.push(`modelId=${encodeURIComponent(modelId)}`)
  const response = await fetch(`${gatewayOrigin}/quota/query?${query.join('&')}`, {
    signal: timeout === undefined ? undefined : AbortSignal.timeout(timeout),
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`服务器配额查询失败: HTTP ${response.status}`)
  }
  const answer = (await response.json()) as Record<string, unknown> | null
  const read = (field: keyof QuotaAnswer) => {
    const value = answer?.[field]
    return typeof value === 'number' && Number.isFinite(value) ? value : undefined
  }
  return {
    used: read('used'),
    limit: read('limit'),
    expireAt: read('expireAt'),
    lastUpdated: read('lastUpdated'),
  }
}

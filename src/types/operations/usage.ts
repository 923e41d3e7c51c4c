/*
 * Types the operations that report token, image and video usage over a range of days, and those
 * that report quotas.
 */
import type { ImageUsageRecord, TokenUsageRecord, VideoUsageRecord } from '#types/config.ts'
import type { QuotaStatus, QuotaStatusEntry } from '#types/quota.ts'
import type { NoInput, Operation, Result } from './operation.ts'

/** Local days, `YYYY-MM-DD`; both belong to the range. */
interface DateRange {
  startDate: string
  endDate: string
}

interface Quotas {
  /**
   * A plain flag instead of a `Result`: `quota` and `quotas` are present after a failure too, and
   * no error text is declared.
   */
  success: boolean
  /** Of the profile that is used by default. */
  quota: QuotaStatus | null
  quotas: QuotaStatusEntry[]
}

/**
 * In 'quota:refresh' the `Omit` and `Partial` together make `quota` optional, while `success` and
 * `quotas` stay required.
 */
export interface UsageOperations {
  'token-usage:get': Operation<DateRange, Result & { records: TokenUsageRecord[] }>
  'token-usage:reset': Operation<{ modelId: string }, Result>
  'image-usage:get': Operation<DateRange, Result & { records: ImageUsageRecord[] }>
  'video-usage:get': Operation<DateRange, Result & { records: VideoUsageRecord[] }>

  'image-quota:get-status': Operation<NoInput, Quotas>
  'video-quota:get-status': Operation<NoInput, Quotas>
  'model-quota:get-status': Operation<NoInput, Quotas>
  /** `quota` comes for videos only. */
  'quota:refresh': Operation<
    { type: 'model' | 'image' | 'video'; suffix?: string },
    Omit<Quotas, 'quota'> & Partial<Quotas>
  >
}

/** What the hosted gateway last said about one account: tokens, images or seconds of video. */
export interface QuotaStatus {
  /** 0 means unlimited; absent until the gateway has named a limit. */
  totalAllowed?: number
  /** The last local day on which the account works, `YYYY-MM-DD`; empty when it doesn't expire. */
  expiryDate: string
  used: number
  expired: boolean
  exhausted: boolean
  unlimited: boolean
}

export interface QuotaStatusEntry extends QuotaStatus {
  /** The name of the account's first profile. */
  label: string
  /** The account's quota id. */
  suffix: string
}

/** Whether an account may go on. `message` and `error` are texts for the user. */
export type QuotaCheckResult =
  { status: 'allowed' } | { status: 'denied'; message: string } | { status: 'unavailable'; error: string }

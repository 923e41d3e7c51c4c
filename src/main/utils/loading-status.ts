import { createSlot } from '#main/base/slot.ts'
import { getRetryHint as getHintInLanguage } from '#shared/constants/retry-hints.ts'
import type { LoadingStatus } from '#types/event-payloads.ts'
import { type EventReceiver, safeSend } from './window-events.ts'

const slot = createSlot<EventReceiver>('loading-status window')

/** The window whose page is told; the last one set wins. */
export const setLoadingStatusWindow = slot.set

/** Tells the page what the tab's run is doing. Without a window nobody waits for it, so nothing is logged then. */
export function sendLoadingStatus(
  status: LoadingStatus['status'],
  sessionId: string,
  customText?: string,
  { showRetry = false }: { showRetry?: boolean } = {},
): void {
  const target = slot.get()
  if (!target || target.isDestroyed()) return
  const payload: LoadingStatus = { status, sessionId, customText, showRetry }
  safeSend(target, 'loading-status', payload)
}

/** As the shared one, for a language as the settings hold it: any but `en` gives Chinese. */
export function getRetryHint(retryCount: number, language = 'zh'): string {
  return getHintInLanguage(retryCount, language === 'en' ? 'en' : 'zh')
}

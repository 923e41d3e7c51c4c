import { getRetryHint as getHintInLanguage } from '#shared/constants/retry-hints.ts'
import type { LoadingStatus } from '#types/event-payloads.ts'
import { getPageEvents } from './page-events.ts'

/** Tells the page what the tab's run is doing. */
export function sendLoadingStatus(
  status: LoadingStatus['status'],
  sessionId: string,
  customText?: string,
  { showRetry = false }: { showRetry?: boolean } = {},
): void {
  getPageEvents()?.send('loading-status', { status, sessionId, customText, showRetry })
}

/** As the shared one, for a language as the settings hold it: any but `en` gives Chinese. */
export function getRetryHint(retryCount: number, language = 'zh'): string {
  return getHintInLanguage(retryCount, language === 'en' ? 'en' : 'zh')
}

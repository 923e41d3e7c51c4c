import { useCallback, useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { localizeRetryHint } from '#shared/constants/retry-hints.ts'
import { translateHostNotes } from '#shared/utils/translate-host-notes.ts'
import type { LoadingStatus } from '#types/event-payloads.ts'

const TEXTS = {
  zh: {
    processing: '任务执行中',
    checking: '检查结果中',
    'long-thinking': '任务执行中',
    'migrating-history': '历史记录新格式转换中',
  },
  en: {
    processing: 'Processing',
    checking: 'Checking Result',
    'long-thinking': 'Processing',
    'migrating-history': 'Converting history to the new format',
  },
}

type Status = Pick<LoadingStatus, 'status'> & Partial<LoadingStatus>

const PROCESSING: Status = { status: 'processing' }

interface LoadingState {
  text: string
  showRetry: boolean
  /** The history is being rewritten: nothing can be sent meanwhile. */
  isMigratingHistory: boolean
  /** A new message or a retry begins: what was told of the run before no longer holds. */
  reset: () => void
}

/** What the tab's running answer is doing. */
export function useLoadingStatus(tabId: string, isLoading: boolean): LoadingState {
  const [statuses, setStatuses] = useState<Readonly<Record<string, Status>>>({})
  const language = useLanguage()
  useEffect(
    () =>
      ApiClient.onLoadingStatus((status) =>
        setStatuses((known) => ({ ...known, [status.sessionId || tabId]: status })),
      ),
    [tabId],
  )
  const reset = useCallback(() => setStatuses((known) => ({ ...known, [tabId]: PROCESSING })), [tabId])

  const { status, customText, showRetry } = statuses[tabId] ?? PROCESSING
  const isMigratingHistory = status === 'migrating-history'
  // Nobody tells how the status of a stopped answer ends: the next answer would begin with it.
  const isOver = !isLoading && !isMigratingHistory
  useEffect(() => {
    if (isOver) reset()
  }, [isOver, reset])

  return {
    text: customText
      ? translateHostNotes(localizeRetryHint(customText, language), language)
      : TEXTS[language][status],
    showRetry: showRetry === true && !isMigratingHistory,
    isMigratingHistory,
    reset,
  }
}

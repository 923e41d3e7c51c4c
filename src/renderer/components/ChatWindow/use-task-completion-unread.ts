/*
 * Keeps the set of unread tabs from the marks that `refresh` reads on mount and on window focus,
 * and from live events. Both go through `note`, which acknowledges a completion at once when its
 * tab is shown in a focused window and records it otherwise. Showing a tab in a focused window, or
 * focusing the window, clears that tab here and acknowledges it through the client.
 */
import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { useLatest } from '#renderer/state/use-latest.ts'

/** The tabs whose agents have finished something that the user hasn't looked at. */
export function useTaskCompletionUnread(activeTabId: string): ReadonlySet<string> {
  const [unread, setUnread] = useState<ReadonlySet<string>>(new Set())
  const shownTabId = useLatest(activeTabId)

  useEffect(() => {
    const note = (tabId: string) => {
      if (tabId === shownTabId.current && document.hasFocus()) markAsSeen(tabId, setUnread)
      else setUnread((known) => (known.has(tabId) ? known : new Set(known).add(tabId)))
    }
    const refresh = async () => {
      try {
        const result = await ApiClient.getUnreadTaskCompletionTabs()
        if (result.success) result.tabIds.forEach(note)
      } catch (error) {
        console.warn('[TaskCompletionUnread] 获取未读任务状态失败:', error)
      }
    }
    const lookAtShownTab = () => {
      // Clears the tab without waiting for `refresh`. Should the answer still list it, `note`
      // acknowledges it again while the window has focus.
      markAsSeen(shownTabId.current, setUnread)
      void refresh()
    }
    void refresh()
    const endEvents = ApiClient.onTaskCompletionUnread(({ tabId }) => note(tabId))
    window.addEventListener('focus', lookAtShownTab)
    return () => {
      endEvents()
      window.removeEventListener('focus', lookAtShownTab)
    }
  }, [shownTabId])

  useEffect(() => {
    // Without focus the tab doesn't count as seen yet; the focus listener catches up.
    if (document.hasFocus()) markAsSeen(activeTabId, setUnread)
  }, [activeTabId])
  return unread
}

function markAsSeen(
  tabId: string,
  setUnread: (update: (known: ReadonlySet<string>) => ReadonlySet<string>) => void,
): void {
  // Copies the set, because React compares state by identity, and answers the same one when there
  // is nothing to remove. The acknowledgement is sent in both cases.
  setUnread((known) => (known.has(tabId) ? new Set([...known].filter((id) => id !== tabId)) : known))
  // The next look at the tab tries again.
  ApiClient.acknowledgeTaskCompletionUnread(tabId).catch(() => {})
}

import type { ChatMessage } from '#renderer/state/chat-message.ts'

export const PAGE_SIZE = 20

/** How much of a tab's conversation is drawn. */
export interface DisplayWindow {
  tabId: string
  /** So many of the newest messages. */
  displayCount: number
  /** The oldest of them. */
  firstId: string | undefined
}

/** While the user reads elsewhere, new messages are drawn besides the others, so that none goes away under the eye. */
export function adjustDisplayWindow(
  shown: DisplayWindow | undefined,
  tabId: string,
  messages: readonly ChatMessage[],
  isFollowing: boolean,
): DisplayWindow {
  const isSameTab = shown?.tabId === tabId
  let displayCount = isSameTab ? shown.displayCount : PAGE_SIZE
  if (isSameTab && !isFollowing) {
    const first = messages.findIndex(({ id }) => id === shown.firstId)
    if (first >= 0) displayCount = Math.max(displayCount, messages.length - first)
  }
  const firstId = messages[Math.max(messages.length - displayCount, 0)]?.id
  if (isSameTab && shown.displayCount === displayCount && shown.firstId === firstId) return shown
  return { tabId, displayCount, firstId }
}

import type { ChatMessage } from '#renderer/state/chat-message.ts'

export const PAGE_SIZE = 20
/** How much of a tab's conversation is drawn. */
export interface DisplayWindow {
  tabId: string
  /** So many of the newest messages are to be drawn. */
  displayCount: number
  /** The oldest one that is drawn already. */
  firstId: string | undefined
}

interface Conversation {
  tabId: string
  messages: readonly ChatMessage[]
  /** The user looks at the newest text. */
  isFollowing: boolean
  /** So many messages are drawn at once when the tab is shown. The others follow. */
  firstDrawn: number
}

/**
 * The window after a change of the conversation, and where its messages begin. While the user reads elsewhere, new
 * messages are drawn besides the others, so that none goes away under the eye.
 */
export function adjustDisplayWindow(
  shown: DisplayWindow | undefined,
  { tabId, messages, isFollowing, firstDrawn }: Conversation,
): DisplayWindow & { firstIndex: number } {
  const count = messages.length
  const known = shown?.tabId === tabId ? shown : { displayCount: PAGE_SIZE, firstId: undefined }
  const knownIndex = messages.findIndex(({ id }) => id === known.firstId)
  const drawnCount = knownIndex < 0 ? firstDrawn : count - knownIndex
  const displayCount = isFollowing ? known.displayCount : Math.max(known.displayCount, drawnCount)
  const firstIndex = Math.max(count - Math.min(drawnCount, displayCount), 0)
  return { tabId, displayCount, firstId: messages[firstIndex]?.id, firstIndex }
}

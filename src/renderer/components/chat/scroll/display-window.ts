import type { ChatMessage } from '#renderer/state/chat-message.ts'

export const PAGE_SIZE = 20
/** These are drawn at once when a tab is shown: the last question and its answer. The others follow. */
const FIRST_DRAWN = 2

/** How much of a tab's conversation is drawn. */
export interface DisplayWindow {
  tabId: string
  /** So many of the newest messages are to be drawn. */
  displayCount: number
  /** The oldest one that is drawn already. */
  firstId: string | undefined
}

export interface DrawnMessages extends DisplayWindow {
  /** Where the drawn messages begin. */
  firstIndex: number
}

/**
 * The window after a change of the conversation. While the user reads elsewhere, new messages are drawn besides the
 * others, so that none goes away under the eye.
 */
export function adjustDisplayWindow(
  shown: DisplayWindow | undefined,
  tabId: string,
  messages: readonly ChatMessage[],
  isFollowing: boolean,
): DrawnMessages {
  const known = shown?.tabId === tabId ? shown : { displayCount: PAGE_SIZE, firstId: undefined }
  const knownIndex = messages.findIndex(({ id }) => id === known.firstId)
  const displayCount =
    knownIndex < 0 || isFollowing
      ? known.displayCount
      : Math.max(known.displayCount, messages.length - knownIndex)
  const firstIndex = Math.max(
    knownIndex < 0 ? messages.length - FIRST_DRAWN : knownIndex,
    messages.length - displayCount,
    0,
  )
  return { tabId, displayCount, firstId: messages[firstIndex]?.id, firstIndex }
}

import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { ConversationScroll } from './conversation-scroll.ts'
import { adjustDisplayWindow, type DisplayWindow, PAGE_SIZE } from './display-window.ts'

/** Older messages are wanted when the view is so near to the top, in pixels. */
const NEAR_TOP = 100
/** Milliseconds in which the page shows that it loads. */
const LOAD_DELAY = 100

export interface ChatAutoScroll {
  scroll: ConversationScroll
  displayedMessages: ChatMessage[]
  /** How many older messages aren't drawn. */
  hiddenCount: number
  isLoadingMore: boolean
  /** Draws at least so many of the newest messages, at once. */
  showMessages: (count: number) => void
}

/** Draws the end of the conversation, follows it, and adds older messages when the user scrolls up to them. */
export function useChatAutoScroll(tabId: string, messages: ChatMessage[]): ChatAutoScroll {
  const [scroll] = useState(() => new ConversationScroll())
  const [stored, setStored] = useState<DisplayWindow>()
  const [isLoadingMore, setIsLoadingMore] = useState(false)

  const shown = adjustDisplayWindow(stored, tabId, messages, scroll.isFollowing)
  if (shown !== stored) setStored(shown)
  const { displayCount } = shown
  const displayedMessages = useMemo(() => messages.slice(-displayCount), [messages, displayCount])
  const hiddenCount = messages.length - displayedMessages.length

  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab opens at its end.
  useLayoutEffect(() => scroll.follow(), [scroll, tabId])

  const showMessages = (count: number) => {
    if (count > displayCount) flushSync(() => setStored({ ...shown, displayCount: count }))
  }
  const hasMore = useLatest(hiddenCount > 0)
  const showMore = useLatest(() => showMessages(Math.min(displayCount + PAGE_SIZE, messages.length)))
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const endWatch = scroll.settled.add((top) => {
      if (top >= NEAR_TOP || !hasMore.current || timer) return
      setIsLoadingMore(true)
      timer = setTimeout(() => {
        timer = undefined
        setIsLoadingMore(false)
        scroll.keepInPlace('.message-list > *', () => showMore.current())
      }, LOAD_DELAY)
    })
    return () => {
      endWatch()
      clearTimeout(timer)
    }
  }, [scroll, hasMore, showMore])

  return { scroll, displayedMessages, hiddenCount, isLoadingMore, showMessages }
}

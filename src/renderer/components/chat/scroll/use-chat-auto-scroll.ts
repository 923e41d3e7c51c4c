import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { ConversationScroll } from './conversation-scroll.ts'
import { adjustDisplayWindow, type DisplayWindow, PAGE_SIZE } from './display-window.ts'

/** Older messages are wanted when the view is so near to the top, in pixels. */
const NEAR_TOP = 100
/** Milliseconds of each frame in which more messages are drawn: typing and streaming go on between them. */
const DRAWING_TIME = 25
const FIRST_DRAWING_TIME = 8

export interface ChatAutoScroll {
  scroll: ConversationScroll
  displayedMessages: ChatMessage[]
  /** How many older messages aren't to be drawn. */
  hiddenCount: number
  isLoadingMore: boolean
  /** Draws at least so many of the newest messages, bit by bit. */
  showMessages: (count: number) => void
}

/** Draws the end of the conversation, follows it, and adds older messages when the user scrolls up to them. */
export function useChatAutoScroll(tabId: string, messages: ChatMessage[]): ChatAutoScroll {
  const [scroll] = useState(() => new ConversationScroll())
  const [stored, setStored] = useState<DisplayWindow>()
  const { firstIndex, ...shown } = adjustDisplayWindow(stored, tabId, messages, scroll.isFollowing)
  if (!isSameWindow(shown, stored)) setStored(shown)
  const { displayCount, firstId } = shown
  const displayedMessages = useMemo(() => messages.slice(firstIndex), [messages, firstIndex])
  const hiddenCount = Math.max(messages.length - displayCount, 0)
  const isLoadingMore = firstIndex > hiddenCount

  // Each tab opens at its end. A short conversation is drawn whole before it is seen.
  const drawUntil = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  useLayoutEffect(() => {
    scroll.follow()
    drawUntil.current = performance.now() + FIRST_DRAWING_TIME
  }, [scroll, tabId])

  const firstDrawn = useRef<{ element: HTMLElement; top: number }>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: older messages came in above what is being read.
  useLayoutEffect(() => {
    const known = firstDrawn.current
    if (known?.element.isConnected) scroll.makeRoomAbove(known.element.offsetTop - known.top)
    const [element] = scroll.findAll('.message-list > *')
    firstDrawn.current = element && { element, top: element.offsetTop }
  }, [scroll, firstId])

  const drawOlder = useStableCallback(() => setStored({ ...shown, firstId: messages[firstIndex - 1]?.id }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: one message after the other.
  useLayoutEffect(() => {
    if (!isLoadingMore) return
    if (performance.now() < drawUntil.current) return drawOlder()
    const frame = requestAnimationFrame(() => {
      drawUntil.current = performance.now() + DRAWING_TIME
      flushSync(drawOlder)
    })
    return () => cancelAnimationFrame(frame)
  }, [drawOlder, isLoadingMore, firstId])

  const showMessages = useStableCallback((count: number) => {
    if (count > displayCount) setStored({ ...shown, displayCount: count })
  })
  const showOlder = useLatest(() => {
    if (hiddenCount > 0 && !isLoadingMore) showMessages(displayCount + PAGE_SIZE)
  })
  useEffect(
    () =>
      scroll.settled.add((top) => {
        if (top < NEAR_TOP) showOlder.current()
      }),
    [scroll, showOlder],
  )

  return { scroll, displayedMessages, hiddenCount, isLoadingMore, showMessages }
}

function isSameWindow(a: DisplayWindow, b: DisplayWindow | undefined): boolean {
  return a.tabId === b?.tabId && a.displayCount === b.displayCount && a.firstId === b.firstId
}

import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { ConversationScroll } from './conversation-scroll.ts'
import { adjustDisplayWindow, type DisplayWindow, PAGE_SIZE } from './display-window.ts'

/** Older messages are wanted when the view is so near to the top, in pixels. */
const NEAR_TOP = 100
/** Older messages are drawn for so many milliseconds at a time: typing and streaming go on in between. */
const DRAWING_TIME = 16

export interface ChatAutoScroll {
  scroll: ConversationScroll
  displayedMessages: ChatMessage[]
  /** How many older messages aren't to be drawn. */
  hiddenCount: number
  isLoadingMore: boolean
  /** Draws at least so many of the newest messages, bit by bit; all unless told otherwise. */
  showMessages: (count?: number) => void
}

/** Draws the end of the conversation, follows it, and adds older messages when the user scrolls up to them. */
export function useChatAutoScroll(tabId: string, messages: ChatMessage[]): ChatAutoScroll {
  const [scroll] = useState(() => new ConversationScroll())
  const [stored, setStored] = useState<DisplayWindow>()
  /** So many messages were drawn last in the time that there is. */
  const drawingSpeed = useRef(2)
  const { firstIndex, ...shown } = adjustDisplayWindow(stored, {
    tabId,
    messages,
    isFollowing: scroll.isFollowing,
    firstDrawn: Math.ceil(drawingSpeed.current / 2),
  })
  if (!isSameWindow(shown, stored)) setStored(shown)
  const { displayCount, firstId } = shown
  const displayedMessages = useMemo(() => messages.slice(firstIndex), [messages, firstIndex])
  const hiddenCount = Math.max(messages.length - displayCount, 0)
  const isLoadingMore = firstIndex > hiddenCount

  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab opens at its end.
  useLayoutEffect(() => {
    // What a menu held still was another conversation.
    scroll.unpin()
    scroll.follow()
  }, [scroll, tabId])

  const firstDrawn = useRef<{ element: HTMLElement; top: number }>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: older messages came in above what is being read.
  useLayoutEffect(() => {
    const known = firstDrawn.current
    if (known?.element.isConnected) scroll.makeRoomAbove(known.element.offsetTop - known.top)
    const [element] = scroll.getMessages()
    firstDrawn.current = element && { element, top: element.offsetTop }
  }, [scroll, firstId])

  const drawOlder = useStableCallback(() => {
    const start = performance.now()
    const next = Math.max(firstIndex - drawingSpeed.current, hiddenCount)
    flushSync(() => setStored({ ...shown, firstId: messages[next]?.id }))
    const speed = ((firstIndex - next) * DRAWING_TIME) / (performance.now() - start)
    drawingSpeed.current = Math.round(Math.min(Math.max(speed, 1), 2 * drawingSpeed.current, PAGE_SIZE))
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: some more in each frame.
  useEffect(() => {
    if (!isLoadingMore) return
    const frame = requestAnimationFrame(drawOlder)
    return () => cancelAnimationFrame(frame)
  }, [drawOlder, isLoadingMore, firstId])

  const showMessages = useStableCallback((count: number = messages.length) => {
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

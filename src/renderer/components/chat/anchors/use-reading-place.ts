/*
 * Stores the tab and the active turn when the page ends, and jumps back to that turn once the
 * history is loaded. A reader who follows the newest text leaves no place behind.
 */
import { useEffect, useRef } from 'react'
import { getKeptState, onPageEnd, setKeptState } from '#renderer/state/kept-state.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import type { ConversationScroll } from '../scroll/conversation-scroll.ts'
import type { ConversationAnchors } from './use-conversation-anchors.ts'

interface ReadingPlace {
  tabId: string
  anchorId: string
}

const KEPT_NAME = 'reading-place'

/** Who closes the window while reading an earlier turn finds it there again. */
export function useReadingPlace(
  tabId: string,
  isHistoryLoaded: boolean,
  scroll: ConversationScroll,
  { activeAnchorId, jumpToAnchor }: ConversationAnchors,
): void {
  // The ref keeps the value of the first render; what later renders read from the store is
  // ignored.
  const left = useRef(getKeptState(KEPT_NAME) as ReadingPlace | undefined)
  useEffect(() => {
    if (!isHistoryLoaded) return
    if (left.current?.tabId === tabId) jumpToAnchor(left.current.anchorId)
    // Dropped even if it belonged to another tab, so that a later change of tab never makes the
    // view jump.
    left.current = undefined
  }, [isHistoryLoaded, tabId, jumpToAnchor])

  const keep = useStableCallback(() => {
    const isElsewhere = activeAnchorId && !scroll.isFollowing
    // Undefined overwrites a place that was kept earlier.
    setKeptState(KEPT_NAME, isElsewhere ? { tabId, anchorId: activeAnchorId } : undefined)
  })
  useEffect(() => onPageEnd(keep), [keep])
}

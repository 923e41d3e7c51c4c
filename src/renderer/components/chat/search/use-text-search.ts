import { useEffect, useState } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import type { ChatAutoScroll } from '../scroll/use-chat-auto-scroll.ts'
import { findText } from './find-text.ts'

/** Milliseconds without typing before a search. */
const SEARCH_DELAY = 200
const ALL_MATCHES = 'search-highlight'
const CURRENT_MATCH = 'search-highlight-active'

interface TextSearch {
  matchCount: number
  /** -1 when there is no match. */
  index: number
  /** Goes on by so many matches, around the end. */
  move: (step: number) => void
}

/**
 * Finds and marks text in the whole conversation: first in the messages that are drawn, and again when the others are,
 * too. What an answer adds later is found by the next search.
 */
export function useTextSearch(
  { scroll, isLoadingMore, showMessages }: ChatAutoScroll,
  tabId: string,
  query: string,
): TextSearch {
  const [{ matches, index }, setFound] = useState<{ matches: Range[]; index: number }>({
    matches: [],
    index: -1,
  })
  const current = matches[index]

  // The browser marks the places itself: elements of our own would be in React's way.
  useEffect(() => {
    CSS.highlights.set(ALL_MATCHES, new Highlight(...matches))
    return () => {
      CSS.highlights.delete(ALL_MATCHES)
    }
  }, [matches])
  useEffect(() => {
    if (!current) return
    const highlight = new Highlight(current)
    highlight.priority = 1
    CSS.highlights.set(CURRENT_MATCH, highlight)
    scroll.showInMiddle(current)
    return () => {
      CSS.highlights.delete(CURRENT_MATCH)
    }
  }, [current, scroll])

  const search = useLatest((known?: Range) => {
    const found = scroll.getMessages().flatMap((message) => findText(message, query))
    const knownIndex = found.findIndex((match) => known && isSamePlace(match, known))
    if (known && knownIndex >= 0) found[knownIndex] = known
    setFound({ matches: found, index: found.length > 0 ? Math.max(knownIndex, 0) : -1 })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab has other messages.
  useEffect(() => {
    const timer = setTimeout(() => {
      search.current()
      if (query.trim()) showMessages()
    }, SEARCH_DELAY)
    return () => clearTimeout(timer)
  }, [search, showMessages, tabId, query])
  const latestMatch = useLatest(current)
  useEffect(() => {
    if (!isLoadingMore) search.current(latestMatch.current)
  }, [search, latestMatch, isLoadingMore])

  return {
    matchCount: matches.length,
    index,
    move(step) {
      if (matches.length > 0) setFound({ matches, index: (index + step + matches.length) % matches.length })
    },
  }
}

function isSamePlace(a: Range, b: Range): boolean {
  return (
    a.startContainer === b.startContainer && a.startOffset === b.startOffset && a.endOffset === b.endOffset
  )
}

import { useEffect, useRef, useState } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import { drawAll } from '../message/draw-later.ts'
import type { ChatAutoScroll } from '../scroll/use-chat-auto-scroll.ts'
import { findText } from './find-text.ts'

/** Milliseconds without typing before a search. */
const SEARCH_DELAY = 200
const ALL_MATCHES = 'search-highlight'
const CURRENT_MATCH = 'search-highlight-active'
/** The browser looks at every marked place whenever it draws, so only those around the current one are marked. */
const MARKED_MATCHES = 1000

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
  const [{ matches, index }, setFound] = useState<{ matches: StaticRange[]; index: number }>({
    matches: [],
    index: -1,
  })
  const current = matches[index]

  // The browser marks the places itself: elements of our own would be in React's way.
  const firstMarked = Math.max(Math.floor(index / MARKED_MATCHES) - 1, 0) * MARKED_MATCHES
  useEffect(() => {
    const marked = matches.slice(firstMarked, firstMarked + 3 * MARKED_MATCHES)
    CSS.highlights.set(ALL_MATCHES, new Highlight(...marked))
    return () => {
      CSS.highlights.delete(ALL_MATCHES)
    }
  }, [matches, firstMarked])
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

  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])
  const search = useLatest(async (known?: StaticRange) => {
    running.current?.abort()
    const run = new AbortController()
    running.current = run
    const found = await findText(scroll.getMessages(), query, run.signal)
    if (run.signal.aborted) return
    const knownIndex = found.findIndex((match) => known && isSamePlace(match, known))
    if (known && knownIndex >= 0) found[knownIndex] = known
    // What was written there is drawn by now: the match is about as far from the first one.
    const nextIndex = known && knownIndex < 0 ? index : Math.max(knownIndex, 0)
    setFound({ matches: found, index: Math.min(nextIndex, found.length - 1) })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab has other messages.
  useEffect(() => {
    const timer = setTimeout(() => {
      void search.current()
      if (query.trim()) showMessages()
    }, SEARCH_DELAY)
    return () => clearTimeout(timer)
  }, [search, showMessages, tabId, query])
  const latestMatch = useLatest(current)
  useEffect(() => {
    if (!isLoadingMore) void search.current(latestMatch.current)
  }, [search, latestMatch, isLoadingMore])
  const hasQuery = query.trim() !== ''
  useEffect(
    () => (hasQuery ? drawAll(() => void search.current(latestMatch.current)) : undefined),
    [search, latestMatch, hasQuery],
  )

  return {
    matchCount: matches.length,
    index,
    move(step) {
      if (matches.length > 0) setFound({ matches, index: (index + step + matches.length) % matches.length })
    },
  }
}

function isSamePlace(a: StaticRange, b: StaticRange): boolean {
  return (
    a.startContainer === b.startContainer && a.startOffset === b.startOffset && a.endOffset === b.endOffset
  )
}

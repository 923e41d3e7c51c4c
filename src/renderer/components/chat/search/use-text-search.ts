import { useEffect, useState } from 'react'
import type { ConversationScroll } from '../scroll/conversation-scroll.ts'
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

/** Finds and marks text in the messages that are drawn. What comes later is found by the next search. */
export function useTextSearch(scroll: ConversationScroll, tabId: string, query: string): TextSearch {
  const [{ matches, index }, setFound] = useState<{ matches: Range[]; index: number }>({
    matches: [],
    index: -1,
  })

  // The browser marks the places itself: elements of our own would be in React's way.
  useEffect(() => {
    CSS.highlights.set(ALL_MATCHES, new Highlight(...matches))
    const current = matches[index]
    if (!current) return
    const highlight = new Highlight(current)
    highlight.priority = 1
    CSS.highlights.set(CURRENT_MATCH, highlight)
    scroll.showInMiddle(current)
    return () => {
      CSS.highlights.delete(CURRENT_MATCH)
    }
  }, [matches, index, scroll])
  useEffect(() => () => void CSS.highlights.delete(ALL_MATCHES), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab has other messages.
  useEffect(() => {
    const timer = setTimeout(() => {
      const found = scroll.findAll('.message-list').flatMap((list) => findText(list, query))
      setFound({ matches: found, index: found.length > 0 ? 0 : -1 })
    }, SEARCH_DELAY)
    return () => clearTimeout(timer)
  }, [scroll, tabId, query])

  return {
    matchCount: matches.length,
    index,
    move(step) {
      if (matches.length > 0) setFound({ matches, index: (index + step + matches.length) % matches.length })
    },
  }
}

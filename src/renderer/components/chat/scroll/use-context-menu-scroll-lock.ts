import { useEffect } from 'react'
import { onPageEvent } from '#renderer/state/page-events.ts'
import type { ConversationScroll } from './conversation-scroll.ts'

/** Milliseconds that the text stays still after the menu: what the menu did may be about what lay under it. */
const RELEASE_DELAY = 500
const SECONDARY_BUTTON = 2

/** Holds the conversation still while a context menu is open. */
export function useContextMenuScrollLock(scroll: ConversationScroll): void {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    /** Menus of the page tell when they open and close, the system's own don't. */
    let isPageMenuOpen = false
    const lock = () => {
      clearTimeout(timer)
      scroll.pin()
    }
    const release = () => {
      if (!scroll.isPinned || isPageMenuOpen) return
      clearTimeout(timer)
      timer = setTimeout(() => scroll.unpin(), RELEASE_DELAY)
    }

    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    window.addEventListener(
      'pointerdown',
      ({ button, target }) => (button === SECONDARY_BUTTON && scroll.contains(target) ? lock() : release()),
      options,
    )
    window.addEventListener(
      'contextmenu',
      (event) => {
        if (!scroll.contains(event.target)) return
        lock()
        // The page may have kept the system's menu away and have none of its own to show.
        setTimeout(() => event.defaultPrevented && release())
      },
      options,
    )
    for (const name of ['click', 'keydown']) window.addEventListener(name, release, options)
    // Who turns the wheel sees no menu any more.
    window.addEventListener('wheel', () => isPageMenuOpen || scroll.unpin(), { ...options, passive: true })
    const endMenus = onPageEvent('korvane:file-context-menu-state', ({ open }) => {
      isPageMenuOpen = open
      if (open) lock()
      else release()
    })
    return () => {
      end.abort()
      endMenus()
      clearTimeout(timer)
      scroll.unpin()
    }
  }, [scroll])
}

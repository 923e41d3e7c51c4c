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
    const lock = () => {
      clearTimeout(timer)
      scroll.pin()
    }
    const release = () => {
      if (!scroll.isPinned) return
      clearTimeout(timer)
      timer = setTimeout(() => scroll.unpin(), RELEASE_DELAY)
    }
    // The page's menus tell when they close, the system's only by what the user does next.
    const releaseOutside = ({ target }: Event) => {
      if (!(target instanceof Element && target.closest('[role=menu]'))) release()
    }

    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    window.addEventListener('contextmenu', ({ target }) => scroll.contains(target) && lock(), options)
    window.addEventListener(
      'pointerdown',
      (event) => {
        if (event.button === SECONDARY_BUTTON && scroll.contains(event.target)) lock()
        else releaseOutside(event)
      },
      options,
    )
    for (const name of ['click', 'keydown']) window.addEventListener(name, releaseOutside, options)
    const endMenus = onPageEvent('korvane:file-context-menu-state', ({ open }) => (open ? lock() : release()))
    return () => {
      end.abort()
      endMenus()
      clearTimeout(timer)
      scroll.unpin()
    }
  }, [scroll])
}

import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'

const FOCUSABLE = 'a[href], button, input, textarea, select, [tabindex], [contenteditable]'

interface FocusTrap<Container extends HTMLElement> {
  ref: RefObject<Container | null>
  tabIndex: -1
  onKeyDown: (event: KeyboardEvent) => void
}

/**
 * Keeps the focus inside a container while it is shown, and gives it back afterwards. Spread the answer on the
 * container. A control inside that has `autoFocus` is focused first, else the container itself.
 */
export function useFocusTrap<Container extends HTMLElement>(): FocusTrap<Container> {
  const ref = useRef<Container>(null)
  // Read while drawing for the first time: `autoFocus` acts before any effect.
  const [focusedBefore] = useState(() => document.activeElement)

  useEffect(() => {
    const container = ref.current
    if (!container?.contains(document.activeElement)) container?.focus()
    return () => {
      if (focusedBefore instanceof HTMLElement && focusedBefore.isConnected) focusedBefore.focus()
    }
  }, [focusedBefore])

  return {
    ref,
    tabIndex: -1,
    onKeyDown(event) {
      const container = ref.current
      if (event.key !== 'Tab' || !container?.contains(event.target as Node)) return
      const stops = [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
        (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
      )
      const edge = event.shiftKey ? stops[0] : stops.at(-1)
      const focused = document.activeElement
      if (focused !== edge && !(event.shiftKey && focused === container)) return
      event.preventDefault()
      const next = event.shiftKey ? stops.at(-1) : stops[0]
      next?.focus()
    },
  }
}

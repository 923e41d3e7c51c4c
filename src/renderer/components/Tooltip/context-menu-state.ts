const CONTEXT_MENU_EVENT = 'korvane:file-context-menu-state'

// One copy for all tooltips: they keep quiet while a context menu of the page is open, and the one of the element
// that the menu belongs to also until the pointer has left it.
let isMenuOpen = false
let suppressedKey: string | undefined
let isListening = false

/** Every context menu of the page tells when it opens and closes. */
export function announceContextMenu(open: boolean): void {
  window.dispatchEvent(new CustomEvent(CONTEXT_MENU_EVENT, { detail: { open } }))
}

/** Answers the function that ends the subscription. */
export function onContextMenuChange(listener: (open: boolean) => void): () => void {
  const tell = (event: Event) => listener((event as CustomEvent<{ open: boolean }>).detail.open)
  window.addEventListener(CONTEXT_MENU_EVENT, tell)
  return () => window.removeEventListener(CONTEXT_MENU_EVENT, tell)
}

export function followContextMenus(): void {
  if (isListening) return
  isListening = true
  onContextMenuChange((open) => {
    isMenuOpen = open
    if (!open && suppressedKey !== undefined) window.addEventListener('pointermove', releaseKey)
  })
}

export function isTooltipSuppressed(key: string | undefined): boolean {
  return isMenuOpen || (key !== undefined && key === suppressedKey)
}

export function suppressTooltip(key: string): void {
  suppressedKey = key
}

export function leaveTooltip(key: string | undefined): void {
  if (!isMenuOpen && key === suppressedKey) suppressedKey = undefined
}

function releaseKey(event: PointerEvent): void {
  const element = event.target instanceof Element ? event.target.closest('[data-tooltip-context-key]') : null
  if (isMenuOpen || element?.getAttribute('data-tooltip-context-key') === suppressedKey) return
  suppressedKey = undefined
  window.removeEventListener('pointermove', releaseKey)
}

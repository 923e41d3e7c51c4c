import { onPageEvent } from '#renderer/state/page-events.ts'

// One copy for all tooltips: they keep quiet while a context menu of the page is open, and the one of the element
// that the menu belongs to also until the pointer has left it.
let isMenuOpen = false
let suppressedKey: string | undefined
let isListening = false

export function followContextMenus(): void {
  if (isListening) return
  isListening = true
  onPageEvent('korvane:file-context-menu-state', ({ open }) => {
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

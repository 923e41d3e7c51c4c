/*
 * Draws a menu at a point of the window, in a portal on the body, and shifts it before it is
 * painted if it would run over the edge. While mounted it holds the focus, has a shortcut layer
 * and announces itself by a page event. It has no open state: `onClose` only asks the parent to
 * stop rendering it.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, type SyntheticEvent, useEffect, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import type { ShortcutScopeName } from '#renderer/shortcuts/shortcut-context.ts'
import { useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import { sendPageEvent } from '#renderer/state/page-events.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { moveFocus } from './move-focus.ts'
import { useFocusTrap } from './use-focus-trap.ts'

interface ContextMenuProps {
  /** Where its corner lies: mostly the pointer. */
  x: number
  y: number
  /** What the menu acts on, for assistive technology. */
  label: string
  layerId: string
  scope?: ShortcutScopeName
  onClose: () => void
  /** `MenuItem`s, and `<hr />` between groups. */
  children: ReactNode
}

/** Actions on one thing of the page. It closes with a press outside, Escape, or an action's own `onClose`. */
export function ContextMenu({ x, y, label, layerId, scope = 'chat', onClose, children }: ContextMenuProps) {
  const trap = useFocusTrap<HTMLDivElement>()
  const { ref } = trap
  // Lets the effect below call the newest `onClose` without depending on it. Otherwise each new
  // function from the parent would end the effect and report the menu closed and open again.
  const close = useLatest(onClose)
  useShortcutLayer(true, {
    id: layerId,
    type: 'contextMenu',
    scope,
    blocksLowerScopes: false,
    dismiss: onClose,
  })

  // A layout effect, since the size is known only once the menu is in the page and the place must
  // be set before painting.
  useLayoutEffect(() => {
    const menu = ref.current
    if (!menu) return
    const { offsetWidth, offsetHeight } = menu
    // With x 900, a width of 200 and a window of 1000, the menu opens to the left, at 700. Zero is
    // the least, so that its start stays in view.
    menu.style.left = `${Math.max(x + offsetWidth > innerWidth ? x - offsetWidth : x, 0)}px`
    menu.style.top = `${Math.max(y + offsetHeight > innerHeight ? y - offsetHeight : y, 0)}px`
  }, [x, y, ref])

  useEffect(() => {
    sendPageEvent('korvane:file-context-menu-state', { open: true })
    const end = new AbortController()
    // Capturing, so that a handler further down that stops the event can't keep the menu open.
    const options = { capture: true, signal: end.signal }
    const closeOutside = (event: Event) => {
      if (!ref.current?.contains(event.target as Node)) close.current()
    }
    for (const name of ['pointerdown', 'contextmenu']) document.addEventListener(name, closeOutside, options)
    window.addEventListener('resize', () => close.current(), options)
    return () => {
      end.abort()
      sendPageEvent('korvane:file-context-menu-state', { open: false })
    }
  }, [ref, close])

  // What happens in the menu is not the business of the thing that it was opened on.
  const keep = (event: SyntheticEvent) => event.stopPropagation()
  return createPortal(
    <div
      {...trap}
      role="menu"
      aria-label={label}
      className="menu"
      style={{ position: 'fixed' }}
      onKeyDown={(event) => {
        // This handler replaces the one spread from `trap`, so it must call that too: `moveFocus`
        // takes the arrows, Home and End, the trap takes Tab.
        moveFocus(event)
        trap.onKeyDown(event)
      }}
      onClick={keep}
      onMouseDown={keep}
      onContextMenu={(event) => {
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      {children}
    </div>,
    document.body,
  )
}

interface MenuItemProps {
  icon: LucideIcon
  children: ReactNode
  onSelect: () => void
  /** The label of its keys. */
  shortcut?: string
  danger?: boolean
  disabled?: boolean
}

export function MenuItem({ icon, children, onSelect, shortcut, danger, disabled }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      className={danger ? 'row danger' : 'row'}
      disabled={disabled}
      onClick={onSelect}
    >
      <Icon icon={icon} small />
      {children}
      {shortcut && <kbd>{shortcut}</kbd>}
    </button>
  )
}

import { cloneElement, type ReactElement, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  followContextMenus,
  isTooltipSuppressed,
  leaveTooltip,
  suppressTooltip,
} from './context-menu-state.ts'
import { TooltipBox } from './TooltipBox.tsx'

interface TooltipProps {
  /** Each line feed starts a new line. Nothing shows while it is empty. */
  content: string
  /** One element that passes on pointer and focus handlers; its own stay in force. */
  children: ReactElement
  /** Milliseconds under the pointer before the tooltip shows. */
  delay?: number
  /** Show it only when the element's text is cut off. */
  onlyWhenOverflow?: boolean
  /** What the element's context menu acts on. The tooltip stays away while that menu is open. */
  contextMenuKey?: string
}

type Handlers = Partial<Record<`on${string}`, (event: SyntheticEvent) => void>>

export function Tooltip({
  content,
  children,
  delay = 200,
  onlyWhenOverflow = false,
  contextMenuKey,
}: TooltipProps) {
  const [anchor, setAnchor] = useState<Element>()
  const timer = useRef<number>(undefined)

  const close = () => {
    clearTimeout(timer.current)
    setAnchor(undefined)
  }
  useEffect(() => {
    followContextMenus()
    return () => clearTimeout(timer.current)
  }, [])

  const child = children as ReactElement<Handlers>
  const before = (name: `on${string}`, act: (event: SyntheticEvent) => void) => ({
    [name]: (event: SyntheticEvent) => {
      act(event)
      child.props[name]?.(event)
    },
  })
  return (
    <>
      {cloneElement(child, {
        ...before('onMouseEnter', ({ currentTarget: element }) => {
          if (!content || isTooltipSuppressed(contextMenuKey)) return
          if (onlyWhenOverflow && element.scrollWidth <= element.clientWidth) return
          clearTimeout(timer.current)
          timer.current = window.setTimeout(() => setAnchor(element), delay)
        }),
        ...before('onMouseLeave', () => {
          close()
          leaveTooltip(contextMenuKey)
        }),
        ...before('onMouseDown', ({ nativeEvent }) => {
          close()
          const isMenuRequest = (nativeEvent as MouseEvent).button === 2
          if (contextMenuKey !== undefined && isMenuRequest) suppressTooltip(contextMenuKey)
        }),
        ...before('onContextMenu', () => {
          close()
          if (contextMenuKey !== undefined) suppressTooltip(contextMenuKey)
        }),
        ...before('onClick', close),
        ...before('onBlur', close),
        ...(contextMenuKey !== undefined && { 'data-tooltip-context-key': contextMenuKey }),
      })}
      {anchor &&
        createPortal(<TooltipBox anchor={anchor} content={content} onClose={close} />, document.body)}
    </>
  )
}

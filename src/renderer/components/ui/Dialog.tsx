import { type CSSProperties, type ReactNode, useId } from 'react'
import { createPortal } from 'react-dom'
import type { ShortcutLayer } from '#renderer/shortcuts/shortcut-layer.ts'
import { useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import { CloseButton } from './CloseButton.tsx'
import { useFocusTrap } from './use-focus-trap.ts'

interface DialogProps {
  /** Names the dialog among the things that Escape closes. */
  layerId: string
  layerType?: ShortcutLayer['type']
  title?: ReactNode
  /** Absent when only the dialog's own buttons close it. */
  onClose?: () => void
  children: ReactNode
  footer?: ReactNode
  className?: string
  /** For a width or height of its own. */
  style?: CSSProperties
}

/** A decision or a form above the whole page. It holds the focus while it is open. */
export function Dialog({
  layerId,
  layerType = 'modal',
  title,
  onClose,
  children,
  footer,
  className = '',
  style,
}: DialogProps) {
  const nameId = useId()
  const trap = useFocusTrap<HTMLDivElement>()
  useShortcutLayer(true, {
    id: layerId,
    type: layerType,
    scope: 'modal',
    blocksLowerScopes: true,
    dismiss: onClose,
  })
  return createPortal(
    <div className="scrim">
      <div
        {...trap}
        role="dialog"
        aria-modal="true"
        aria-labelledby={nameId}
        className={`dialog ${className}`}
        style={style}
        data-shortcut-scope="modal"
      >
        {(title || onClose) && (
          <header>
            <h2 id={title ? nameId : undefined} className="grow">
              {title}
            </h2>
            {onClose && <CloseButton onClick={onClose} />}
          </header>
        )}
        <div className="body" id={title ? undefined : nameId}>
          {children}
        </div>
        {footer && <footer>{footer}</footer>}
      </div>
    </div>,
    document.body,
  )
}

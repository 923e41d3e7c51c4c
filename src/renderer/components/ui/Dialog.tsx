import { type CSSProperties, type ReactNode, useId } from 'react'
import { createPortal } from 'react-dom'
import type { ShortcutLayer } from '#renderer/shortcuts/shortcut-layer.ts'
import { useShortcutLayer } from '#renderer/shortcuts/use-shortcuts.ts'
import { CloseButton } from './CloseButton.tsx'
import { useFocusTrap } from './use-focus-trap.ts'

interface DialogFrameProps {
  /** Names the dialog among the things that Escape closes. */
  layerId: string
  layerType?: ShortcutLayer['type']
  /** The id of the element with the dialog's name. */
  nameId: string
  /** Absent when only the dialog's own buttons close it. */
  onClose?: () => void
  children: ReactNode
  className?: string
  /** For a width or height of its own. */
  style?: CSSProperties
}

/** What every dialog is, whatever it holds: above the whole page, with the focus while it is open. */
export function DialogFrame({
  layerId,
  layerType = 'modal',
  nameId,
  onClose,
  children,
  className = '',
  style,
}: DialogFrameProps) {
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
        {children}
      </div>
    </div>,
    document.body,
  )
}

interface DialogProps extends Omit<DialogFrameProps, 'nameId'> {
  title?: ReactNode
  footer?: ReactNode
}

/** A decision or a form. */
export function Dialog({ title, footer, children, ...frame }: DialogProps) {
  const nameId = useId()
  const { onClose } = frame
  return (
    <DialogFrame {...frame} nameId={nameId}>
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
    </DialogFrame>
  )
}

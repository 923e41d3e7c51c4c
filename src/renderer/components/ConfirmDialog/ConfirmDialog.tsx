/*
 * Draws one confirmation and reports the pressed button through its callbacks, without keeping any
 * state about the question. The request supplies the wording and the style, and `TEXTS` fills in
 * for missing cancel and confirm labels. Closing is up to the owner, which has to stop rendering
 * it.
 */
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ConfirmRequest } from './confirm-request.ts'
import './confirm-dialog.css'

const TEXTS = {
  zh: { cancel: '取消', confirm: '确定' },
  en: { cancel: 'Cancel', confirm: 'Confirm' },
}

interface ConfirmDialogProps extends ConfirmRequest {
  onConfirm: () => void
  /**
   * Not called for a notice, whose cancel button isn't drawn.
   */
  onCancel: () => void
  /** The third button needs both this and a `saveLabel`. */
  onSave?: () => void
}

/** Stays until one of its buttons is pressed. */
export function ConfirmDialog({
  title,
  message,
  danger,
  isNotice,
  cancelLabel,
  confirmLabel,
  saveLabel,
  onCancel,
  onConfirm,
  onSave,
}: ConfirmDialogProps) {
  const texts = TEXTS[useLanguage()]
  // When there is a save button, it is the primary one and the confirm button becomes plain,
  // unless `danger` marks it.
  const canSave = !!saveLabel && !!onSave
  return (
    <Dialog
      layerId="confirm-dialog"
      layerType="confirmDialog"
      className="confirm-dialog"
      title={title}
      footer={
        <>
          {!isNotice && (
            <button type="button" className="btn" onClick={onCancel}>
              {cancelLabel || texts.cancel}
            </button>
          )}
          <button
            type="button"
            className={`btn ${danger ? 'danger' : canSave ? '' : 'primary'}`}
            onClick={onConfirm}
          >
            {confirmLabel || texts.confirm}
          </button>
          {canSave && (
            <button type="button" className="btn primary" onClick={onSave}>
              {saveLabel}
            </button>
          )}
        </>
      }
    >
      {message}
    </Dialog>
  )
}

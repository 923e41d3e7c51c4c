/*
 * Gives the setting dialogs a common frame with a title, fields, a cancel button, a save button
 * and at times a second way to save. Both ways go through run, which lets one save happen at a
 * time, closes the dialog on success and shows the message on failure. The caller keeps the values
 * of the fields and supplies the saving. While a save runs, the fields and buttons are disabled
 * and closing is ignored.
 */
import { type FormEvent, type ReactNode, useId, useRef, useState } from 'react'
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { Notice } from '#renderer/components/ui/Notice.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import './setting-dialog.css'

const TEXTS = {
  zh: { cancel: '取消', isUnknown: '未能读取现有设置，保存后会覆盖它。' },
  en: { cancel: 'Cancel', isUnknown: 'The present setting could not be read. Saving replaces it.' },
}

/** Answers false when the dialog has to stay open. Fails with a text for the user. */
type Save = () => Promise<unknown>

interface SettingDialogProps {
  layerId: string
  title: string
  /** In pixels. */
  width: number
  className?: string
  submitLabel: string
  /** In place of the label while it saves. */
  savingLabel?: string
  canSubmit?: boolean
  onSubmit: Save
  /** Another way to save. */
  alternative?: { label: string; onSelect: Save }
  /** What is stored couldn't be read. */
  isUnknown?: boolean
  onClose: () => void
  children: ReactNode
}

/** A short form that closes once it is saved, and else tells why it isn't. */
export function SettingDialog({
  layerId,
  title,
  width,
  className = '',
  submitLabel,
  savingLabel = submitLabel,
  canSubmit = true,
  onSubmit,
  alternative,
  isUnknown,
  onClose,
  children,
}: SettingDialogProps) {
  const texts = TEXTS[useLanguage()]
  // Ties the save button to the form, since the footer lies outside the form element.
  const formId = useId()
  const [isSaving, setIsSaving] = useState(false)
  const [error, setError] = useState<string>()
  // A ref beside isSaving because state changes only with the next render: a second click before
  // that would still see isSaving as false, but finds this already true.
  const isBusy = useRef(false)

  const run = async (save: Save) => {
    if (isBusy.current) return
    isBusy.current = true
    setIsSaving(true)
    setError(undefined)
    try {
      // Only a strict false keeps the dialog open, so a save that returns nothing counts as done.
      if ((await save()) !== false) onClose()
    } catch (error) {
      setError(getErrorMessage(error))
    } finally {
      // Released on failure too, so that the user can try again or cancel.
      isBusy.current = false
      setIsSaving(false)
    }
  }
  const close = () => {
    // Keeps the dialog there until the result is known, so that a failure still has a place to
    // appear.
    if (!isBusy.current) onClose()
  }
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    if (canSubmit) void run(onSubmit)
  }
  return (
    <Dialog
      layerId={layerId}
      className={`setting-dialog ${className}`}
      style={{ width: `min(${width}px, 100%)` }}
      title={title}
      onClose={close}
      footer={
        <>
          {alternative && (
            <button
              type="button"
              className="btn quiet alternative"
              disabled={isSaving}
              onClick={() => run(alternative.onSelect)}
            >
              {alternative.label}
            </button>
          )}
          <button type="button" className="btn" disabled={isSaving} onClick={close}>
            {texts.cancel}
          </button>
          <button type="submit" form={formId} className="btn primary" disabled={isSaving || !canSubmit}>
            {isSaving ? savingLabel : submitLabel}
          </button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <fieldset disabled={isSaving}>
          {isUnknown && <Notice kind="warning">{texts.isUnknown}</Notice>}
          {children}
          {error && <Notice kind="error">{error}</Notice>}
        </fieldset>
      </form>
    </Dialog>
  )
}

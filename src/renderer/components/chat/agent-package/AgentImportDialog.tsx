/*
 * Asks for an optional password and hands it to `onImport` when the form is submitted. Choosing
 * the archive, running the import and telling how it ended are the caller's part; `isImporting`
 * comes back from there and switches the button's label and the progress row. The typed password
 * is the only state held here, so it survives a failed attempt for as long as the caller keeps the
 * dialog mounted.
 */
import { type FormEvent, useId, useState } from 'react'
import { Dialog } from '#renderer/components/ui/Dialog.tsx'
import { Field } from '#renderer/components/ui/Field.tsx'
import { useLanguage } from '#renderer/text/use-language.ts'
import { PackageProgress } from './PackageProgress.tsx'
import './agent-package.css'

const TEXTS = {
  zh: {
    title: '导入智能体',
    notice: '选择导出的 Agent zip 文件进行导入，如有密码请先输入。',
    password: '密码（无密码留空）',
    placeholder: '输入解压密码',
    cancel: '取消',
    importing: '导入中...',
    import: '选择文件并导入',
  },
  en: {
    title: 'Import Agent',
    notice: 'Select an exported Agent zip file. Enter password if encrypted.',
    password: 'Password (leave empty if none)',
    placeholder: 'Enter password',
    cancel: 'Cancel',
    importing: 'Importing...',
    import: 'Select File & Import',
  },
}

interface AgentImportDialogProps {
  isImporting: boolean
  onImport: (password: string) => void
  onStop: () => void
  onClose: () => void
}

/** Stays open until an import has succeeded, so that a wrong password can be corrected. */
export function AgentImportDialog({ isImporting, onImport, onStop, onClose }: AgentImportDialogProps) {
  const texts = TEXTS[useLanguage()]
  // The submit button is passed in the dialog's footer, outside the form element, so the two are
  // joined by this id. Without it the button would submit nothing.
  const formId = useId()
  const [password, setPassword] = useState('')
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault()
    // A second import must not begin while one runs. An empty field is passed on as an empty
    // string.
    if (!isImporting) onImport(password)
  }
  return (
    <Dialog
      layerId="agent-import-dialog"
      className="agent-package-dialog"
      title={texts.title}
      onClose={onClose}
      style={{ maxHeight: '80vh' }}
      footer={
        <>
          {isImporting && <PackageProgress onStop={onStop} />}
          <button type="button" className="btn" onClick={onClose}>
            {texts.cancel}
          </button>
          <button type="submit" form={formId} className="btn primary" disabled={isImporting}>
            {isImporting ? texts.importing : texts.import}
          </button>
        </>
      }
    >
      <p>{texts.notice}</p>
      <form id={formId} onSubmit={submit}>
        <Field label={texts.password}>
          <input
            type="password"
            className="input"
            autoComplete="off"
            placeholder={texts.placeholder}
            value={password}
            onChange={({ target }) => setPassword(target.value)}
          />
        </Field>
      </form>
    </Dialog>
  )
}

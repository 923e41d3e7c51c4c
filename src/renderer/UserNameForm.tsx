/*
 * Lets the user see and change the name they are called by. The saved name comes from the host on
 * mount; typing creates a draft that covers it until saving succeeds. Saved name and draft are
 * separate states, so a late answer from the host can't overwrite what is being typed.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { getBridge } from './client/host.ts'
import { useKeptState } from './state/use-kept-state.ts'
import type { Language } from './text/language.ts'

const TEXTS = {
  zh: { label: '怎么称呼你', save: '保存', saved: '已保存' },
  en: { label: 'Your name', save: 'Save', saved: 'Saved' },
}

export function UserNameForm({ language }: { language: Language }) {
  const texts = TEXTS[language]
  const [savedName, setSavedName] = useState('')
  // Null means untouched, which also disables the save button. An empty string is an edit: the
  // user has cleared the field.
  const [draft, setDraft] = useKeptState<string | null>('draft:user-name', null)
  // Success carries no text, so the confirmation is drawn from `texts` and follows a change of
  // language.
  const [notice, setNotice] = useState<{ kind: 'success' | 'error'; text?: string }>()

  useEffect(() => {
    getBridge()
      .getNameConfig()
      .then(
        ({ config }) => config.userNameCustomized && setSavedName(config.userName),
        (error) => setNotice({ kind: 'error', text: getErrorMessage(error) }),
      )
  }, [])

  const save = async (event: FormEvent) => {
    event.preventDefault()
    // `??` rather than `||`, so that a cleared field is saved as empty instead of bringing the old
    // name back.
    const name = (draft ?? savedName).trim()
    try {
      await getBridge().saveUserName(name)
      setSavedName(name)
      // Reached after the host has accepted the name. If saving fails, the draft stays in the
      // field for another try beside the error.
      setDraft(undefined)
      setNotice({ kind: 'success' })
    } catch (error) {
      setNotice({ kind: 'error', text: getErrorMessage(error) })
    }
  }

  return (
    <form className="field" onSubmit={save}>
      <label htmlFor="user-name">{texts.label}</label>
      <span className="input">
        <input
          id="user-name"
          value={draft ?? savedName}
          maxLength={10}
          autoComplete="off"
          onChange={(event) => {
            setDraft(event.target.value)
            // A notice about the last save no longer fits once the text changes.
            setNotice(undefined)
          }}
        />
        <button type="submit" className="btn quiet sm" disabled={draft === null}>
          {texts.save}
        </button>
      </span>
      <p role="status" className={notice?.kind === 'error' ? 'hint bad' : 'hint'}>
        {notice?.text ?? (notice && texts.saved)}
      </p>
    </form>
  )
}

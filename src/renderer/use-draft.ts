import { useState } from 'react'

/**
 * A text that the user is writing. It outlives the page, which ends whenever the window is hidden. Null means that
 * there is no draft.
 */
export function useDraft(name: string): [draft: string | null, setDraft: (text: string | null) => void] {
  const key = `draft:${name}`
  const [draft, setDraft] = useState(() => localStorage.getItem(key))
  return [
    draft,
    (text) => {
      if (text === null) localStorage.removeItem(key)
      else localStorage.setItem(key, text)
      setDraft(text)
    },
  ]
}

import { type RefObject, useCallback } from 'react'
import { useShortcuts } from '#renderer/shortcuts/use-shortcuts.ts'
import type { TextEdit } from '#renderer/state/text-edit.ts'
import { useLatest } from '#renderer/state/use-latest.ts'
import { applyTextEdit } from './apply-text-edit.ts'
import { changeComposerDraft, getComposerDraft } from './composer-draft.ts'

/** Changes the text of an agent, which may not be on screen any more. */
export type ChangeText = (tabId: string, edit: (text: string, caret: number) => TextEdit) => void

/** For what comes while the user does something else. */
export function useTextChange(shownTabId: string, field: RefObject<HTMLTextAreaElement | null>): ChangeText {
  const latestTabId = useLatest(shownTabId)
  const { context } = useShortcuts()
  return useCallback(
    function changeText(tabId, edit) {
      const textarea = field.current
      if (!textarea || tabId !== latestTabId.current || document.activeElement !== textarea) {
        const { text } = getComposerDraft(tabId)
        changeComposerDraft(tabId, { text: edit(text, text.length).content })
      } else if (context.getSnapshot().isComposing) {
        // Nothing may come between the letters of a character.
        const changeLater = () => setTimeout(() => changeText(tabId, edit))
        textarea.addEventListener('compositionend', changeLater, { once: true })
      } else {
        const { value, selectionStart } = textarea
        const changed = edit(value, selectionStart)
        if (changed.content !== value) applyTextEdit(textarea, changed)
      }
    },
    [field, latestTabId, context],
  )
}

/*
 * Remembers where the caret stands in the field and whether it got there by typing, and joins this
 * with the tab's text into a Writing. Events of the field go through followCaret into the cursor
 * state; edits go through apply, which changes the field first and then sets the cursor itself.
 */
import { type RefObject, type SyntheticEvent, useMemo, useState } from 'react'
import type { TextEdit } from '#renderer/state/text-edit.ts'
import { applyTextEdit } from './apply-text-edit.ts'
import type { Writing } from './suggestions/writing.ts'

interface Cursor {
  tabId: string
  caret?: number
  isTyping: boolean
}

/** Also answers the handler for what may move the caret in the field. */
export function useWriting(
  tabId: string,
  text: string,
  field: RefObject<HTMLTextAreaElement | null>,
): [writing: Writing, followCaret: (event: SyntheticEvent<HTMLTextAreaElement>) => void] {
  const [cursor, setCursor] = useState<Cursor>()
  // A cursor left by another tab counts as none, so after a switch the caret is undefined until
  // the field reports one.
  const { caret, isTyping = false } = cursor?.tabId === tabId ? cursor : {}
  const writing = useMemo(
    () => ({
      tabId,
      text,
      caret,
      isTyping,
      apply(edit: TextEdit) {
        if (!field.current) return
        applyTextEdit(field.current, edit)
        setCursor({ tabId, caret: edit.caret, isTyping: false })
      },
    }),
    [tabId, text, caret, isTyping, field],
  )
  const followCaret = ({ type, currentTarget }: SyntheticEvent<HTMLTextAreaElement>) => {
    const { selectionStart, selectionEnd } = currentTarget
    const next = selectionStart === selectionEnd ? selectionStart : undefined
    // An event that follows the change but finds the caret in the same place keeps isTyping. After
    // typing up to 5, a report of 5 leaves it true, and a report of 3 makes it false.
    const isTyped = type === 'change' || (isTyping && next === caret)
    if (next !== caret || isTyped !== isTyping) setCursor({ tabId, caret: next, isTyping: isTyped })
  }
  return [writing, followCaret]
}

import { replaceTextRange, type TextEdit } from '#renderer/state/text-edit.ts'
import type { MentionQuery } from './mention-tokens.ts'

/** What stands in the text, and where the user is writing. */
export interface Writing {
  tabId: string
  text: string
  /** Undefined until the user has pressed a key or clicked, and while text is selected. */
  caret: number | undefined
  /** The caret stands behind what was typed last. */
  isTyping: boolean
  apply: (edit: TextEdit) => void
}

/** Puts a token in the place of what was typed to find it. */
export function writeToken({ text, caret = 0, apply }: Writing, query: MentionQuery, token: string): void {
  apply(replaceTextRange(text, query.position, caret, token))
}

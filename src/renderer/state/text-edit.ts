/** A text after a change, and where the caret stands in it. */
export interface TextEdit {
  content: string
  caret: number
}

export function replaceTextRange(text: string, start: number, end: number, insertion: string): TextEdit {
  return { content: text.slice(0, start) + insertion + text.slice(end), caret: start + insertion.length }
}

/** What the field would hold after typing the text over its selection. */
export function insertTextAtCaret(
  { value, selectionStart, selectionEnd }: HTMLTextAreaElement,
  insertion: string,
): TextEdit {
  return replaceTextRange(value, selectionStart, selectionEnd, insertion)
}

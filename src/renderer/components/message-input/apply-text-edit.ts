import type { TextEdit } from '#renderer/state/text-edit.ts'

/** Changes the field as typing does: undo takes it back, and the page hears of it. The field has the focus then. */
export function applyTextEdit(field: HTMLTextAreaElement, { content, caret }: TextEdit): void {
  const { value } = field
  const start = countEqual(value, content, (text, index) => text.charCodeAt(index))
  const end = countEqual(value.slice(start), content.slice(start), (text, index) =>
    text.charCodeAt(text.length - 1 - index),
  )
  field.focus()
  if (value !== content) {
    field.setSelectionRange(start, value.length - end)
    insertText(field, content.slice(start, content.length - end))
  }
  field.setSelectionRange(caret, caret)
}

function insertText(field: HTMLTextAreaElement, text: string): void {
  // Only the browser's own command is known to its undo.
  if (document.execCommand?.(text ? 'insertText' : 'delete', false, text)) return
  field.setRangeText(text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/** How much of two texts is the same, seen from one end. It ends with a whole character. */
function countEqual(a: string, b: string, unitAt: (text: string, index: number) => number): number {
  const length = Math.min(a.length, b.length)
  let count = 0
  while (count < length && unitAt(a, count) === unitAt(b, count)) count++
  while (count > 0 && (unitAt(a, count - 1) & 0xf800) === 0xd800) count--
  return count
}

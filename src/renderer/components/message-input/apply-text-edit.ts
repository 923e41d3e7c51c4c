import type { TextEdit } from '#renderer/state/text-edit.ts'

/** The browser takes milliseconds to type each line, and more for the later ones. */
const MAX_TYPED_LINES = 20

/** Changes the field as typing does: undo takes it back, and the page hears of it. The field has the focus then. */
export function applyTextEdit(field: HTMLTextAreaElement, { content, caret }: TextEdit): void {
  field.focus()
  if (field.value !== content && !typeChange(field, content)) {
    // The page watches the field's own setter.
    const { set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!
    set?.call(field, content)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  field.setSelectionRange(caret, caret)
}

/** Only the browser's own command is known to its undo. It acts where the focus is. */
function typeChange(field: HTMLTextAreaElement, content: string): boolean {
  if (document.activeElement !== field || !document.execCommand) return false
  const { value } = field
  const start = countEqual(value, content, (text, index) => text.charCodeAt(index))
  const end = countEqual(value.slice(start), content.slice(start), (text, index) =>
    text.charCodeAt(text.length - 1 - index),
  )
  const insertion = content.slice(start, content.length - end)
  if (insertion.split('\n').length > MAX_TYPED_LINES) return false
  field.setSelectionRange(start, value.length - end)
  return document.execCommand(insertion ? 'insertText' : 'delete', false, insertion)
}

/** How much of two texts is the same, seen from one end. It ends with a whole character. */
function countEqual(a: string, b: string, unitAt: (text: string, index: number) => number): number {
  const length = Math.min(a.length, b.length)
  let count = 0
  while (count < length && unitAt(a, count) === unitAt(b, count)) count++
  while (count > 0 && (unitAt(a, count - 1) & 0xf800) === 0xd800) count--
  return count
}

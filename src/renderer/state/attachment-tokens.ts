import type { ComposerFile, ComposerImage } from './composer-attachment.ts'
import { replaceTextRange, type TextEdit } from './text-edit.ts'

/** An attachment as the user can name it in the text. */
export interface OrderedAttachment {
  id: string
  name: string
  path: string
  order: number
  isImage: boolean
}

export function orderAttachments(images: ComposerImage[], files: ComposerFile[]): OrderedAttachment[] {
  const toEntry =
    (isImage: boolean, firstPlace: number) =>
    (
      { id, name, path, attachmentOrder }: ComposerImage | ComposerFile,
      index: number,
    ): OrderedAttachment => ({
      id,
      name,
      path,
      order: attachmentOrder ?? firstPlace + index,
      isImage,
    })
  return [...images.map(toEntry(true, 0)), ...files.map(toEntry(false, images.length))].sort(
    (a, b) => a.order - b.order || a.id.localeCompare(b.id),
  )
}

export function formatAttachmentToken(_attachment: OrderedAttachment, position: number): string {
  return `@附件${position + 1}@`
}

/**
 * Lets the tokens in a text follow a change of the attachments: they are numbered anew, those of removed attachments
 * go, and those of new ones are written at the caret.
 */
export function reconcileAttachmentTokens(
  text: string,
  previous: OrderedAttachment[],
  current: OrderedAttachment[],
  caret = text.length,
): TextEdit {
  const position = Math.min(Math.max(caret, 0), text.length)
  let before = text.slice(0, position)
  let after = text.slice(position)
  if (previous.some(({ id }, index) => current[index]?.id !== id)) {
    before = renumberAttachmentTokens(before, previous, current)
    after = renumberAttachmentTokens(after, previous, current)
  }
  const previousIds = new Set(previous.map(({ id }) => id))
  const newTokens = current
    .filter(({ id }) => !previousIds.has(id))
    .map((attachment) => formatAttachmentToken(attachment, current.indexOf(attachment)))
    .filter((token) => !(before + after).includes(token))
  return insertTokensAtCaret(before, after, newTokens)
}

/** Stands for a token that goes. Nobody types these characters. */
const REMOVED_TOKEN = '\uE000attachment\uE001'

function renumberAttachmentTokens(
  text: string,
  previous: OrderedAttachment[],
  current: OrderedAttachment[],
): string {
  const renumbered = text.replace(/@附件([1-9]\d*)@/g, (token, number) => {
    const attachment = previous[number - 1]
    if (!attachment) return token
    const position = current.findIndex(({ id }) => id === attachment.id)
    return position < 0 ? REMOVED_TOKEN : formatAttachmentToken(attachment, position)
  })
  return removeTokensWithSpacing(renumbered)
}

/** Each takes a blank along, so that none is left doubled or at an end of the text. */
function removeTokensWithSpacing(text: string): string {
  let rest = text
  let place = rest.lastIndexOf(REMOVED_TOKEN)
  while (place >= 0) {
    const before = rest.slice(0, place)
    const after = rest.slice(place + REMOVED_TOKEN.length)
    if (!after) rest = before.replace(/[ \t]$/, '')
    else if (!before) rest = after.replace(/^[ \t]/, '')
    else rest = before + (/\s$/.test(before) ? after.replace(/^\s/, '') : after)
    place = rest.lastIndexOf(REMOVED_TOKEN)
  }
  return rest
}

function insertTokensAtCaret(before: string, after: string, tokens: string[]): TextEdit {
  if (tokens.length === 0) return { content: before + after, caret: before.length }
  const spaceBefore = before && !/\s$/.test(before) ? ' ' : ''
  const spaceAfter = /^\s/.test(after) ? '' : ' '
  return replaceTextRange(
    before + after,
    before.length,
    before.length,
    spaceBefore + tokens.join(' ') + spaceAfter,
  )
}

/*
 * Checks how attachments are put in order and how their numbered tokens in the text follow changes
 * to the list. A token's number is the attachment's place in the list, counted from 1. The table
 * writes text and caret as one string, before and after.
 */
import { expect, test } from 'vitest'
import { orderAttachments, reconcileAttachmentTokens } from './attachment-tokens.ts'

const attach = (...ids: string[]) =>
  ids.map((id, order) => ({ id, name: id, path: `/${id}`, order, isImage: false }))

test('attachments are ordered by their numbers, images before files without one', () => {
  const fields = { path: '/p', name: 'n', size: 0, type: '' }
  const images = [
    { ...fields, id: 'b' },
    { ...fields, id: 'late', attachmentOrder: 9 },
  ]
  const files = [
    { ...fields, id: 'c' },
    { ...fields, id: 'a', attachmentOrder: 0 },
  ]
  // `b` and `c` have no number and get 0 and 2, their places when the files are counted after the
  // images. `a` shares 0 with `b` and is expected first.
  expect(orderAttachments(images, files).map(({ id, order, isImage }) => [id, order, isImage])).toEqual([
    ['a', 0, false],
    ['b', 0, true],
    ['c', 2, false],
    ['late', 9, true],
  ])
})

// `|` marks the caret.
test.each([
  ['a new one is written at the caret', 'see|', [], ['x'], 'see @附件1@ |'],
  ['alone it needs no blank before it', '|', [], ['x'], '@附件1@ |'],
  ['between blanks it needs none', 'a | b', ['x'], ['x', 'y', 'z'], 'a @附件2@ @附件3@| b'],
  ['one that the user typed already is left', 'a @附件1@|', [], ['x'], 'a @附件1@|'],
  ['a removed one takes a blank along', '@附件1@ word @附件2@|', ['x', 'y'], ['y'], 'word @附件1@|'],
  ['wherever it stands', 'a @附件1@ b @附件1@|', ['x'], [], 'a b|'],
  ['on both sides of the caret', 'a @附件1@ |b @附件2@', ['x', 'y'], ['y'], 'a |b @附件1@'],
  ['swapped ones swap their numbers', '@附件1@, @附件2@|', ['x', 'y'], ['y', 'x'], '@附件2@, @附件1@|'],
  ['unknown numbers are plain text', '@附件7@ @附件10@|', ['x', 'y'], ['y'], '@附件7@ @附件10@|'],
])('tokens follow their attachments: %s', (_, text, previous, current, expected) => {
  // `see|` becomes the text `see` with the caret at 3.
  const edit = reconcileAttachmentTokens(
    text.replace('|', ''),
    attach(...previous),
    attach(...current),
    text.indexOf('|'),
  )
  // Putting the mark back lets one comparison check both text and caret.
  expect(`${edit.content.slice(0, edit.caret)}|${edit.content.slice(edit.caret)}`).toBe(expected)
})

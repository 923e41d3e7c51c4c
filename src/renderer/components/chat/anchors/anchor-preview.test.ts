/*
 * Checks that a preview keeps the typed question without its references, hints and markers. Where
 * no text remains it must count the attachments, taken from the message's fields or from the
 * references in its text, and a message with neither gets a fixed phrase.
 */
import { expect, it } from 'vitest'
import { buildAnchorPreview } from './anchor-preview.ts'

const attachment = { id: 'a', path: '/a', name: 'a', size: 1, type: 'text/plain' }

it.each([
  ['[参考文件1]: /tmp/a.csv\n\n[参考图1]: /tmp/b.png\n\nCompare\n\n[系统提示: be quick]', {}, 'Compare'],
  ['Why?\n\n[系统提示:\nfolders\n[/系统提示]', {}, 'Why?'],
  ['[参考图1]: /tmp/b.png\n⟦korvane-file:edit:/tmp/c.txt⟧', {}, '图片附件 1 个'],
  [
    '',
    { uploadedImages: [attachment], uploadedFiles: [attachment, attachment] },
    '图片附件 1 个，文件附件 2 个',
  ],
  [' ', {}, '空白提示词'],
])('shows of %j what the user asked', (content, fields, preview) => {
  const message = { id: 'm', role: 'user', timestamp: 1, content, ...fields } as const
  expect(buildAnchorPreview(message, 'zh')).toBe(preview)
})

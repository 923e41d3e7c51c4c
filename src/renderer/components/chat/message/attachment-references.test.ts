/*
 * Checks that reference lines become entries sorted by number, with either kind of line end.
 */
import { expect, it } from 'vitest'
import { extractReferenceFiles, extractReferenceImages } from './attachment-references.ts'

it('takes the lines that name attachments out of a user message', () => {
  const sent =
    '[参考文件2]: ~/b.txt\r\n[参考文件1]: C:\\a.txt\n\n[参考图1]: /c.png \n\n看 [参考图2]: x\n\n\n\n好'
  const images = extractReferenceImages(sent)
  expect(images.entries).toEqual([{ index: 1, path: '/c.png', name: 'c.png' }])
  const files = extractReferenceFiles(images.text)
  expect(files.entries.map(({ path, name }) => [path, name])).toEqual([
    ['C:\\a.txt', 'a.txt'],
    ['~/b.txt', 'b.txt'],
  ])
  // '[参考图2]' stays, as it doesn't begin its line. The four line breaks before '好' shrink to two.
  expect(files.text).toBe('看 [参考图2]: x\n\n好')
})

/*
 * Pins which texts count as local file paths, which file they lead to, and which sources are
 * videos. Recognizing and normalizing are checked separately: a text that is refused as a path
 * still has a normalized form.
 */
import { expect, it } from 'vitest'
import { isLocalFileLink, isLocalFilePath, isVideoSource, normalizeAgentFilePath } from './agent-file-path.ts'

// A position such as `:12:4` is dropped, and relative paths are placed under `~/`. `/100%/a.txt`
// holds no valid escape and stays as it is. The last two rows mark the limit: 1024 characters pass
// with the slash included, 1025 don't.
it.each([
  ['/home/ada/notes.md:12:4', true, '/home/ada/notes.md'],
  ['~/notes.md', true, '~/notes.md'],
  ['../notes.md', true, '~/../notes.md'],
  ['C:\\work\\a b.txt', true, 'C:\\work\\a b.txt'],
  ['/100%/a.txt', true, '/100%/a.txt'],
  ['src/notes.md', false, '~/src/notes.md'],
  ['//server/share/a.png', false, '/server/share/a.png'],
  ['/%2Fserver/share/a.png', true, '/server/share/a.png'],
  ['/* a comment */', false, '/* a comment */'],
  ['https://example.com/a', false, '~/https://example.com/a'],
  ['/a\n', false, '/a'],
  [`/${'a'.repeat(1023)}`, true, `/${'a'.repeat(1023)}`],
  [`/${'a'.repeat(1024)}`, false, `/${'a'.repeat(1024)}`],
])('%j: a path is %s, its file %s', (text, isPath, file) => {
  expect(isLocalFilePath(text)).toBe(isPath)
  expect(normalizeAgentFilePath(text)).toBe(file)
})

it('reads addresses of files', () => {
  expect(isLocalFileLink('C:%5Cwork%5Ca.txt')).toBe(true)
  expect(normalizeAgentFilePath('C:%5Cwork%5Ca.txt')).toBe('C:\\work\\a.txt')
  expect(isLocalFileLink('file:///home/ada/a%20b.txt')).toBe(true)
  expect(normalizeAgentFilePath('file:////server/a%20b.txt')).toBe('/server/a b.txt')
  // Case and query don't matter, but the last extension decides.
  expect(isVideoSource('~/a.MP4?t=3')).toBe(true)
  expect(isVideoSource('~/a.mp4.png')).toBe(false)
})

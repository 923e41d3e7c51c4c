/*
 * Checks applyEdits with two tables, one of edits and their exact result, the other of edits that
 * must throw a certain reason. Line ends are compared literally, so a lost or added carriage
 * return fails the test.
 */
import { expect, test } from 'vitest'
import { applyEdits } from './text-edits.ts'

// The text "$&$1" would be expanded by String.replace, so it shows that new text goes in
// literally.
test.each<[what: string, original: string, edits: [oldText: string, newText: string][], edited: string]>([
  [
    'several places, in any order',
    'a b c',
    [
      ['c', 'b'],
      ['a', '$&$1'],
    ],
    '$&$1 b b',
  ],
  ['Windows line ends', '1\r\n2\r\n3\r\n', [['2\n3', 'x\ny\r\nz']], '1\r\nx\r\ny\r\nz\r\n'],
  [
    'text between Windows line ends',
    '1\r\n2\r\n',
    [
      ['\n2', ''],
      ['1', 'a\nb'],
    ],
    'a\r\nb\r\n',
  ],
  [
    'mixed line ends, which all stay',
    'a\nb\r\nc\nd',
    [
      ['b\nc', 'x\ny'],
      ['d', 'e'],
    ],
    'a\nx\r\ny\ne',
  ],
  ['the last line', 'a\r\nb', [['b', 'c\nd']], 'a\r\nc\r\nd'],
  ['a carriage return that is meant', 'a\nb\n', [['a', 'a\r\n']], 'a\r\n\nb\n'],
])('%s', (_, original, edits, edited) => {
  expect(
    applyEdits(
      original,
      edits.map(([oldText, newText]) => ({ oldText, newText })),
    ),
  ).toBe(edited)
})

// In the overlap case edits[1] starts at 0 and edits[0] at 4, so sorting by position makes the
// message name edits[1] first.
test.each<[oldTexts: string[], reason: string]>([
  [['a', 'missing'], 'edits[1] 的 oldText 在文件中未找到'],
  [['b'], 'edits[0] 的 oldText 在文件中出现 2 次'],
  [[''], 'edits[0] 的 oldText 不能为空'],
  [['c b', 'a b c'], 'edits[1] 与 edits[0] 修改的内容重叠'],
])('%j fails with a reason', (oldTexts, reason) => {
  expect(() =>
    applyEdits(
      'a b c b',
      oldTexts.map((oldText) => ({ oldText, newText: '' })),
    ),
  ).toThrow(reason)
})

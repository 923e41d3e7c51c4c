/*
 * Feeds broken tables through the repair and compares the whole text, then checks that a range
 * still covers the same words afterwards.
 */
import { expect, test } from 'vitest'
import { fixMarkdownTables, fixMarkdownTablesWithRange } from './markdown-table.ts'

const lines = (...text: string[]) => text.join('\n')

// In the first case the second line splits into two separators and the cells 1, 2, 3. Those three
// become the first data row, and the separators are filled up to the header's three columns.
test.each([
  [
    'a separator that runs on into the first data row',
    lines('|a|b|c|', '|---|---| 1 | 2 | 3 |', '|4|5|', 'end'),
    lines('| a | b | c |', '| --- | --- | --- |', '| 1 | 2 | 3 |', '| 4 | 5 |  |', 'end'),
  ],
  [
    'too few separators and too many cells',
    lines('|a|b|c|', '|:-|-:|', '|1|2|3|4|'),
    lines('| a | b | c |', '| :--- | ---: | --- |', '| 1 | 2 | 3 |'),
  ],
  [
    'a second separator ends the table',
    lines('|a|', '|:-:|', '|1|', '|-|', '|2|'),
    lines('| a |', '| :---: |', '| 1 |', '|-|', '|2|'),
  ],
  [
    'escaped pipes stay in their cell, also without a closing pipe; those in code spans split',
    lines('|a|b', '|-|-', '|x\\|y|z\\|', '|`p|q`|r|'),
    lines('| a | b |', '| --- | --- |', '| x\\|y | z\\| |', '| `p | q` |'),
  ],
  [
    'indentation and carriage returns go from rebuilt rows only',
    lines('- list|\r', '  |a|\r', '  |-|\r', 'end\r'),
    lines('- list|\r', '| a |', '| --- |', 'end\r'),
  ],
  [
    'fenced tables stay, later ones are repaired',
    lines('```md', '~~~', '|a|', '|-|', '```', '|a|', '|-|'),
    lines('```md', '~~~', '|a|', '|-|', '```', '| a |', '| --- |'),
  ],
  ['rows without a separator stay', lines('|a|b|', '|c|d|'), lines('|a|b|', '|c|d|')],
])('%s', (_, markdown, fixed) => {
  expect(fixMarkdownTables(markdown)).toBe(fixed)
  // Repaired text must pass through unchanged, so repeating the repair is harmless.
  expect(fixMarkdownTables(fixed)).toBe(fixed)
})

test('a range moves with the text around repaired tables', () => {
  const markdown = lines('|a|', '|-|', 'after')
  const start = markdown.indexOf('after')
  // The text before `after` grows from 8 to 14 characters, so the start moves to 14; the end of
  // 999 is first clamped to the text's length.
  const fixed = fixMarkdownTablesWithRange(markdown, start, 999)
  expect(fixed.markdown.slice(fixed.rangeStart, fixed.rangeEnd)).toBe('after')
  // Both ends are clamped to the length 5, and an end before the start is raised to it.
  expect(fixMarkdownTablesWithRange('plain', 9, 2)).toEqual({ markdown: 'plain', rangeStart: 5, rangeEnd: 5 })
})

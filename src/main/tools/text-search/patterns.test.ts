/*
 * Checks the two kinds of patterns without touching any files: how file patterns expand and which
 * base names they admit, and which text patterns a line holds. Expected lists are written as one
 * text joined by spaces, so order and repetition count as well.
 */
import { expect, test } from 'vitest'
import { createFilePatternMatcher, expandFilePattern } from './file-pattern.ts'
import { createTextPatternMatcher } from './text-pattern.ts'

const digits = '{0,1,2,3,4,5,6,7,8,9}'

test.each([
  ['*.{txt,log,csv}', '*.txt *.log *.csv'],
  ['{a,b}{c,d}', 'ac ad bc bd'],
  ['{a,{b,c}}', 'a b c'],
  ['x{a,}', 'xa x'],
  ['{a} {a,b', '{a} {a,b'],
  ['{a\\,b,c}', 'a\\,b c'],
  ['\\{a,b}', '\\{a,b}'],
  ['', ''],
])('the file pattern %j stands for %j', (pattern, expanded) => {
  expect(expandFilePattern(pattern).join(' ')).toBe(expanded)
})

test('a file pattern stands for a hundred others at most', () => {
  expect(expandFilePattern(digits + digits)).toHaveLength(100)
  // The first two groups leave 100 globs waiting. Taking one out and adding its two options makes
  // 99 + 2 = 101, which is over the limit.
  expect(() => expandFilePattern(`${digits}${digits}{0,1}`)).toThrow(
    'filePattern brace 展开不能超过 100 个模式',
  )
})

test.each([
  ['*.md', 'README.md', 'notes.MD a.md.bak'],
  ['?[1]*.ts', 'a[1].ts b[1]x.ts', 'a1.ts [1].ts a[1]ts'],
  ['{a}', '{a}', 'a'],
  ['', 'anything', ''],
])('the file pattern %j admits %j but not %j', (pattern, admitted, refused) => {
  // Dropping empty pieces keeps a blank column from adding a nameless file to the test.
  const names = [admitted, refused].flatMap((list) => list.split(' ').filter(Boolean))
  expect(names.filter(createFilePatternMatcher(pattern)).join(' ')).toBe(admitted)
})

test('a line tells which patterns it holds, in their order', () => {
  const find = (line: string, patterns: string[], regex = false, caseSensitive = true) =>
    createTextPatternMatcher({ patterns, regex, caseSensitive })(line).join(' ')
  expect(find('foo bar', ['bar', 'foo', 'no', 'foo'])).toBe('bar foo foo')
  expect(find('das äbc', ['ÄBC', 'x'], false, false)).toBe('ÄBC')
  expect(find('a.c abc', ['a.c', 'ABC', '^abc'], true)).toBe('a.c')
  expect(find('a.c abc', ['ABC$'], true, false)).toBe('ABC$')
  expect(() => find('', ['a', '("'], true)).toThrow(/^无效正则表达式 "\(\\"": /)
})

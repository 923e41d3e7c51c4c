/*
 * Checks when a tool's result counts as failed and which text is taken from it. The first test
 * goes from the flags to the texts, with phrases that must be noticed and near misses that must
 * not; the second gives the text extraction values of different shapes.
 */
import { expect, test } from 'vitest'
import { detectErrorInResult, extractResultText, isToolErrorResult } from './tool-outcome.ts'

test('a failed call is known by its flags or by what it says', () => {
  const result = { content: [{ type: 'text' as const, text: 'done' }] }
  expect(isToolErrorResult(result, false)).toBe(false)
  expect(isToolErrorResult(result, true)).toBe(true)
  expect(isToolErrorResult({ ...result, isError: true }, false)).toBe(true)
  expect(isToolErrorResult({ ...result, details: { success: false } }, false)).toBe(true)

  const failures = [
    'error: no such file',
    'Output\n错误: 失败',
    'sh: x: Command not found',
    'open: EACCES',
    'Process exited with code 2',
    'Traceback (most recent call last):',
    'TypeError\n    at run (file.js:10:5)',
    'Uncaught exception',
    '安全限制:x',
  ]
  expect(failures.filter((text) => !detectErrorInResult(text))).toEqual([])
  // Near misses: the full-width colon in "错误：x" isn't the one looked for, "Uncaught" counts at the
  // very start of the text but not on a later line, and a stack line needs four spaces before
  // "at".
  const successes = [
    '',
    ' \n',
    'No Error: here',
    '错误：x',
    'exited with code 0',
    'x\nUncaught x',
    '  at a:1:2',
  ]
  expect(successes.filter(detectErrorInResult)).toEqual([])
})

test('the text of a result leaves images out', () => {
  const image = { type: 'image', data: 'AAAA', mimeType: 'image/png' }
  const content = [{ type: 'text', text: 'a' }, image, { type: 'text', text: 'b' }]
  expect([undefined, 'text', { content }, { a: 1 }].map(extractResultText)).toEqual([
    '',
    'text',
    'a\nb',
    '{\n  "a": 1\n}',
  ])
})

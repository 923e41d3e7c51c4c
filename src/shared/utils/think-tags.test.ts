import { expect, test } from 'vitest'
import { protectMarkdownCode } from './markdown-code.ts'
import { stripThinkTags, stripVisibleThinkContent } from './think-tags.ts'

test('only thinking in front of the answer is removed', () => {
  const cases: Record<string, string> = {
    '<think>plan</think>\n\nAnswer': 'Answer',
    'Answer <think>x</think>': 'Answer <think>x</think>',
    '<THINKING>a</thinking>b': 'b',
    '<think>half a line\nAnswer': 'Answer',
    '</think> Answer': 'Answer',
    '<think>a</thinking>\nAnswer': 'Answer',
    '<think>a<think>b</think>\n< think >c\nd</ think >Answer</think>': 'Answer</think>',
    '<think>never ends': '',
  }
  for (const [text, answer] of Object.entries(cases)) expect(stripThinkTags(text)).toBe(answer)
  expect(stripThinkTags('<think>x</think> a ', { trim: false })).toBe('a ')
})

test('visible thinking goes everywhere but in code', () => {
  const cases: Record<string, string> = {
    'A<think>x\ny</think>B': 'AB',
    'A</think> <think> rest\r\nB': 'A \r\nB',
    '`<think>`': '`<think>`',
    '``a ` <think>`` <think>b': '``a ` <think>`` ',
    '  ~~~~\n<think>\n~~~\n</think>\n~~~~ \n<think>x': '  ~~~~\n<think>\n~~~\n</think>\n~~~~ \n',
    '```\n<think>': '```\n<think>',
  }
  for (const [text, shown] of Object.entries(cases)) expect(stripVisibleThinkContent(text)).toBe(shown)
})

test('code comes back unchanged, also when the text already holds a token', () => {
  const text = '\uE000korvane-code-0\uE001 `$& $1`\r\n```js\r\n\r\nlet a\r\n```\r\nend `open'
  const { masked, restore } = protectMarkdownCode(text)
  expect(masked).not.toContain('let a')
  expect(masked).toContain('\r\nend `open')
  expect(restore(masked)).toBe(text)
})

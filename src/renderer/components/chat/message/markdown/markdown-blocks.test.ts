/*
 * Checks that blocks rendered one by one look like the whole text, that growth leaves settled
 * blocks alone, and that overlong text is cut within a limit.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import { expect, it } from 'vitest'
import { type SplitMarkdown, splitMarkdown } from './markdown-blocks.ts'

/**
 * With 1002 characters it exceeds the least block length of 1000, so a cut may follow it.
 */
const PARAGRAPH = `${'x'.repeat(1000)}\n\n`
/**
 * An item has 103 characters, so ten of them, 1030, are enough for a cut inside the list.
 */
const LONG_LIST = `- ${'y'.repeat(100)}\n`.repeat(30)

/**
 * Paragraph tags and blanks don't count, since a list cut apart may be tight in one part and loose
 * in another.
 */
const render = (...texts: string[]) =>
  texts
    .map((text) => renderToStaticMarkup(createElement(Markdown, null, text)))
    .join('')
    .replace(/<\/?p>|\s+/g, '')
    // Parts of a long list are lists of their own, which look the same.
    .replace(/<\/(ul|ol)><\1(start="\d+")?>/g, '')

it.each([
  ['code with blank lines', '```\na\n\n# b\n````\n\n# c\n\n~~~~\n~~~\n\n# d\n~~~~\n\n'],
  ['code in a list item', '1. a\n   ```\n   b\n\nc\n\n- d\n\n  ```\n  e\n\n```\nf\n\ng\n```\n\n'],
  ['a list with blank lines', '- a\n\n  b\n\n- c\n   - d\n\ne\n\n3. f\n\n\tg\n4. h\n\n'],
  ['raw HTML', '<!-- a\n\n# b -->\n\n<pre>\n\n# c\n</pre>\n\n<div>\n\n# d\n\n</div>\n\n'],
  ['links defined elsewhere', '[a] and [b][A], [c]\n\n[a]: https://example.com "title"\n[c]: no link\n\n'],
])('%s: the parts read like the whole', (_, markdown) => {
  const text = `${(markdown + PARAGRAPH).repeat(3)}${LONG_LIST}\n${markdown}`
  const { blocks } = splitMarkdown(text)
  expect(blocks.length).toBeGreaterThan(5)
  expect(render(...blocks.map((block) => block.preface + block.text))).toBe(render(text))
})

it('changes only the last part while a text grows', () => {
  const text =
    `${PARAGRAPH}\`\`\`\na\n\nb\n\`\`\`\n\n[x]\n\n[x]: /y\n\n${'1. a list\n2. item\n'.repeat(100)}\n`.repeat(
      3,
    )
  const parts = splitMarkdown(text).blocks.map((block) => block.text)
  expect(parts.join('')).toBe(text)
  let known: SplitMarkdown | undefined
  for (let length = 0; length < text.length; length += 7) {
    // Each step goes on from the result before it, which must equal a fresh split of the same
    // text.
    known = splitMarkdown(text.slice(0, length), known)
    // The last block is still open and may change.
    const settled = known.blocks.slice(0, -1)
    expect(settled.map((block) => block.text)).toEqual(parts.slice(0, settled.length))
    expect(known.blocks).toEqual(splitMarkdown(text.slice(0, length)).blocks)
  }
})

it.each([
  ['code', '```ts\n', 'const a = 1\n', '```\n'],
  ['a table', '| a | b |\n|---|---|\n', '| 1 | 2 |\n', ''],
  ['a paragraph', '', 'Some words\n', ''],
  ['a line', '', 'some words ', '\n'],
  ['a line without blanks', '', '😀', '\n'],
])('cuts %s that is too long to be read at once', (_, head, line, end) => {
  const text = `${head}${line.repeat(20_000)}${end}`
  const { blocks } = splitMarkdown(text)
  expect(blocks.map((block) => block.text).join('')).toBe(text)
  expect(Math.max(...blocks.map((block) => block.text.length))).toBeLessThanOrEqual(30_000)
  // Later parts need the opening lines again as their preface; the first has them in its text.
  // `isWellFormed` fails if a cut halves an emoji.
  for (const { preface, text } of blocks.slice(1)) {
    expect(preface).toBe(head)
    expect(text.isWellFormed() && /^\S/.test(text)).toBe(true)
  }
})

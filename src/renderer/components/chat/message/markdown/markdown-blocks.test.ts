import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import { expect, it } from 'vitest'
import { splitMarkdownBlocks } from './markdown-blocks.ts'

const PARAGRAPH = `${'x'.repeat(1000)}\n\n`
const LONG_LIST = `- ${'y'.repeat(100)}\n`.repeat(30)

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
  const blocks = splitMarkdownBlocks(text)
  expect(blocks.length).toBeGreaterThan(5)
  expect(render(...blocks.map((block) => `${block.definitions}\n${block.text}`))).toBe(render(text))
})

it('changes only the last part while a text grows', () => {
  const text = `${PARAGRAPH}\`\`\`\na\n\nb\n\`\`\`\n\n${'1. a list\n2. item\n'.repeat(100)}\n`.repeat(3)
  const parts = splitMarkdownBlocks(text).map((block) => block.text)
  expect(parts.join('')).toBe(text)
  for (let length = 0; length < text.length; length += 7) {
    const settled = splitMarkdownBlocks(text.slice(0, length)).slice(0, -1)
    expect(settled.map((block) => block.text)).toEqual(parts.slice(0, settled.length))
  }
})

/*
 * Checks where a growing text is cut. Each case gives the part to be shown and the rest behind it;
 * both are joined, and the cut must fall exactly between them. An empty first part means that
 * nothing may be shown yet.
 */
import { expect, test } from 'vitest'
import { findRevealSegment } from './reveal-segment.ts'

/**
 * Filler of an exact length without punctuation, so that it offers no boundary of its own.
 */
const fill = (length: number) => 'word '.repeat(length).slice(0, length)

test.each([
  ['a text that ends well', 'All is well.', ''],
  ['no open code', '', 'Run `npm'],
  ['no open link', '', 'See [the docs](https://example.org/a'],
  ['no open bold text', '', 'It is **very'],
  ['no open marker', '', 'Done ⟦korvane-tool:4'],
  ['no path that may grow', '', 'See src/main'],
  ['no growing table', '', '| a | b |\n|---|---|\n| 1 | 2 |'],
  ['a table with text behind it', '| a | b |\n|---|---|\n| 1 | 2 |\n\nNext.', ''],

  ['up to a paragraph', `${fill(300)}\n\n`, `${fill(90)}, ${fill(600)}`],
  ['up to a sentence, with its quotes', `${fill(300)}。”`, `${fill(90)}, ${fill(600)}`],
  ['up to a comma', `${fill(300)}, `, fill(600)],
  ['half of it, when a sentence ends too early', `${fill(100)}. ${fill(400)}`, fill(502)],
  ['a whole link', `${fill(300)}[a, ${fill(300)}](b)`, fill(300)],
  ['a whole code span', `${fill(300)}\`a, ${fill(300)}\``, fill(300)],
  ['a whole address', `${fill(460)}https://example.org/${'a'.repeat(90)}`, ` ${fill(400)}`],
  ['nothing of an address that may grow', fill(300), `https://example.org/${'a'.repeat(290)}`],
  ['a whole table', `| a | b |\n|---|---|\n${'| 1 | 2 |\n'.repeat(60)}\n`, 'Next.'],
  ['long code by lines', `\`\`\`js\n${'let a\n'.repeat(79)}`, `let a\nlet ${'b'.repeat(500)}`],
])('shows %s', (_, shown, rest) => {
  // In the comma case 902 characters give a target of 451, and the last comma before it ends at
  // 302, past the minimum of 240.
  expect(findRevealSegment(shown + rest) ?? '').toBe(shown)
})

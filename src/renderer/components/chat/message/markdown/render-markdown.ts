import type { ReactNode } from 'react'
import Markdown, { type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import type { Processor } from 'unified'
import { WeightedLruCache } from '#renderer/agent-files/weighted-lru-cache.ts'
import type { StreamReveal } from '../displayed-text.ts'
import { filterMarkdownAddress, MARKDOWN_ELEMENTS } from './markdown-elements.tsx'
import { createStreamRevealPlugin } from './stream-reveal.ts'

/** Reading a text takes ten times as long as drawing it, and conversations are shown again and again. */
const rendered = new WeightedLruCache<ReactNode>({
  maxEntries: 2000,
  maxWeight: 400_000,
  getWeight: (_, markdown) => markdown.length,
})

const OPTIONS: Options = {
  components: MARKDOWN_ELEMENTS,
  urlTransform: filterMarkdownAddress,
}

/** They would gather at the end of each piece of text. */
const FOOTNOTES = ['gfmFootnoteDefinition', 'gfmFootnoteCall', 'gfmPotentialFootnoteCall']
const LINKS_AND_EMPHASIS = ['labelStartLink', 'labelStartImage', 'labelEnd', 'attention']

function without(this: Processor, constructs: string[]) {
  const data = this.data() as { micromarkExtensions?: object[] }
  data.micromarkExtensions ??= []
  data.micromarkExtensions.push({ disable: { null: constructs } })
}

/** In longer paragraphs, such as a log or data on one line, the search for links and emphasis would take seconds. */
const MAX_PARAGRAPH_LENGTH = 5000
const CODE_AND_TABLES = /^ {0,3}(`{3,}|~{3,})[\s\S]*?(?:^ {0,3}\1|(?![\s\S]))|^ {0,3}\|.*/gm

function hasLongParagraph(markdown: string): boolean {
  return (
    markdown.length > MAX_PARAGRAPH_LENGTH &&
    markdown.replace(CODE_AND_TABLES, '').length > MAX_PARAGRAPH_LENGTH
  )
}

/** So many quotes and lists within each other would take the parser minutes, or all of its stack. */
const DEEP_NESTING = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){50}/m

export function renderMarkdown(markdown: string, reveal?: StreamReveal): ReactNode {
  if (reveal) return read(markdown, { rehypePlugins: [createStreamRevealPlugin(reveal)] })
  const known = rendered.get(markdown)
  if (known !== undefined) return known
  const content = read(markdown)
  rendered.set(markdown, content)
  return content
}

/** A text that can't be read is shown as it was written. */
function read(markdown: string, options?: Options): ReactNode {
  if (DEEP_NESTING.test(markdown)) return markdown
  const constructs = hasLongParagraph(markdown) ? [...FOOTNOTES, ...LINKS_AND_EMPHASIS] : FOOTNOTES
  try {
    const remarkPlugins: Options['remarkPlugins'] = [remarkGfm, [without, constructs]]
    return Markdown({ ...OPTIONS, ...options, remarkPlugins, children: markdown })
  } catch (error) {
    console.error('A text could not be read as Markdown:', error)
    return markdown
  }
}

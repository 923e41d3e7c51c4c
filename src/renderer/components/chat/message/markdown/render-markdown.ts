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
  remarkPlugins: [remarkGfm, withoutFootnotes],
  components: MARKDOWN_ELEMENTS,
  urlTransform: filterMarkdownAddress,
}

/** They would gather at the end of each piece of text. */
function withoutFootnotes(this: Processor) {
  const data = this.data() as { micromarkExtensions?: object[] }
  data.micromarkExtensions ??= []
  data.micromarkExtensions.push({
    disable: { null: ['gfmFootnoteDefinition', 'gfmFootnoteCall', 'gfmPotentialFootnoteCall'] },
  })
}

export function renderMarkdown(markdown: string, reveal?: StreamReveal): ReactNode {
  if (reveal) {
    return Markdown({ ...OPTIONS, rehypePlugins: [createStreamRevealPlugin(reveal)], children: markdown })
  }
  const known = rendered.get(markdown)
  if (known !== undefined) return known
  const content = Markdown({ ...OPTIONS, children: markdown })
  rendered.set(markdown, content)
  return content
}

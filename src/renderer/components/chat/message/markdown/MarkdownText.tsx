import { memo, useMemo } from 'react'
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import type { PluggableList, Processor } from 'unified'
import { fixMarkdownTablesWithRange } from '#shared/markdown-table.ts'
import type { TextRange } from '../displayed-text.ts'
import { splitMarkdownBlocks } from './markdown-blocks.ts'
import { filterMarkdownAddress, MARKDOWN_ELEMENTS } from './markdown-elements.tsx'
import { createStreamRevealPlugin } from './stream-reveal.ts'
import './markdown-text.css'

export interface StreamReveal extends TextRange {
  version: number
}

interface MarkdownTextProps {
  text: string
  /** What fades in. */
  reveal?: StreamReveal
}

/** While an answer streams it is drawn with every frame; only the blocks that changed are read again. */
export function MarkdownText({ text, reveal }: MarkdownTextProps) {
  const blocks = useMemo(() => splitMarkdownBlocks(text), [text])
  return blocks.map(({ start, text, definitions }, index) => {
    const revealStart = Math.max((reveal?.start ?? 0) - start, 0)
    const revealEnd = Math.min((reveal?.end ?? 0) - start, text.length)
    return (
      <MarkdownBlock
        // biome-ignore lint/suspicious/noArrayIndexKey: a block keeps its place.
        key={index}
        text={text}
        definitions={definitions}
        {...(reveal && revealStart < revealEnd && { revealStart, revealEnd, revealVersion: reveal.version })}
      />
    )
  })
}

interface MarkdownBlockProps {
  text: string
  definitions: string
  revealStart?: number
  revealEnd?: number
  revealVersion?: number
}

const MarkdownBlock = memo(function MarkdownBlock({
  text,
  definitions,
  revealStart = 0,
  revealEnd = 0,
  revealVersion,
}: MarkdownBlockProps) {
  const { markdown, rangeStart, rangeEnd } = fixMarkdownTablesWithRange(text, revealStart, revealEnd)
  const preface = definitions && `${definitions}\n`
  const range = { start: rangeStart + preface.length, end: rangeEnd + preface.length }
  return (
    <Markdown
      remarkPlugins={REMARK_PLUGINS}
      rehypePlugins={revealVersion === undefined ? [] : [createStreamRevealPlugin(range, revealVersion)]}
      components={MARKDOWN_ELEMENTS}
      urlTransform={filterMarkdownAddress}
    >
      {preface + markdown}
    </Markdown>
  )
})

/** They would gather at the end of each block. */
function withoutFootnotes(this: Processor) {
  const data = this.data() as { micromarkExtensions?: object[] }
  data.micromarkExtensions ??= []
  data.micromarkExtensions.push({
    disable: { null: ['gfmFootnoteDefinition', 'gfmFootnoteCall', 'gfmPotentialFootnoteCall'] },
  })
}

const REMARK_PLUGINS: PluggableList = [remarkGfm, withoutFootnotes]

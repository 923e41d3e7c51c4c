/*
 * Splits a text into blocks and renders each by itself, so that a memoized block with unchanged
 * props is skipped while the text grows. The range that fades in is first mapped from the whole
 * text to a block, then to the Markdown that is really rendered.
 */
import { memo, useMemo } from 'react'
import { fixMarkdownTablesWithRange } from '#shared/markdown-table.ts'
import type { StreamReveal } from '../displayed-text.ts'
import { splitMarkdownBlocks } from './markdown-blocks.ts'
import { renderMarkdown } from './render-markdown.ts'
import './markdown-text.css'

interface MarkdownTextProps {
  text: string
  /** What fades in. */
  reveal?: StreamReveal
}

/** While an answer streams it is drawn with every frame; only the blocks that changed are read again. */
export function MarkdownText({ text, reveal }: MarkdownTextProps) {
  const blocks = useMemo(() => splitMarkdownBlocks(text), [text])
  return blocks.map(({ start, text, definitions }, index) => {
    // Clips the range to the block. Of 90 to 130, a block of 50 characters that starts at 100 gets
    // 0 to 30.
    const revealStart = Math.max((reveal?.start ?? 0) - start, 0)
    const revealEnd = Math.min((reveal?.end ?? 0) - start, text.length)
    // A block outside the range gets no reveal props, so a new version doesn't render it again.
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
  // The definitions stand in front, so the range moves by their length.
  const reveal = revealVersion !== undefined && {
    start: preface.length + rangeStart,
    end: preface.length + rangeEnd,
    version: revealVersion,
  }
  return renderMarkdown(preface + markdown, reveal || undefined)
})

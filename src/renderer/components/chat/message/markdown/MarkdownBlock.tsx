import { memo } from 'react'
import { fixMarkdownTablesWithRange } from '#shared/markdown-table.ts'
import { renderMarkdown } from './render-markdown.ts'
import './markdown-text.css'

interface MarkdownBlockProps {
  text: string
  /** What else has to be read for it. */
  preface: string
  /** What fades in; another version starts the fade again. */
  revealStart?: number
  revealEnd?: number
  revealVersion?: number
}

/** While an answer streams it is drawn with every frame; only the blocks that changed are read again. */
export const MarkdownBlock = memo(function MarkdownBlock({
  text,
  preface,
  revealStart = 0,
  revealEnd = 0,
  revealVersion,
}: MarkdownBlockProps) {
  const { markdown, rangeStart, rangeEnd } = fixMarkdownTablesWithRange(
    preface + text,
    preface.length + revealStart,
    preface.length + revealEnd,
  )
  const reveal = revealVersion !== undefined && { start: rangeStart, end: rangeEnd, version: revealVersion }
  return renderMarkdown(markdown, reveal || undefined)
})

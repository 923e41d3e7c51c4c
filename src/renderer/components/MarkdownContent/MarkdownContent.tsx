import { memo } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { Code, MARKDOWN_ELEMENTS } from '#renderer/components/chat/message/markdown/markdown-elements.tsx'
import { fixMarkdownTables } from '#shared/markdown-table.ts'
import '../chat/message/markdown/markdown-text.css'
import './markdown-content.css'

interface MarkdownContentProps {
  content: string
  className?: string
}

/** A document, such as a read-me. Conversations have a renderer of their own. */
export const MarkdownContent = memo(function MarkdownContent({
  content,
  className = '',
}: MarkdownContentProps) {
  return (
    <div className={`prose markdown-content ${className}`}>
      <Markdown remarkPlugins={[remarkGfm]} components={ELEMENTS}>
        {fixMarkdownTables(content)}
      </Markdown>
    </div>
  )
})

const ELEMENTS: Components = {
  a: ({ node: _, ...attributes }) => <a {...attributes} target="_blank" rel="noopener noreferrer" />,
  // Only agents name files of the user's, which open with a click.
  code: ({ node, ...attributes }) =>
    attributes.className ? <Code node={node} {...attributes} /> : <code {...attributes} />,
  pre: MARKDOWN_ELEMENTS.pre,
  table: MARKDOWN_ELEMENTS.table,
}

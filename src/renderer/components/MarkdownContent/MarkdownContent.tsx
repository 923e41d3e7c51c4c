import { memo, Suspense } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { getHastText } from '#renderer/components/chat/message/markdown/hast-text.ts'
import { HighlightedCode } from '#renderer/components/chat/message/markdown/markdown-elements.tsx'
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
  code({ node, className = '', children, ...attributes }) {
    const language = /(?:^|\s)language-(\S+)/.exec(className)?.[1]
    return (
      <code {...attributes} className={className}>
        {language ? (
          <Suspense fallback={children}>
            <HighlightedCode language={language} code={getHastText(node)} />
          </Suspense>
        ) : (
          children
        )}
      </code>
    )
  },
  pre: ({ node: _, ...attributes }) => <pre {...attributes} className="code" />,
  table: ({ node: _, ...attributes }) => (
    <div className="wide">
      <table {...attributes} className="table" />
    </div>
  ),
}

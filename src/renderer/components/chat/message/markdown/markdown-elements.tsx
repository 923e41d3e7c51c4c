import { type ComponentProps, type JSX, lazy, Suspense } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { isLocalFileLink, isLocalFilePath } from '#renderer/agent-files/agent-file-path.ts'
import { AgentFileLink } from './AgentFileLink.tsx'
import type { HighlightedCodeProps } from './HighlightedCode.tsx'
import { getHastText } from './hast-text.ts'
import { MarkdownImage } from './MarkdownImage.tsx'

/** Code stays plain when an update has replaced the page's files meanwhile. */
const HighlightedCode = lazy(() =>
  import('./HighlightedCode.tsx').then(
    (module) => ({ default: module.HighlightedCode }),
    () => ({ default: ({ code }: HighlightedCodeProps) => code }),
  ),
)

type Props<Name extends keyof JSX.IntrinsicElements> = ComponentProps<Name> & ExtraProps

/** Other addresses are dropped before anything is drawn. */
export function filterMarkdownAddress(address: string, attribute: string): string {
  const scheme = /^([a-z][a-z0-9+.-]+):/i.exec(address)?.[1]?.toLowerCase()
  if (scheme === undefined || ['http', 'https', 'mailto', 'file'].includes(scheme)) return address
  return attribute === 'src' && /^data:image\//i.test(address) ? address : ''
}

/** A local file opens beside the conversation, a web address in the browser; any other leads nowhere. */
function Link({ node: _, href = '', ...attributes }: Props<'a'>) {
  if (isLocalFileLink(href)) return <AgentFileLink as="a" {...attributes} address={href} />
  if (!/^(?:https?|mailto):/i.test(href)) return <a {...attributes} />
  return <a {...attributes} href={href} target="_blank" rel="noopener noreferrer" />
}

export function Code({ node, className = '', ...attributes }: Props<'code'>) {
  const text = getHastText(node)
  const language = /(?:^|\s)language-(\S+)/.exec(className)?.[1]
  if (language) {
    return (
      <code {...attributes} className={className}>
        <Suspense fallback={text}>
          <HighlightedCode language={language} code={text} />
        </Suspense>
      </code>
    )
  }
  if (!isLocalFilePath(text)) return <code {...attributes} className={className} />
  return <AgentFileLink as="code" {...attributes} className={`path ${className}`} address={text} />
}

/** In both of the page's languages. */
const INSTRUCTION_LABEL = /↗️ (?:补充指令|Added instruction)/

function Quote({ node, className = '', ...attributes }: Props<'blockquote'>) {
  // An instruction that the user added while the answer was running.
  const isInstruction = INSTRUCTION_LABEL.test(getHastText(node))
  return (
    <blockquote {...attributes} className={isInstruction ? `supplementary-hint ${className}` : className} />
  )
}

/** Bold text on a line of its own: an answer is no document. */
function Heading({ node: _, className = '', ...attributes }: Props<'h1'>) {
  return <strong {...attributes} className={`heading ${className}`} />
}

export const MARKDOWN_ELEMENTS: Components = {
  a: Link,
  blockquote: Quote,
  code: Code,
  h1: Heading,
  h2: Heading,
  h3: Heading,
  h4: Heading,
  h5: Heading,
  h6: Heading,
  img: MarkdownImage,
  p: ({ node: _, className = '', ...attributes }) => <div {...attributes} className={`text ${className}`} />,
  pre: ({ node: _, className = '', ...attributes }) => (
    <pre {...attributes} className={`code ${className}`} />
  ),
  table: ({ node: _, className = '', ...attributes }) => (
    <div className="wide">
      <table {...attributes} className={`table ${className}`} />
    </div>
  ),
}

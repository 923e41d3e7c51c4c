import { useMemo } from 'react'
import { InlineFileGroupCard } from '#renderer/components/InlineFileCard/InlineFileGroupCard.tsx'
import { InlineToolGroupCard } from '#renderer/components/InlineToolCard/InlineToolGroupCard.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { FileChange } from '#types/file-change.ts'
import { splitMarkedContent } from './content-segment.ts'
import { findStreamRevealRange, stripSystemHints } from './displayed-text.ts'
import { MarkdownText } from './markdown/MarkdownText.tsx'

interface MessageContentProps {
  message: ChatMessage
  text: string
  fileChanges?: FileChange[]
  tabId: string
}

const NO_CHANGES: FileChange[] = []

export function MessageContent({
  message,
  text: writtenText,
  fileChanges = NO_CHANGES,
  tabId,
}: MessageContentProps) {
  const { isStreaming, streamRevealContent, streamRevealVersion: version = 1 } = message
  const text = useMemo(() => stripSystemHints(writtenText), [writtenText])
  const segments = useMemo(() => splitMarkedContent(text), [text])
  const released =
    isStreaming && streamRevealContent ? findStreamRevealRange(text, streamRevealContent) : undefined

  const { executionSteps } = message
  const stepLookup = useMemo(() => new Map(executionSteps?.map((step) => [step.id, step])), [executionSteps])

  let cursor = 0
  return (
    <div className="prose">
      {segments.map((segment, index) => {
        if (segment.type === 'tool-group') {
          const { toolStepIds } = segment
          return (
            <InlineToolGroupCard
              // biome-ignore lint/suspicious/noArrayIndexKey: a broken answer may name a step twice.
              key={`${index} ${toolStepIds[0]}`}
              stepIds={toolStepIds}
              stepLookup={stepLookup}
            />
          )
        }
        if (segment.type === 'file-group') {
          return (
            <InlineFileGroupCard
              // biome-ignore lint/suspicious/noArrayIndexKey: the text only grows.
              key={index}
              files={segment.files}
              stepLookup={stepLookup}
              fileChanges={fileChanges}
              tabId={tabId}
            />
          )
        }
        const start = Math.max(text.indexOf(segment.text, cursor), cursor)
        cursor = start + segment.text.length
        if (!segment.text.trim()) return null
        const reveal = released && { start: released.start - start, end: released.end - start, version }
        // biome-ignore lint/suspicious/noArrayIndexKey: the text only grows.
        return <MarkdownText key={index} text={segment.text} reveal={reveal} />
      })}
    </div>
  )
}

/*
 * Turns a message's text into Markdown blocks and cards and hands them on in sections. The text is
 * first freed of hints and, unless a user wrote it, has the host's notes translated; then it is
 * cut at its markers. Positions, those of the fading piece included, refer to this displayed text
 * and not to the message's content.
 */
import { useMemo, useRef } from 'react'
import { InlineFileGroupCard } from '#renderer/components/InlineFileCard/InlineFileGroupCard.tsx'
import { InlineToolGroupCard } from '#renderer/components/InlineToolCard/InlineToolGroupCard.tsx'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { translateHostNotes } from '#shared/utils/translate-host-notes.ts'
import type { FileChange } from '#types/file-change.ts'
import { splitMarkedContent } from './content-segment.ts'
import { clipRange, findStreamRevealRange, stripSystemHints } from './displayed-text.ts'
import { groupMessageParts, type MessagePart, MessageSection } from './MessageSection.tsx'
import { MarkdownBlock } from './markdown/MarkdownBlock.tsx'
import { type SplitMarkdown, splitMarkdown } from './markdown/markdown-blocks.ts'

interface MessageContentProps {
  message: ChatMessage
  text: string
  fileChanges?: FileChange[]
  tabId: string
}

/**
 * Shared by all drawings: a default written in place would be a new array each time and look like
 * a changed prop.
 */
const NO_CHANGES: FileChange[] = []
/** A card takes as much room as so many characters. */
const CARD_LENGTH = 200

export function MessageContent({
  message,
  text: writtenText,
  fileChanges = NO_CHANGES,
  tabId,
}: MessageContentProps) {
  const { role, isStreaming, streamRevealContent, streamRevealVersion: version = 1 } = message
  const language = useLanguage()
  const text = useMemo(() => {
    const displayed = stripSystemHints(writtenText)
    return role === 'user' ? displayed : translateHostNotes(displayed, language)
  }, [writtenText, role, language])
  const segments = useMemo(() => splitMarkedContent(text), [text])
  // Undefined when the stream has ended or the piece is hidden, and then no block fades.
  const released =
    isStreaming && streamRevealContent ? findStreamRevealRange(text, streamRevealContent) : undefined

  const { executionSteps } = message
  const stepLookup = useMemo(() => new Map(executionSteps?.map((step) => [step.id, step])), [executionSteps])

  // The last split of each text segment, by its index. It outlives a drawing, so that
  // splitMarkdown is given the earlier result when a grown text is split again.
  const known = useRef<SplitMarkdown[]>([])
  const parts: MessagePart[] = []
  let cursor = 0
  for (const [index, segment] of segments.entries()) {
    if (segment.type === 'tool-group') {
      const { toolStepIds } = segment
      // A broken answer may name a step twice.
      const key = `${index} ${toolStepIds[0]}`
      const content = <InlineToolGroupCard key={key} stepIds={toolStepIds} stepLookup={stepLookup} />
      parts.push({ content, length: CARD_LENGTH })
    } else if (segment.type === 'file-group') {
      const { files } = segment
      const content = <InlineFileGroupCard key={index} {...{ files, stepLookup, fileChanges, tabId }} />
      parts.push({ content, length: CARD_LENGTH })
    } else {
      // Segments carry no positions, so each text is searched for from the end of the one before;
      // otherwise a repeated text would be found at its first place. If there is no match, the
      // cursor stands in for -1.
      const start = Math.max(text.indexOf(segment.text, cursor), cursor)
      cursor = start + segment.text.length
      // Blanks make no part, but the cursor has already moved past them.
      if (!segment.text.trim()) continue
      const split = splitMarkdown(segment.text, known.current[index])
      known.current[index] = split
      for (const [place, { joint, ...block }] of split.blocks.entries()) {
        const { length } = block.text
        // Counted from the block's own start: a range from 90 to 110 and a block of 50 characters
        // at 100 give 0 to 10.
        const reveal = released && clipRange(released, start + block.start, length)
        const content = (
          <MarkdownBlock
            key={`${index} ${place}`}
            text={block.text}
            preface={block.preface}
            {...(reveal && { revealStart: reveal.start, revealEnd: reveal.end, revealVersion: version })}
          />
        )
        parts.push({ content, length, text: block.text, joint })
      }
    }
  }

  const length = getLength(parts)
  let behind = length
  return (
    <div className="prose">
      {groupMessageParts(parts).map((section, index) => {
        // Subtracted first, so that a section doesn't count itself: lengths of 4000, 4000 and 2000
        // leave 6000, 2000 and 0 behind.
        behind -= getLength(section)
        // biome-ignore lint/suspicious/noArrayIndexKey: the text only grows.
        return <MessageSection key={index} parts={section} behind={behind} length={length} />
      })}
    </div>
  )
}

function getLength(parts: MessagePart[]): number {
  return parts.reduce((total, part) => total + part.length, 0)
}

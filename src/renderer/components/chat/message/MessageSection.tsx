import { type ReactElement, useEffect, useRef, useState } from 'react'
import { drawLater } from './draw-later.ts'
import type { MarkdownBlock } from './markdown/markdown-blocks.ts'

/** One block of text or one card. */
export interface MessagePart {
  content: ReactElement
  /** About as many characters would fill its room. */
  length: number
  /** Stands in its place until it is drawn, so that it can be read, found and selected. */
  text?: string
  joint?: MarkdownBlock['joint']
}

/** So much of a message is drawn together. */
const SECTION_LENGTH = 4000
/** So much at the end of a long message is drawn at once. */
const DRAWN_AT_ONCE = 2000
const LONG_MESSAGE = 10_000
/** What comes before so much of its end is only drawn when somebody looks for it. */
const DRAWN_LATER = 200_000

/** A growing message changes only its last section. */
export function groupMessageParts(parts: MessagePart[]): MessagePart[][] {
  const sections: MessagePart[][] = []
  let length = SECTION_LENGTH
  for (const part of parts) {
    if (length >= SECTION_LENGTH) {
      sections.push([])
      length = 0
    }
    sections.at(-1)!.push(part)
    length += part.length
  }
  return sections
}

interface MessageSectionProps {
  parts: MessagePart[]
  /** How much of the message comes behind it. */
  behind: number
  /** Of the whole message. */
  length: number
}

/** Those of a long message are drawn bit by bit: first what is being looked at, then from the end. */
export function MessageSection({ parts, behind, length }: MessageSectionProps) {
  const joint = parts[0]?.joint
  // As long as the section is there: another element would take the place of its cards.
  const [isApart] = useState(length > LONG_MESSAGE || joint === 'text')
  const [isDrawn, setIsDrawn] = useState(length <= LONG_MESSAGE || behind < DRAWN_AT_ONCE)
  const [isDistant] = useState(behind > DRAWN_LATER)
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isDrawn || !element.current) return undefined
    return drawLater(element.current, isDistant, () => setIsDrawn(true))
  }, [isDrawn, isDistant])

  const content = isDrawn ? (
    parts.map((part) => part.content)
  ) : (
    <div className="text">{parts.map((part) => part.text).join('')}</div>
  )
  if (!isApart) return content
  return (
    <div ref={element} className={`section ${joint ?? ''}`}>
      {content}
    </div>
  )
}

import { type RefObject, useEffect, useRef } from 'react'
import { findMentionRanges } from './suggestions/mention-tokens.ts'

/** Above this the same text twice would slow down typing. */
const MAX_LENGTH = 10_000

interface MentionHighlightsProps {
  text: string
  agentTitles: readonly string[]
  field: RefObject<HTMLTextAreaElement | null>
}

/** Lies beneath the field with the same text in the same places, and colours what names something. */
export function MentionHighlights({ text, agentTitles, field }: MentionHighlightsProps) {
  const layer = useRef<HTMLDivElement>(null)
  const ranges = text.length > MAX_LENGTH ? [] : findMentionRanges(text, agentTitles)
  const isShown = ranges.length > 0

  // The field is drawn after this.
  useEffect(() => {
    const textarea = field.current
    if (!isShown || !textarea) return
    const follow = () => layer.current?.scrollTo(0, textarea.scrollTop)
    follow()
    textarea.addEventListener('scroll', follow)
    return () => textarea.removeEventListener('scroll', follow)
  }, [isShown, field])

  if (!isShown) return null
  return (
    <div ref={layer} className="highlights" aria-hidden="true">
      {ranges.map(({ start, end }, index) => (
        <span key={start}>
          {text.slice(ranges[index - 1]?.end ?? 0, start)}
          <mark>{text.slice(start, end)}</mark>
        </span>
      ))}
      {/* An empty last line counts, too. */}
      {`${text.slice(ranges.at(-1)?.end)}\u200b`}
    </div>
  )
}

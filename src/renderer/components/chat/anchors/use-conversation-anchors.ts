import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { useSameList } from '#renderer/state/use-same-list.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import type { Language } from '#renderer/text/language.ts'
import type { ConversationScroll } from '../scroll/conversation-scroll.ts'
import type { ChatAutoScroll } from '../scroll/use-chat-auto-scroll.ts'
import { buildAnchorPreview } from './anchor-preview.ts'
import type { ConversationAnchor } from './conversation-anchor.ts'

/** A turn that was jumped to begins so many pixels below the view's top. */
const JUMP_DISTANCE = 18
/** Milliseconds in which that turn is marked. */
const ARRIVAL = 900

export interface ConversationAnchors {
  anchors: ConversationAnchor[]
  /** The turn that is being read. */
  activeAnchorId: string | undefined
  jumpToAnchor: (anchorId: string) => void
}

/** The user's messages as places to go to. */
export function useConversationAnchors(
  messages: ChatMessage[],
  language: Language,
  { scroll, showMessages, displayedMessages }: ChatAutoScroll,
): ConversationAnchors {
  const questions = useSameList(messages.filter(({ role }) => role === 'user'))
  const anchors = useMemo(
    () =>
      questions.map((message, index) => ({
        id: message.id,
        order: index + 1,
        roundN: message.roundN,
        preview: buildAnchorPreview(message, language),
      })),
    [questions, language],
  )

  const [readId, setReadId] = useState<string>()
  /** The turn that the user wants to see, until it is drawn. */
  const [awaitedId, setAwaitedId] = useState<string>()
  // Near the end of the conversation a turn can't come to the top. It counts as read all the same.
  const jumpedToId = useRef<string>(undefined)
  useEffect(
    () =>
      scroll.moved.add((byUser) => {
        if (byUser) setAwaitedId(undefined)
        if (byUser || scroll.isFollowing) jumpedToId.current = undefined
        setReadId(jumpedToId.current ?? findReadAnchor(scroll))
      }),
    [scroll],
  )

  const jumpToAnchor = useStableCallback((anchorId: string) => {
    const index = messages.findIndex(({ id }) => id === anchorId)
    if (index < 0) return
    setAwaitedId(anchorId)
    showMessages(messages.length - index)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: older messages are drawn until the turn is there.
  useLayoutEffect(() => {
    if (!awaitedId) return
    const target = scroll.getMessages().find((element) => getAnchorId(element) === awaitedId)
    if (target || !anchors.some(({ id }) => id === awaitedId)) setAwaitedId(undefined)
    if (!target) return
    scroll.showAtTop(target, JUMP_DISTANCE)
    jumpedToId.current = awaitedId
    setReadId(awaitedId)
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    target.animate({ backgroundColor: ['var(--accent-soft)', 'transparent'] }, ARRIVAL)
  }, [scroll, awaitedId, displayedMessages])

  const shownId = awaitedId ?? readId
  const activeAnchorId = anchors.some(({ id }) => id === shownId) ? shownId : anchors.at(-1)?.id
  return { anchors, activeAnchorId, jumpToAnchor }
}

/** Only the user's messages are places to go to. */
function getAnchorId(message: HTMLElement | undefined): string | undefined {
  return message?.dataset.conversationMessageId
}

/** Who follows the newest text reads the last turn, else it is the last one that begins above the eye. */
function findReadAnchor(scroll: ConversationScroll): string | undefined {
  const messages = scroll.getMessages()
  const eye = scroll.isFollowing ? Infinity : Math.min(120, 0.22 * scroll.visibleHeight)
  const read = messages.findLast((message) => getAnchorId(message) && scroll.getOffset(message) <= eye)
  return getAnchorId(read ?? messages.find(getAnchorId))
}

/*
 * Draws one button for each anchor and marks the active one with `aria-current`. The layout effect
 * looks for that same attribute to bring the active marker into view. Pointer and keyboard focus
 * both ask the parent to show a popup, with the button element as the place to put it; leaving,
 * blurring and scrolling ask it to hide the popup.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import type { ConversationAnchor } from './conversation-anchor.ts'

const TEXTS = {
  zh: { turns: '对话轮次导航', turn: (n: number, text: string) => `第 ${n} 轮：${text}` },
  en: { turns: 'Conversation turns', turn: (n: number, text: string) => `Turn ${n}: ${text}` },
}
/**
 * In characters, counted after each run of white space has become one space, so a long or
 * many-lined question stays a short spoken name.
 */
const NAME_LENGTH = 90

interface AnchorMarkerListProps {
  anchors: readonly ConversationAnchor[]
  activeAnchorId: string | undefined
  isPopupShown: boolean
  onSelect: (anchorId: string) => void
  onShowPopup: (anchorId: string, marker: HTMLElement) => void
  onHidePopup: () => void
}

export const AnchorMarkerList = memo(function AnchorMarkerList({
  anchors,
  activeAnchorId,
  isPopupShown,
  onSelect,
  onShowPopup,
  onHidePopup,
}: AnchorMarkerListProps) {
  const texts = TEXTS[useLanguage()]
  const list = useRef<HTMLElement>(null)
  // Read inside the effect through `current`, so that opening or closing a popup doesn't scroll
  // the list by itself.
  const mayMove = useLatest(!isPopupShown)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list follows the turn that is read.
  useLayoutEffect(() => {
    const marker = list.current?.querySelector('[aria-current]')
    // Scrolling would move the marker away from its popup, and the list's scroll handler would
    // close it. With "nearest" a marker that is already in view doesn't move.
    if (mayMove.current) marker?.scrollIntoView({ block: 'nearest' })
  }, [activeAnchorId, mayMove])

  return (
    <nav ref={list} className="conversation-anchors" aria-label={texts.turns} onScroll={onHidePopup}>
      {anchors.map(({ id, roundN, order, preview }) => (
        <button
          type="button"
          key={id}
          aria-label={texts.turn(roundN ?? order, preview.replace(/\s+/g, ' ').slice(0, NAME_LENGTH))}
          aria-current={id === activeAnchorId ? 'step' : undefined}
          onPointerEnter={({ currentTarget }) => onShowPopup(id, currentTarget)}
          onPointerLeave={onHidePopup}
          onFocus={({ currentTarget }) => onShowPopup(id, currentTarget)}
          onBlur={onHidePopup}
          onClick={() => {
            // The pointer still rests on the marker after a click, so no leave event would close
            // the popup.
            onHidePopup()
            onSelect(id)
          }}
        />
      ))}
    </nav>
  )
})

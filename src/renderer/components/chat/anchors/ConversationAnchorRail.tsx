/*
 * Joins the list of markers with the popup of the one that is pointed at or focused. The list
 * reports the anchor's id and its button element, both are kept here as one state, and the popup
 * is drawn from them. Without anchors nothing is drawn.
 */
import { memo, useCallback, useState } from 'react'
import { AnchorMarkerList } from './AnchorMarkerList.tsx'
import { AnchorPopup } from './AnchorPopup.tsx'
import type { ConversationAnchor } from './conversation-anchor.ts'
import './conversation-anchors.css'

interface ConversationAnchorRailProps {
  anchors: readonly ConversationAnchor[]
  activeAnchorId: string | undefined
  onSelect: (anchorId: string) => void
}

/** One short stroke for each turn of the conversation, beside the text. */
export const ConversationAnchorRail = memo(function ConversationAnchorRail({
  anchors,
  activeAnchorId,
  onSelect,
}: ConversationAnchorRailProps) {
  const [shown, setShown] = useState<{ anchorId: string; marker: HTMLElement }>()
  // Both callbacks keep their identity: the memoized list would otherwise render again with each
  // popup, and the popup would renew its window listeners.
  const hide = useCallback(() => setShown(undefined), [])
  const show = useCallback((anchorId: string, marker: HTMLElement) => setShown({ anchorId, marker }), [])
  // Looked up at each render, so the popup shows the anchor's present text and goes away when the
  // anchor leaves the list, even though `shown` is still set.
  const anchor = shown && anchors.find(({ id }) => id === shown.anchorId)
  if (anchors.length === 0) return null
  return (
    <>
      <AnchorMarkerList
        anchors={anchors}
        activeAnchorId={activeAnchorId}
        isPopupShown={anchor !== undefined}
        onSelect={onSelect}
        onShowPopup={show}
        onHidePopup={hide}
      />
      {anchor && <AnchorPopup preview={anchor.preview} marker={shown.marker} onClose={hide} />}
    </>
  )
})

/*
 * Shows a question's first line as title and its other lines as body, in a tooltip drawn into the
 * document's body. After each change of marker or text it is measured and placed in window
 * coordinates. Since it doesn't follow later changes of the layout, it asks to be closed when the
 * window is resized or loses focus, or when the page's visibility changes.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'

const EDGE = 12
const GAP = 12

interface AnchorPopupProps {
  preview: string
  marker: HTMLElement
  onClose: () => void
}

/** What the user asked in a turn, beside its marker. */
export function AnchorPopup({ preview, marker, onClose }: AnchorPopupProps) {
  const box = useRef<HTMLDivElement>(null)
  const { title, body } = splitAnchorPreview(preview)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text takes another size.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the box is never seen at an unplaced
    // position.
    if (box.current) placePopup(box.current, marker.getBoundingClientRect())
  }, [marker, preview])

  useEffect(() => {
    // One abort takes off all three listeners.
    const end = new AbortController()
    const options = { signal: end.signal }
    for (const name of ['resize', 'blur']) window.addEventListener(name, onClose, options)
    document.addEventListener('visibilitychange', onClose, options)
    return () => end.abort()
  }, [onClose])

  return createPortal(
    <div ref={box} role="tooltip" className="anchor-popup">
      <strong>{title}</strong>
      {body && <p>{body}</p>}
    </div>,
    document.body,
  )
}

export function splitAnchorPreview(preview: string): { title: string; body: string } {
  // "Why?\n\n a \nb" gives the title "Why?" and the body "a\nb". If no line has text, the title
  // falls back to the preview as it is.
  const [title = preview, ...lines] = preview
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  return { title, body: lines.join('\n') }
}

/** At the marker's right, else at its left, else wherever the window has room. */
function placePopup(box: HTMLElement, marker: DOMRect): void {
  // A window 1000 pixels wide gives min(420, 340, 976) = 340. It must be set before the height is
  // read below, since the width decides how the text wraps.
  const maxWidth = Math.min(420, Math.max(250, 0.34 * innerWidth), innerWidth - 2 * EDGE)
  box.style.maxWidth = `${maxWidth}px`
  let left = marker.right + GAP
  // In that window a marker from 970 to 980 would put the box at 992, ending at 1332 and so beyond
  // 988. It goes to the left instead, at 970 - 12 - 340 = 618.
  if (left + maxWidth > innerWidth - EDGE) {
    left = marker.left - GAP - maxWidth
    if (left < EDGE) left = Math.max(EDGE, innerWidth - EDGE - maxWidth)
  }
  const top = marker.top + (marker.height - box.offsetHeight) / 2
  box.style.left = `${left}px`
  // The upper edge wins: a box taller than the window begins at `EDGE` and runs out at the bottom.
  box.style.top = `${Math.max(EDGE, Math.min(top, innerHeight - EDGE - box.offsetHeight))}px`
}

import { useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '#renderer/state/use-latest.ts'
import './tooltip.css'

interface TooltipBoxProps {
  /** What the text is about. */
  anchor: Element
  content: string
  onClose: () => void
}

const EDGE = 8
const GAP = 6

export function TooltipBox({ anchor, content, onClose }: TooltipBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const close = useLatest(onClose)

  // biome-ignore lint/correctness/useExhaustiveDependencies: other words take another size.
  useLayoutEffect(() => {
    if (box.current) placeTooltip(box.current, anchor.getBoundingClientRect())
  }, [anchor, content])

  useEffect(() => {
    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    // It may lie above the text that is being written.
    for (const name of ['mousedown', 'click', 'keydown', 'resize', 'blur']) {
      window.addEventListener(name, () => close.current(), options)
    }
    // A conversation that scrolls with each new line leaves the tooltips of other things alone.
    const closeWhenMoved = ({ target }: Event) => (target as Node).contains(anchor) && close.current()
    document.addEventListener('scroll', closeWhenMoved, options)
    document.addEventListener('visibilitychange', () => close.current(), options)
    return () => end.abort()
  }, [anchor, close])

  return (
    <div ref={box} role="tooltip" className="tooltip-content tip">
      {content}
    </div>
  )
}

/** Above the element, or below it when there is no room. */
function placeTooltip(box: HTMLElement, anchor: DOMRect): void {
  const { width, height } = box.getBoundingClientRect()
  const center = anchor.left + anchor.width / 2
  const left = Math.min(Math.max(center - width / 2, EDGE), window.innerWidth - EDGE - width)
  const isBelow = anchor.top - height - GAP < EDGE
  const arrow = ((center - left) / width) * 100
  box.classList.toggle('tooltip-below', isBelow)
  box.style.left = `${left}px`
  box.style.top = `${isBelow ? anchor.bottom + GAP : anchor.top - height - GAP}px`
  box.style.setProperty('--arrow-offset', `${Math.min(Math.max(arrow, 10), 90)}%`)
}

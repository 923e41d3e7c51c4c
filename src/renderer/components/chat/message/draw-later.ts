import { flushSync } from 'react-dom'

/** Of the 50 milliseconds that the browser gives an idle page, so many are left for who presses a key. */
const SPARED_TIME = 30
/** A busy page doesn't wait longer. */
const LONGEST_WAIT = 100

/** What waits to be drawn, the most urgent last. */
const waiting = new Set<() => void>()
let isScheduled = false
/** Not every browser tells when it is idle. */
const callWhenIdle =
  globalThis.requestIdleCallback ??
  ((callback: IdleRequestCallback) => setTimeout(callback, 0, { didTimeout: true, timeRemaining: () => 0 }))

/** Draws when the page has nothing else to do; what comes into sight goes first. Answers how to call it off. */
export function drawLater(element: HTMLElement | null, draw: () => void): () => void {
  const hurry = (event: Event) => {
    if ((event as ContentVisibilityAutoStateChangeEvent).skipped || !waiting.delete(draw)) return
    waiting.add(draw)
  }
  element?.addEventListener('contentvisibilityautostatechange', hurry)
  waiting.add(draw)
  schedule()
  return () => {
    element?.removeEventListener('contentvisibilityautostatechange', hurry)
    waiting.delete(draw)
  }
}

function schedule(): void {
  if (isScheduled || waiting.size === 0) return
  isScheduled = true
  callWhenIdle(drawSome, { timeout: LONGEST_WAIT })
}

function drawSome(deadline: IdleDeadline): void {
  do {
    const draw = [...waiting].at(-1)
    if (!draw) break
    waiting.delete(draw)
    flushSync(draw)
  } while (deadline.timeRemaining() > SPARED_TIME)
  isScheduled = false
  schedule()
}

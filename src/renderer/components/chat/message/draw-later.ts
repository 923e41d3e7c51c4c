import { flushSync } from 'react-dom'
import { Listeners } from '#shared/utils/listeners.ts'

/** Of the 50 milliseconds that the browser gives an idle page, so many are left for who presses a key. */
const SPARED_TIME = 30
/** A busy page doesn't wait longer. */
const LONGEST_WAIT = 100

/** Waits to be drawn, the most urgent last. */
const waiting = new Set<() => void>()
/** Isn't drawn before somebody wants to see it. */
const distant = new Set<() => void>()
const allDrawn = new Listeners()
/** So many want all that there is. */
let searches = 0
let isScheduled = false
/** Not every browser tells when it is idle. */
const callWhenIdle =
  globalThis.requestIdleCallback ??
  ((callback: IdleRequestCallback) => setTimeout(callback, 0, { didTimeout: true, timeRemaining: () => 0 }))

/** Draws when the page has nothing else to do; what comes into sight goes first. Answers how to call it off. */
export function drawLater(element: HTMLElement, isDistant: boolean, draw: () => void): () => void {
  const forget = () => waiting.delete(draw) || distant.delete(draw)
  const hurry = (event: Event) => {
    if ((event as ContentVisibilityAutoStateChangeEvent).skipped || !forget()) return
    waiting.add(draw)
    schedule()
  }
  element.addEventListener('contentvisibilityautostatechange', hurry)
  if (isDistant && searches === 0) distant.add(draw)
  else waiting.add(draw)
  schedule()
  return () => {
    element.removeEventListener('contentvisibilityautostatechange', hurry)
    forget()
  }
}

/** Draws also what nobody has looked at, until it is called off. Calls back whenever nothing waits any more. */
export function drawAll(onDrawn: () => void): () => void {
  searches++
  const urgent = [...waiting]
  waiting.clear()
  for (const draw of [...distant, ...urgent]) waiting.add(draw)
  distant.clear()
  schedule()
  const unsubscribe = allDrawn.add(onDrawn)
  return () => {
    searches--
    unsubscribe()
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
  if (waiting.size === 0) allDrawn.call()
  else schedule()
}

import type { StreamChunk } from './message-list.ts'
import {
  findLastUnsafePosition,
  findRevealSegment,
  MIN_CUT_OFFSET,
  SEGMENT_THRESHOLD,
} from './reveal-segment.ts'

const FIRST_REVEAL_DELAY_MS = 900
const REVEAL_INTERVAL_MS = 500
const QUICK_REVEAL_DELAY_MS = 70
/** The longest wait for a good place to cut. */
const MAX_HOLD_MS = 1800

const SENTENCE_END_PATTERN = /[。！？!?；;：:]$/
/** Markers, which become cards, and what the user adds to a running answer are shown at once. */
const IMMEDIATE_FLUSH_PATTERN = /⟦korvane-(?:tool|file):(?:(?!⟦korvane-)[^⟧])+⟧|(?:^|\n)> ↗\uFE0F 补充指令:/

/** The text of one message that waits. */
interface Entry {
  /** What the latest chunk told besides its text. */
  chunk: StreamChunk
  text: string
  timer?: { id: ReturnType<typeof setTimeout>; dueAt: number }
  queuedAt: number
}

/**
 * Answers come in pieces of any length. This hands them on in segments that can be read and rendered, at a steady
 * pace, each message for itself and in the order of its text.
 */
export class StreamRevealPacer {
  readonly #output: (chunk: StreamChunk) => void
  readonly #entries = new Map<string, Entry>()
  readonly #lastPacedAt = new Map<string, number>()
  #isDisposed = false

  constructor(output: (chunk: StreamChunk) => void) {
    this.#output = output
  }

  push(chunk: StreamChunk): void {
    if (this.#isDisposed) return
    const key = getPacerKey(chunk)
    const isImmediate = IMMEDIATE_FLUSH_PATTERN.test(chunk.content)
    if (isImmediate) this.#releaseAll(key)
    if (isImmediate || !chunk.content) this.#output({ ...chunk, streamReveal: false })
    else this.#collect(key, chunk)
  }

  #collect(key: string, chunk: StreamChunk): void {
    const entry = this.#entries.get(key) ?? { chunk, text: '', queuedAt: Date.now() }
    this.#entries.set(key, entry)
    entry.chunk = { ...entry.chunk, ...chunk }
    entry.text += chunk.content
    const { text } = entry
    // A marker may come in pieces.
    if (IMMEDIATE_FLUSH_PATTERN.test(text)) this.#releaseAll(key)
    else if (text.length >= SEGMENT_THRESHOLD) this.#release(key, entry)
    else if (text.endsWith('\n\n') || (text.length >= MIN_CUT_OFFSET && endsSentence(text))) {
      this.#schedule(key, entry, QUICK_REVEAL_DELAY_MS)
    } else this.#schedule(key, entry, FIRST_REVEAL_DELAY_MS)
  }

  /** Releases at once all that waits of the chunk's message. */
  flush({ sessionId, messageId }: Pick<StreamChunk, 'messageId'> & { sessionId?: string }): void {
    const isMeant = (key: string) =>
      sessionId ? key === getPacerKey({ sessionId, messageId }) : key.endsWith(`:${messageId}`)
    this.#releaseWhere(isMeant)
  }

  flushSession(sessionId: string): void {
    this.#releaseWhere((key) => key.startsWith(`${sessionId}:`))
  }

  flushAll(): void {
    this.#releaseWhere(() => true)
  }

  dispose(flush = true): void {
    if (this.#isDisposed) return
    if (flush) this.flushAll()
    this.#isDisposed = true
    for (const { timer } of this.#entries.values()) clearTimeout(timer?.id)
    this.#entries.clear()
    this.#lastPacedAt.clear()
  }

  #releaseWhere(isMeant: (key: string) => boolean): void {
    const keys = new Set([...this.#entries.keys(), ...this.#lastPacedAt.keys()])
    for (const key of keys) if (isMeant(key)) this.#releaseAll(key)
  }

  /** A release only ever comes nearer. */
  #schedule(key: string, entry: Entry, wait: number): void {
    const dueAt = Date.now() + wait
    if (entry.timer && entry.timer.dueAt <= dueAt) return
    clearTimeout(entry.timer?.id)
    entry.timer = { id: setTimeout(() => this.#release(key, entry), wait), dueAt }
  }

  #releaseAll(key: string): void {
    this.#lastPacedAt.delete(key)
    const entry = this.#entries.get(key)
    if (!entry) return
    clearTimeout(entry.timer?.id)
    this.#entries.delete(key)
    if (entry.text) this.#output({ ...entry.chunk, content: entry.text, done: false, streamReveal: false })
  }

  #release(key: string, entry: Entry): void {
    clearTimeout(entry.timer?.id)
    entry.timer = undefined
    const now = Date.now()
    const sinceLast = now - (this.#lastPacedAt.get(key) ?? 0)
    if (sinceLast < REVEAL_INTERVAL_MS) {
      this.#schedule(key, entry, REVEAL_INTERVAL_MS - sinceLast)
      return
    }
    const waited = now - entry.queuedAt
    const segment = chooseSegment(entry.text, waited)
    if (segment === null) {
      const untilForced = MAX_HOLD_MS - waited
      const wait = untilForced > 0 ? Math.min(REVEAL_INTERVAL_MS, untilForced) : REVEAL_INTERVAL_MS
      this.#schedule(key, entry, wait)
      return
    }
    entry.text = entry.text.slice(segment.length)
    entry.queuedAt = now
    this.#lastPacedAt.set(key, now)
    if (entry.text) this.#schedule(key, entry, REVEAL_INTERVAL_MS)
    else this.#entries.delete(key)
    this.#output({ ...entry.chunk, content: segment, done: false, streamReveal: true })
  }
}

function getPacerKey({ sessionId, messageId }: { sessionId?: string; messageId: string }): string {
  return `${sessionId || 'active'}:${messageId}`
}

function endsSentence(text: string): boolean {
  const end = text.trimEnd()
  return SENTENCE_END_PATTERN.test(end) || text.includes('\n', end.length)
}

/** What can be shown of a text that has waited so long; null while it is better to wait on. */
function chooseSegment(text: string, waited: number): string | null {
  const segment = findRevealSegment(text)
  if (segment !== null || waited < MAX_HOLD_MS) return segment
  const position = findLastUnsafePosition(text)
  if (position === undefined) return text
  const safe = text.slice(0, position)
  if (position >= MIN_CUT_OFFSET || safe.endsWith('\n\n')) return safe
  // So long a text isn't half a construct but one that never closes, such as a lone backquote.
  return text.length - position > SEGMENT_THRESHOLD ? text : null
}

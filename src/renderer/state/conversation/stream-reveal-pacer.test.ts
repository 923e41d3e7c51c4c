/*
 * Feeds chunks to the pacer under a fake clock and compares what reaches its output. Each test
 * begins with a fresh pacer and an empty `shown`, which that output fills. With the default ids of
 * `push`, successive chunks join one waiting text; other ids start texts with timers of their own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StreamChunk } from './message-list.ts'
import { StreamRevealPacer } from './stream-reveal-pacer.ts'

let shown: StreamChunk[]
let pacer: StreamRevealPacer

const push = (content: string, sessionId = 'tab', messageId = 'm') =>
  pacer.push({ sessionId, messageId, content, done: false })
const texts = () => shown.map(({ content }) => content)
/**
 * Has no sentence end and no line break, so only its length can hasten a release: prose(7) is
 * 'word wo'.
 */
const prose = (length: number) => 'word '.repeat(length).slice(0, length)

beforeEach(() => {
  // Fakes Date too, from which the pacer reckons its intervals.
  vi.useFakeTimers()
  shown = []
  pacer = new StreamRevealPacer((chunk) => shown.push(chunk))
})
afterEach(() => {
  vi.useRealTimers()
})

test('a short text is shown whole after 900 ms; the next one 500 ms later at the earliest', () => {
  push('One ')
  vi.advanceTimersByTime(600)
  // Alone it would be due at 1500 ms, but the timer set for 900 ms stays, as the nearer one wins.
  push('two')
  vi.advanceTimersByTime(299)
  expect(texts()).toEqual([])
  vi.advanceTimersByTime(1)
  expect(shown).toEqual([expect.objectContaining({ content: 'One two', streamReveal: true, done: false })])

  push(`${prose(470)}\n\n`)
  vi.advanceTimersByTime(499)
  expect(texts()).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(texts()).toHaveLength(2)
})

test('the ends of paragraphs and long sentences are shown after 70 ms, and much text at once', () => {
  push('Done.\n\n')
  push(`${prose(240)}。`, 'tab', 'sentence')
  push(prose(450), 'tab', 'much')
  expect(texts()).toEqual([prose(450)])
  vi.advanceTimersByTime(69)
  expect(texts()).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(texts()).toHaveLength(3)
})

test('markers and additions come at once, behind all that waits of their message', () => {
  push('Reading')
  push('other', 'tab', 'other')
  push('\n\n⟦korvane-tool:1⟧\n\n')
  // Neither piece matches the marker pattern alone; the text collected from both does.
  push('text ⟦korvane-to')
  push('ol:2⟧')
  push('\n\n> ↗️ 补充指令: blue\n\n')
  expect(texts()).toEqual([
    'Reading',
    '\n\n⟦korvane-tool:1⟧\n\n',
    'text ⟦korvane-tool:2⟧',
    '\n\n> ↗️ 补充指令: blue\n\n',
  ])
  expect(shown.every(({ streamReveal }) => streamReveal === false)).toBe(true)
})

test('an unfinished construct is held, but no longer than 1.8 s, and a lone backquote doesn’t stop the answer', () => {
  push('Run `npm')
  vi.advanceTimersByTime(1700)
  expect(texts()).toEqual([])
  // The pacer tries at 900, 1400 and 1800 ms; this closes the construct in time for the third try.
  push(' start` now')
  vi.advanceTimersByTime(500)
  expect(texts()).toEqual(['Run `npm start` now'])

  push(`${prose(300)}\`npm`)
  vi.advanceTimersByTime(1800)
  expect(texts()[1]).toBe(prose(300))

  push(`\` and a lone \` ${prose(600)}`)
  vi.advanceTimersByTime(2300)
  expect(texts().join('')).toHaveLength(
    'Run `npm start` now'.length + 300 + '`npm` and a lone ` '.length + 600,
  )
})

test('a flush releases the tab’s text in order; after the end nothing comes any more', () => {
  push('a', '1', 'x')
  push('b', '1', 'y')
  push('c', '2', 'x')
  push('d', '12', 'x')
  // Keys are compared up to the colon, so '1' doesn't take tab '12' along.
  pacer.flushSession('1')
  expect(texts()).toEqual(['a', 'b'])
  pacer.flush({ messageId: 'x' })
  expect(texts()).toEqual(['a', 'b', 'c', 'd'])
  push('e')
  pacer.dispose(false)
  push('f')
  vi.runAllTimers()
  expect(texts()).toEqual(['a', 'b', 'c', 'd'])
})

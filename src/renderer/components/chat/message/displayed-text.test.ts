/*
 * Checks which hints are hidden and where the last released piece is found in the text.
 */
import { expect, it } from 'vitest'
import { findStreamRevealRange, stripSystemHints } from './displayed-text.ts'

it.each([
  ['前 [系统提示: 一] 后', '前  后'],
  ['问题\n\n[系统提示:\n一\n二[/系统提示]\n后', '问题\n后'],
  ['问题\n\n[系统提示: 一', '问题\n\n[系统提示: 一'],
])('hides the hints in %j', (text, shown) => expect(stripSystemHints(text)).toBe(shown))

it('hides hints in time that grows only with the text', () => {
  const start = performance.now()
  // Each opening could start a search through all that follows, and so could each line break.
  stripSystemHints(`${'[系统提示:'.repeat(50_000)}${'\n'.repeat(50_000)}]`)
  expect(performance.now() - start).toBeLessThan(1000)
})

it('finds the last released piece, also where its blanks were cut off', () => {
  expect(findStreamRevealRange('a b a', 'a')).toEqual({ start: 4, end: 5 })
  // ' b\n' isn't in the text, but its trimmed form 'b' is.
  expect(findStreamRevealRange('a b', ' b\n')).toEqual({ start: 2, end: 3 })
  expect(findStreamRevealRange('a b', 'hidden')).toBeUndefined()
  // Trimmed, this piece is empty and counts as none.
  expect(findStreamRevealRange('a b', '\n')).toBeUndefined()
})

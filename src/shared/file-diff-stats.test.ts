/*
 * Checks the counted additions and deletions in three ways: against fixed pairs, against a full
 * `diffLines` run on generated texts, and for the CPU time of one large reordering.
 */
import { diffLines } from 'diff'
import { expect, test } from 'vitest'
import { cpuTime } from '#test/support/cpu-time.ts'
import { calculateFileDiffStats } from './file-diff-stats.ts'

test.each([
  ['', '', 0, 0],
  ['', 'a\nb\n', 2, 0],
  ['a\nb\n', 'a\nc\n', 1, 1],
  ['a', 'a\nb', 2, 1],
  ['a\nb\na\n', 'a\n', 0, 2],
])('%j to %j adds %i and removes %i', (before, after, additions, deletions) => {
  expect(calculateFileDiffStats(before, after)).toEqual({ additions, deletions })
})

test('counts like a whole diff', () => {
  let seed = 1
  const random = (limit: number) => {
    // The remainder never reaches 0 from a seed of 1, and the product stays far below 2 ** 53, so
    // each run tests the same exact sequence.
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  const randomText = (kinds: number) =>
    Array.from({ length: random(120) }, () => `${random(kinds)}`).join('\n') + (random(2) ? '\n' : '')

  for (let round = 0; round < 300; round++) {
    // Few kinds give many repeated lines, where a common subsequence is easiest to miscount; 60
    // kinds give mostly different ones.
    const kinds = 1 + random(60)
    const before = randomText(kinds)
    const after = randomText(kinds)
    const expected = { additions: 0, deletions: 0 }
    for (const { added, removed, count } of diffLines(before, after)) {
      if (added) expected.additions += count
      if (removed) expected.deletions += count
    }
    expect(calculateFileDiffStats(before, after), JSON.stringify([before, after])).toEqual(expected)
  }
})

test('two texts of 5000 lines in another order never hold up the event loop', () => {
  const lines = Array.from({ length: 5000 }, (_, index) => `line ${index}`)
  const before = lines.join('\n')
  const after = lines.map((_, index) => lines[(index * 2503) % 5000]).join('\n')
  const durations = [1, 2, 3].map(() => {
    const start = cpuTime()
    calculateFileDiffStats(before, after)
    return cpuTime() - start
  })
  // The fastest of three runs counts, so one slowed by warm-up or garbage collection can't fail
  // the test.
  expect(Math.min(...durations)).toBeLessThan(50)
})

/*
 * Checks the daily counters and the two token calculations. The clock is faked and stands just
 * before midnight, so a test can cross into the next day by moving it. The counter tests write
 * through the record functions and read the sums back by date range; the calculations are run over
 * tables of inputs and results.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createConfigDatabase } from '#test/support/config-store.ts'
import type { Database } from './database.ts'
import {
  estimateUsageTokens,
  getImageUsage,
  getTokenUsage,
  getVideoUsage,
  recordImageUsage,
  recordTokenUsage,
  recordVideoUsage,
  resetTokenUsage,
  splitTokenUsageTotal,
} from './usage-counters.ts'

let db: Database

beforeEach(() => {
  // Month 0 is January. The date is built from local parts, so the expected day is the same in
  // every time zone.
  vi.useFakeTimers({ now: new Date(2026, 0, 9, 23, 59) })
  db = createConfigDatabase()
})

afterEach(() => {
  vi.useRealTimers()
  db.close()
})

test('usage adds up by local day and model', () => {
  recordTokenUsage(db, 'glm-5.1', 10, 1)
  // The last argument is the number of requests: with the call before, the row reaches 10 + 5
  // input, 1 + 2 output and 1 + 3 requests.
  recordTokenUsage(db, 'glm-5.1', 5, 2, 3)
  recordTokenUsage(db, 'glm-5.1:tokens', 1, 1)
  recordTokenUsage(db, 'glm-5', 1, 1)
  // A count of 0 is not replaced by the default of 1, so the two calls make 1 and not 2.
  recordImageUsage(db, 'painter', 0)
  recordImageUsage(db, 'painter')
  // Without a length a video counts 5 seconds, so the sum is 5 + 10 = 15 over two videos.
  recordVideoUsage(db, 'film')
  recordVideoUsage(db, 'film', 10)
  // Two minutes later but on the next local day, so the same model gets a new row.
  vi.setSystemTime(new Date(2026, 0, 10, 0, 1))
  recordTokenUsage(db, 'glm-5.1', 7, 7)

  const day = '2026-01-09'
  const usage = getTokenUsage(db, day, '2026-01-10')
  expect(usage.map(({ date, modelId }) => `${date} ${modelId}`)).toEqual([
    '2026-01-10 glm-5.1',
    `${day} glm-5`,
    `${day} glm-5.1`,
    `${day} glm-5.1:tokens`,
  ])
  expect(usage[2]).toMatchObject({ inputTokens: 15, outputTokens: 3, requestCount: 4 })
  // A range that ends before it starts is empty and does not fail.
  expect(getTokenUsage(db, '2026-01-10', day)).toEqual([])
  expect(getImageUsage(db, day, day)).toEqual([{ date: day, provider: 'painter', count: 1 }])
  expect(getVideoUsage(db, day, day)).toEqual([{ date: day, provider: 'film', seconds: 15, count: 2 }])

  // Removes the model on both days together with its `:tokens` row. `glm-5` stays, although its id
  // is the beginning of the deleted one.
  resetTokenUsage(db, 'glm-5.1')
  expect(getTokenUsage(db, day, '2026-01-10').map(({ modelId }) => modelId)).toEqual(['glm-5'])
})

test('a sum beyond what JavaScript can hold leaves the list readable', () => {
  // The stored sum is twice the largest safe integer. It is expected back as that largest value,
  // while the output count of the same row stays exact.
  for (let count = 0; count < 2; count++) recordTokenUsage(db, 'glm-5.1', Number.MAX_SAFE_INTEGER, 1)
  const [usage] = getTokenUsage(db, '2026-01-09', '2026-01-09')
  expect(usage).toMatchObject({ inputTokens: Number.MAX_SAFE_INTEGER, outputTokens: 2 })
})

test('a text is estimated by its wide and narrow characters', () => {
  // `你好abc` is 2 wide characters and 3 halves, 3.5, rounded up to 4. The emoji takes two code
  // units, which count as two halves.
  const sizes = { '': 0, a: 1, abc: 2, 你好: 2, 你好abc: 4, '😀': 1, かな한글ＡＢ: 6 }
  for (const [text, size] of Object.entries(sizes)) expect(estimateUsageTokens(text)).toBe(size)
})

test('a total is divided without losing a token', () => {
  // Covers an even share, a half that is rounded towards the input, a fractional total without
  // weights, a negative weight and a negative total.
  const cases: [[number, number, number], number, number][] = [
    [[100, 3, 1], 75, 25],
    [[5, 1, 1], 3, 2],
    [[7.6, 0, 0], 8, 0],
    [[10, -1, 2], 0, 10],
    [[-3, 1, 1], 0, 0],
  ]
  for (const [values, input, output] of cases)
    expect(splitTokenUsageTotal(...values)).toEqual({ input, output })
})

/*
 * Checks that 100,000 opening marks without an end stay in place quickly, whether or not a
 * complete mark precedes them.
 */
import { expect, test } from 'vitest'
import { cpuTime } from '#test/support/cpu-time.ts'
import { removeEnclosed } from './enclosed-text.ts'

test('marks without an end cost no time', () => {
  const start = cpuTime()
  const open = '[x:'.repeat(100_000)
  expect(removeEnclosed(`a[x:1]b${open}`, /\[x:[^\]]*\]/g, ']')).toBe(`ab${open}`)
  expect(removeEnclosed(open, /\[x:[^\]]*\]/g, ']')).toBe(open)
  expect(cpuTime() - start).toBeLessThan(1000)
})

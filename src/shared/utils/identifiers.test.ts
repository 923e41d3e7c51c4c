/*
 * Checks the forms of identifiers under a frozen clock, which makes the time part exact and leaves
 * only the random part to a pattern.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as identifiers from './identifiers.ts'

beforeEach(() => vi.useFakeTimers({ now: 1_700_000_000_000 }))
afterEach(() => vi.useRealTimers())

test('identifiers have their fixed forms', () => {
  // The random part may be shorter than seven, since some numbers have few digits in base 36.
  const random = '-1700000000000-[0-9a-z]{1,7}$'
  expect(identifiers.generateId('external-read')).toMatch(new RegExp(`^external-read${random}`))
  expect(identifiers.generateMessageId()).toMatch(new RegExp(`^msg${random}`))
  expect(identifiers.generateUserMessageId()).toMatch(new RegExp(`^user-msg${random}`))
  expect(identifiers.generateStepId()).toMatch(new RegExp(`^step${random}`))
  expect(identifiers.generateTaskId()).toMatch(new RegExp(`^task${random}`))
  expect(identifiers.generateTabId(3)).toBe('tab-1700000000000-3')
  expect(identifiers.generateTabId()).toBe('tab-1700000000000')
  expect(identifiers.generateExecutionId('task-exec')).toBe('task-exec-1700000000000')
  expect(identifiers.generatePlanId()).toBe('plan-1700000000000')
  // Twenty characters are more than one random number usually yields, so this also covers the
  // zeros that fill up the rest.
  expect(identifiers.generateShortId(20)).toMatch(/^[0-9a-z]{20}$/)
})

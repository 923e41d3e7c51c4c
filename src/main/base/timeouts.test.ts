/*
 * Stubs one variable with a number and one with a word: the number replaces the default, while
 * `soon` leaves 60,000 in force.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { loadTimeoutConfig, TIMEOUTS } from './timeouts.ts'

afterEach(() => vi.unstubAllEnvs())

test('the environment changes what loadTimeoutConfig gives, never the table', () => {
  vi.stubEnv('AGENT_MESSAGE_TIMEOUT', '1000')
  vi.stubEnv('SESSION_SWEEP_INTERVAL', 'soon')
  expect(loadTimeoutConfig()).toMatchObject({ AGENT_MESSAGE_TIMEOUT: 1000, SESSION_SWEEP_INTERVAL: 60_000 })
  expect(TIMEOUTS.AGENT_MESSAGE_TIMEOUT).toBe(6000 * 60 * 1000)
})

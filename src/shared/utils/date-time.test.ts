/*
 * Runs the date functions against a frozen clock and compares their texts and fields for zones
 * east and west of UTC, for an unknown zone, and for given durations and moments.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  formatCurrentDate,
  formatCurrentTime,
  formatCurrentTimeOnly,
  formatDuration,
  formatTimestamp,
  getDetailedDateTime,
  getSystemTimezone,
} from './date-time.ts'

// Late on 31 January in UTC is already 00:05:09 on 1 February in Shanghai, so the day, the month
// and the midnight hour are all put to the test.
beforeEach(() => vi.useFakeTimers({ now: Date.UTC(2024, 0, 31, 16, 5, 9, 123) }))
afterEach(() => vi.useRealTimers())

test('the wall clock of a zone', () => {
  expect(getDetailedDateTime({ timezone: 'Asia/Shanghai' })).toMatchObject({
    timestamp: Date.UTC(2024, 0, 31, 16, 5, 9, 123),
    iso: '2024-02-01T00:05:09.123+08:00',
    offsetMinutes: -480,
    offsetHours: 8,
    offsetSign: '+',
    year: 2024,
    month: 2,
    day: 1,
    hour: 0,
    minute: 5,
    second: 9,
    weekday: 4,
    formatted: { full: '2024/02/01 00:05:09', time: '00:05:09', datetime: '2024/02/01 00:05:09' },
  })
  // Models send an empty text for an argument that they leave out.
  expect(getDetailedDateTime({ timezone: '' }).timezone).toBe(getSystemTimezone())
  // An offset of -330 minutes: 5 whole hours and 30 minutes.
  expect(getDetailedDateTime({ timezone: 'Asia/Kolkata' }).offsetString).toBe('+05:30')
  expect(getDetailedDateTime({ timezone: 'America/New_York' })).toMatchObject({
    offsetMinutes: 300,
    offsetString: '-05:00',
    weekday: 3,
  })
})

test('an unknown zone is an error for the wall clock and UTC for the plain formats', () => {
  const timezone = 'No/Where'
  expect(() => getDetailedDateTime({ timezone })).toThrow(RangeError)
  expect(formatCurrentTime({ timezone })).toBe('2024-01-31 16:05:09')
  expect(formatCurrentDate({ timezone })).toBe('2024-01-31')
  // This fallback reads the machine's local time, so the hour is left open. The fixed minutes hold
  // in zones that lie whole hours from UTC.
  expect(formatCurrentTimeOnly({ timezone })).toMatch(/^\d\d:05:09$/)
})

test('durations and moments as the page shows them', () => {
  const durations = {
    65000: '1m 5s',
    3665000: '1h 1m 5s',
    7205999: '2h 5s',
    120000: '2m',
    1500: '1.5s',
    0: '0.0s',
  }
  // Object keys arrive as texts, hence the conversion.
  for (const [milliseconds, text] of Object.entries(durations))
    expect(formatDuration(Number(milliseconds))).toBe(text)
  expect(formatDuration(-1)).toBe('0s')
  // The moment is built from local fields, so the expected text holds in whatever zone the test
  // runs.
  expect(formatTimestamp(new Date(2024, 2, 1, 2, 0, 7).getTime())).toBe('2024-03-01 02:00:07')
})

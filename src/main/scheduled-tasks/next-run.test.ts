import { afterEach, expect, test, vi } from 'vitest'
import type { TaskSchedule } from '#types/scheduled-task.ts'
import { calculateNextRun } from './next-run.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const NEW_YORK = 'America/New_York'

test.each<[now: string, TaskSchedule, previousRun: string | undefined, next: string | undefined]>([
  [
    '2025-01-01T00:00Z',
    { type: 'once', executeAt: Date.parse('2025-01-01T00:01Z') },
    undefined,
    '2025-01-01T00:01Z',
  ],
  ['2025-01-01T00:02Z', { type: 'once', executeAt: Date.parse('2025-01-01T00:01Z') }, undefined, undefined],
  ['2025-01-01T00:00Z', { type: 'interval', intervalMs: 60_000 }, undefined, '2025-01-01T00:01Z'],
  ['2025-01-01T00:00Z', { type: 'interval', intervalMs: 60_000 }, '2024-12-31T08:00Z', '2024-12-31T08:01Z'],
  // A start in the past still counts.
  [
    '2025-01-01T00:00Z',
    { type: 'interval', intervalMs: 1, startAt: Date.parse('2024-01-01T00:00Z') },
    undefined,
    '2024-01-01T00:00Z',
  ],
  // Nine in the morning in Shanghai, unless another zone is given.
  ['2025-01-01T00:00Z', { type: 'cron', cronExpr: '0 9 * * *' }, undefined, '2025-01-01T01:00Z'],
  ['2025-01-01T01:00Z', { type: 'cron', cronExpr: '0 9 * * *' }, undefined, '2025-01-02T01:00Z'],
  [
    '2025-01-01T00:00Z',
    { type: 'cron', cronExpr: '0 9 * * *', timezone: NEW_YORK },
    undefined,
    '2025-01-01T14:00Z',
  ],
  [
    '2025-07-01T00:00Z',
    { type: 'cron', cronExpr: '0 9 * * *', timezone: NEW_YORK },
    undefined,
    '2025-07-01T13:00Z',
  ],
  ['2025-01-01T00:00Z', { type: 'cron', cronExpr: '30 0/20 * * * *' }, undefined, '2025-01-01T00:00:30Z'],
  // Half past two doesn't exist on that day, and half past one comes twice on the other.
  [
    '2025-03-09T05:00Z',
    { type: 'cron', cronExpr: '30 2,14 * * *', timezone: NEW_YORK },
    undefined,
    '2025-03-09T07:00Z',
  ],
  [
    '2025-11-02T05:30Z',
    { type: 'cron', cronExpr: '30 1,13 * * *', timezone: NEW_YORK },
    undefined,
    '2025-11-02T18:30Z',
  ],
  ['2025-01-01T00:00Z', { type: 'cron', cronExpr: '0 0 30 2 *' }, undefined, undefined],
  ['2025-01-01T00:00Z', { type: 'cron', cronExpr: '99 9 * * *' }, undefined, undefined],
  ['2025-01-01T00:00Z', { type: 'cron', cronExpr: '0 9 * * *', timezone: 'Nowhere' }, undefined, undefined],
])('at %s, %j after %s runs at %s', (now, schedule, previousRun, next) => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(now) })
  const time = calculateNextRun(schedule, previousRun === undefined ? undefined : Date.parse(previousRun))
  expect(time).toBe(next === undefined ? undefined : Date.parse(next))
})

import { Cron } from 'croner'
import { createLogger } from '#shared/utils/logger.ts'
import type { ScheduledTask, TaskSchedule } from '#types/scheduled-task.ts'

const logger = createLogger('TaskScheduler')

export const MIN_INTERVAL_MS = 10_000
export const DEFAULT_TIMEZONE = 'Asia/Shanghai'

/** Nothing when the schedule gives no further time. `previousRun` counts for intervals only. */
export function calculateNextRun(schedule: TaskSchedule, previousRun?: number): number | undefined {
  const now = Date.now()
  switch (schedule.type) {
    case 'once':
      return schedule.executeAt && schedule.executeAt > now ? schedule.executeAt : undefined
    case 'interval': {
      const interval = Math.max(schedule.intervalMs ?? 0, MIN_INTERVAL_MS)
      if (previousRun === undefined) return schedule.startAt || now + interval
      // The clock may have been set back since.
      return Math.min(previousRun, now) + interval
    }
    case 'cron':
      return calculateNextCronRun(schedule)
    default:
      return undefined
  }
}

function calculateNextCronRun({ cronExpr = '', timezone = DEFAULT_TIMEZONE }: TaskSchedule) {
  try {
    const cron = new Cron(cronExpr, {
      timezone,
      mode: '5-or-6-parts',
      // As in `0/30`, which other programs understand.
      sloppyRanges: true,
      // Where the clocks change, a time of day comes once: neither twice nor never.
      fixedTimeRule: 'no-wildcard',
    })
    const next = cron.nextRun()
    if (next) return next.getTime()
    logger.error('Invalid cron expression:', `${cronExpr} 没有下次执行时间`)
  } catch (error) {
    logger.error('Invalid cron expression:', error)
  }
  return undefined
}

/** Whether the task has had all runs that its schedule allows. */
export function hasRunOut({ schedule, runCount }: Pick<ScheduledTask, 'schedule' | 'runCount'>): boolean {
  const limit = schedule.type === 'once' ? 1 : schedule.maxRuns
  return limit ? runCount >= limit : false
}

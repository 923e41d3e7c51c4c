import type { TaskSchedule } from '#types/scheduled-task.ts'
import { MIN_INTERVAL_MS } from './next-run.ts'

/** Answers the schedule as it is to be stored. Fails with a text that tells what is missing. */
export function validateSchedule(schedule: TaskSchedule): TaskSchedule {
  const { type, executeAt, intervalMs, cronExpr } = schedule
  if (!type) throw new Error('schedule.type 是必需的')
  switch (type) {
    case 'once':
      if (!executeAt) throw new Error('once 类型需要 executeAt 参数')
      return schedule
    case 'interval':
      if (!intervalMs) throw new Error('interval 类型需要 intervalMs 参数')
      return { ...schedule, intervalMs: Math.max(intervalMs, MIN_INTERVAL_MS) }
    case 'cron':
      if (!cronExpr) throw new Error('cron 类型需要 cronExpr 参数')
      if (![5, 6].includes(cronExpr.split(' ').length)) throw new Error('无效的 cron 表达式格式')
      return schedule
    default:
      throw new Error(`未知的调度类型: ${type}`)
  }
}

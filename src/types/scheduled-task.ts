/** When a task runs. Which fields count is decided by `type`; times are epoch milliseconds. */
export interface TaskSchedule {
  type: 'once' | 'interval' | 'cron'
  executeAt?: number
  intervalMs?: number
  /** The first run of an interval task. */
  startAt?: number
  /** Five fields, or six with the seconds first. */
  cronExpr?: string
  timezone?: string
  /** After so many runs the task is disabled. Without it, or with 0, it goes on for ever. */
  maxRuns?: number
}

/** A prompt that an agent gets at certain times. */
export interface ScheduledTask {
  id: string
  name: string
  /** The prompt. */
  description: string
  schedule: TaskSchedule
  /** False while the task is paused, and once it has run for the last time. */
  enabled: boolean
  createdAt: number
  updatedAt: number
  lastRunAt?: number
  nextRunAt?: number
  /** Since the task was created or last resumed. */
  runCount: number
}

export interface TaskExecution {
  id: string
  taskId: string
  /** As the task was called then. */
  taskName: string
  startTime: number
  endTime: number
  duration: number
  status: 'success' | 'failed'
  result?: string
  error?: string
}

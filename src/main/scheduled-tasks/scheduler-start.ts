import { createSlot } from '#main/base/slot.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { retry } from '#shared/utils/waiting.ts'
import { TaskExecutor } from './task-executor.ts'
import { TaskScheduler } from './task-scheduler.ts'
import { TaskStore } from './task-store.ts'

const logger = createLogger('Scheduled Task')

/** The host has better things to do in its first moments. */
const START_DELAY_MS = 2000
const MAX_ATTEMPTS = 3

const slot = createSlot<TaskScheduler>('task scheduler', (scheduler) => scheduler.stop())

/** The process-wide scheduler, started on first use. After a failure the next call tries again. */
export function getScheduler(): TaskScheduler {
  const running = slot.get()
  if (running) return running
  const scheduler = new TaskScheduler(TaskStore.getInstance(), new TaskExecutor())
  scheduler.start()
  slot.set(scheduler)
  return scheduler
}

/** Runs under way go on to their end. */
export function stopScheduler(): void {
  slot.set(undefined)
}

/** Starts the scheduler in the background. Answers how to stop it. */
export function startScheduler(): () => void {
  let isStopped = false
  const start = async () => {
    if (!isStopped) getScheduler()
  }
  const timer = setTimeout(() => {
    retry(start, {
      maxRetries: MAX_ATTEMPTS,
      onRetry: (attempt, error) =>
        logger.error(`⚠️ 启动调度器失败 (尝试 ${attempt}/${MAX_ATTEMPTS}):`, getErrorMessage(error)),
    }).catch(() => logger.error('❌ 调度器启动失败（已达最大重试次数），定时任务功能将不可用'))
  }, START_DELAY_MS)
  return () => {
    isStopped = true
    clearTimeout(timer)
    stopScheduler()
  }
}

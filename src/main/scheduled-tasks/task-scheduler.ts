import { createLogger } from '#shared/utils/logger.ts'
import type { ScheduledTask, TaskExecution } from '#types/scheduled-task.ts'
import { calculateNextRun, hasRunOut } from './next-run.ts'
import type { TaskExecutor } from './task-executor.ts'
import type { TaskStore } from './task-store.ts'

const logger = createLogger('TaskScheduler')

const CHECK_INTERVAL_MS = 1000
/** After a small correction of the clock, a time that has had its run would come again. */
const SMALL_CORRECTION_MS = 600_000

/**
 * Starts each task when it is due. A run counts from the moment at which it begins: whatever fails afterwards, the
 * store, the run or the whole host, the same prompt isn't sent a second time.
 */
export class TaskScheduler {
  readonly #store: TaskStore
  readonly #executor: Pick<TaskExecutor, 'execute'>
  /** How many runs of a task are under way: one by the clock, and those that were asked for. */
  readonly #runs = new Map<string, number>()
  #timer: NodeJS.Timeout | undefined
  #lastCheckAt = 0

  constructor(store: TaskStore, executor: Pick<TaskExecutor, 'execute'>) {
    this.#store = store
    this.#executor = executor
  }

  start(): void {
    if (this.#timer) {
      logger.warn('调度器已在运行')
      return
    }
    this.recalculateAllTasks()
    this.#timer = setInterval(() => this.#checkAndExecute(), CHECK_INTERVAL_MS)
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  /** After the host was off: an overdue task still runs, once, but no `cron` time that has passed is made up for. */
  recalculateAllTasks(): void {
    this.#store.transaction(() => {
      for (const task of this.#store.getEnabledTasks()) {
        // The end of the run sets the time.
        if (this.#runs.has(task.id)) continue
        // Its last run had begun when the host ended.
        if (!task.nextRunAt && hasRunOut(task)) {
          this.#store.update(task.id, { enabled: false, nextRunAt: undefined })
          continue
        }
        const nextRunAt = calculateNextRun(task.schedule, task.lastRunAt)
        if (nextRunAt && nextRunAt !== task.nextRunAt) this.#store.update(task.id, { nextRunAt })
      }
    })
  }

  /** For a new task, and for one that got another schedule. */
  addTask({ id, schedule }: ScheduledTask): ScheduledTask {
    return this.#store.update(id, { nextRunAt: calculateNextRun(schedule) })
  }

  deleteTask(taskId: string): void {
    this.#store.delete(taskId)
  }

  pauseTask(taskId: string): void {
    this.#store.update(taskId, { enabled: false })
  }

  resumeTask(taskId: string): ScheduledTask {
    const nextRunAt = calculateNextRun(this.#readTask(taskId).schedule)
    return this.#store.update(taskId, { enabled: true, nextRunAt, runCount: 0 })
  }

  /** Runs the task now, unless it is disabled, and ends with the run. */
  async triggerTask(taskId: string): Promise<void> {
    this.#readTask(taskId)
    await this.#executeTask(taskId)
  }

  #readTask(taskId: string): ScheduledTask {
    const task = this.#store.read(taskId)
    if (!task) throw new Error(`Task not found: ${taskId}`)
    return task
  }

  #checkAndExecute(): void {
    const now = Date.now()
    // A clock that was ahead, as with two systems on one computer, has led to times that are too late.
    const isSetBack = now < this.#lastCheckAt - SMALL_CORRECTION_MS
    this.#lastCheckAt = now
    try {
      if (isSetBack) this.recalculateAllTasks()
      for (const taskId of this.#store.getDueTaskIds(now)) {
        if (!this.#runs.has(taskId)) void this.#executeTask(taskId)
      }
    } catch (error) {
      logger.error('❌ 检查到期任务失败:', error)
    }
  }

  /** Never fails. */
  async #executeTask(taskId: string): Promise<void> {
    this.#runs.set(taskId, (this.#runs.get(taskId) ?? 0) + 1)
    try {
      const task = this.#beginRun(taskId)
      if (!task) return
      const isWanted = () => this.#store.read(taskId)?.enabled === true
      this.#finishRun(await this.#executor.execute(task, isWanted))
    } catch (error) {
      logger.error(`❌ 执行任务失败: ${taskId}`, error)
    } finally {
      const others = (this.#runs.get(taskId) ?? 1) - 1
      if (others > 0) this.#runs.set(taskId, others)
      else this.#runs.delete(taskId)
    }
  }

  /** Answers nothing when there is nothing to run. */
  #beginRun(taskId: string): ScheduledTask | undefined {
    const task = this.#store.read(taskId)
    if (!task?.enabled) {
      logger.info(`任务已删除或已禁用，跳过执行: ${taskId}`)
      return undefined
    }
    if (!this.#isOnlyRun(taskId) && hasRunOut(task)) {
      logger.info(`任务的最后一次执行正在进行，跳过执行: ${task.name}`)
      return undefined
    }
    logger.info(`⏰ 开始执行任务: ${task.name}`)
    const now = Date.now()
    const begun = { ...task, runCount: task.runCount + 1 }
    // The end of the run sets the time anew; this one counts should there be no such end.
    const nextRunAt = hasRunOut(begun) ? undefined : calculateNextRun(task.schedule, now)
    return this.#store.update(taskId, { lastRunAt: now, runCount: begun.runCount, nextRunAt })
  }

  /** Much may have happened to the task during its run. */
  #finishRun(execution: TaskExecution): void {
    const task = this.#store.read(execution.taskId)
    if (!task) return
    try {
      this.#store.addExecution(execution)
    } catch (error) {
      logger.error(`❌ 保存执行记录失败: ${task.name}`, error)
    }
    if (!hasRunOut(task)) {
      this.#store.update(task.id, { nextRunAt: calculateNextRun(task.schedule, Date.now()) })
    } else if (this.#isOnlyRun(task.id)) {
      this.#store.update(task.id, { enabled: false, nextRunAt: undefined })
      logger.info(`任务已执行 ${task.runCount} 次，不再执行: ${task.name}`)
    }
  }

  #isOnlyRun(taskId: string): boolean {
    return this.#runs.get(taskId) === 1
  }
}

/*
 * Turns a request with an `action` into calls on the task store or the scheduler, and answers with
 * the result both as JSON text and as an object. The handlers in `ACTIONS` are found by name, get
 * both services handed in and throw on bad input, which `execute` turns into an error answer.
 * Whatever affects the time of the next run goes through the scheduler, which writes to the same
 * store. Deleting and pausing also deal with the task's tab, and a failure there is logged without
 * stopping the change to the task.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { Gateway } from '#main/base/gateway.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ScheduledTask } from '#types/scheduled-task.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'
import { parseScheduleText } from './schedule-text.ts'
import { type ScheduledTaskRequest, ScheduledTaskSchema } from './scheduled-task-schema.ts'
import { getScheduler } from './scheduler-start.ts'
import type { TaskScheduler } from './task-scheduler.ts'
import { TaskStore } from './task-store.ts'
import { validateSchedule } from './validate-schedule.ts'

const logger = createLogger('Scheduled Task')

const MAX_TASKS = 10

export const scheduledTaskToolPlugin: ToolPlugin = {
  metadata: {
    id: 'scheduled-task',
    name: '定时任务',
    version: '1.0.0',
    description: '定时任务管理工具，支持一次性、周期性和 Cron 表达式调度',
    author: 'Korvane',
    category: 'system',
    tags: ['scheduled', 'task', 'cron', 'timer'],
  },
  create: createScheduledTaskTool,
}

/** The one way to the scheduled tasks, for agents and for the page. Its failures are answers, never thrown. */
export function createScheduledTaskTool(): AgentTool<ScheduledTaskRequest> {
  return {
    name: TOOL_NAMES.SCHEDULED_TASK,
    label: 'Scheduled Task',
    description:
      '定时任务管理工具，用于创建、管理和执行定时任务。支持三种调度类型：once（一次性）、interval（周期性）、cron（Cron 表达式）。功能：create, list, delete, pause, resume, trigger, history。',
    parameters: ScheduledTaskSchema,
    async execute(_toolCallId, request) {
      try {
        const { action } = request
        // An own-property check, as the table is a plain object: an action called `toString` would
        // otherwise find the inherited function and call it instead of being reported as unknown.
        const run = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined
        if (!run) throw new Error(`未知操作: ${action}`)
        // Both are fetched inside the `try`, so a scheduler that fails to start becomes an error
        // answer too. Even `list` starts the scheduler if it isn't running yet.
        const answer = await run(request, { store: TaskStore.getInstance(), scheduler: getScheduler() })
        const details = { success: true, ...answer }
        return { content: [{ type: 'text', text: JSON.stringify(details, null, 2) }], details }
      } catch (error) {
        logger.error('执行失败:', error)
        const message = getErrorMessage(error)
        const text = `错误: ${message}`
        return { content: [{ type: 'text', text }], details: { error: message }, isError: true }
      }
    },
  }
}

interface Services {
  store: TaskStore
  scheduler: TaskScheduler
}

type Answer = { message: string; [field: string]: unknown }

const ACTIONS: Record<
  string,
  (request: ScheduledTaskRequest, services: Services) => Answer | Promise<Answer>
> = {
  create({ name, description, schedule }, { store, scheduler }) {
    if (!name || !description || !schedule) throw new Error('缺少参数: name, description 或 schedule')
    // Without a filter, disabled tasks count towards the limit as well. With 9 tasks stored, a
    // tenth is accepted and reported as 10/10, as `count` is from before the creation; with 10 the
    // request is refused.
    const count = store.list().length
    if (count >= MAX_TASKS) {
      throw new Error(`已达到定时任务数量上限（${MAX_TASKS}个）。请先删除一些任务后再创建新任务。`)
    }
    const draft = { name, description, schedule: validateSchedule(schedule) }
    // `create` stores the task, and `addTask` then writes its first `nextRunAt`. The schedule was
    // checked before, so one that is refused leaves no task behind.
    const { updatedAt, runCount, ...task } = scheduler.addTask(store.create(draft))
    const message = `任务 "${name}" 创建成功（当前 ${count + 1}/${MAX_TASKS}）`
    return { task, ...warnWithoutNextRun(task), message }
  },

  list({ status, enabled }, { store }) {
    const shown = resolveScheduledTaskListStatus(status, enabled)
    const found = store.list(shown === 'all' ? {} : { enabled: shown === 'enabled' })
    const tasks = found.map(({ updatedAt, ...task }) => task)
    const label = { all: '', enabled: '启用', disabled: '禁用' }[shown]
    const count = tasks.length
    const message = count === 0 ? `当前没有${label}任务` : `共有 ${count} 个${label}任务`
    return { status: shown, tasks, count, message }
  },

  update(request, { store }) {
    const taskId = requireText(request, 'taskId')
    const description = requireText(request, 'description')
    const { name } = requireTask(store, taskId)
    store.update(taskId, { description })
    return { message: `任务 "${name}" 内容已更新` }
  },

  updateSchedule(request, { store, scheduler }) {
    const taskId = requireText(request, 'taskId')
    const scheduleText = requireText(request, 'scheduleText')
    const { name } = requireTask(store, taskId)
    // Parsed and checked before the update: a text that throws here leaves the old schedule and
    // its next run in force.
    const schedule = validateSchedule(parseScheduleText(scheduleText))
    // `addTask` replaces `nextRunAt` even when the new schedule has no further time. `enabled`
    // isn't part of either update, so a paused task stays paused.
    const task = scheduler.addTask(store.update(taskId, { schedule }))
    return { ...warnWithoutNextRun(task), message: `任务 "${name}" 调度方式已更新` }
  },

  async delete(request, { store, scheduler }) {
    const { id, name } = requireTask(store, requireText(request, 'taskId'))
    // First, as closing the tab pauses the task.
    await withTaskTab(id, (gateway, tabId) => gateway.closeTab(tabId))
    scheduler.deleteTask(id)
    return { message: `任务 "${name}" 已删除` }
  },

  async pause(request, { store, scheduler }) {
    const { id, name } = requireTask(store, requireText(request, 'taskId'))
    // Disabled first, as a run waiting for the tab asks whether the task is still enabled once it
    // gets it. Were the runtime reset before, that run could take the freed tab while the answer
    // was still yes.
    scheduler.pauseTask(id)
    await withTaskTab(id, (gateway, tabId) =>
      gateway.resetSessionRuntime(tabId, { reason: '暂停定时任务', recreate: false }),
    )
    return { message: `任务 "${name}" 已暂停` }
  },

  resume(request, { store, scheduler }) {
    const { id, name } = requireTask(store, requireText(request, 'taskId'))
    // Resuming also sets `runCount` back to 0, so a task that had used up its `maxRuns` gets the
    // full number again.
    return { ...warnWithoutNextRun(scheduler.resumeTask(id)), message: `任务 "${name}" 已恢复` }
  },

  trigger(request, { store, scheduler }) {
    const { id, name } = requireTask(store, requireText(request, 'taskId'))
    // Not awaited, as a run may wait up to five minutes for its tab and then lasts as long as the
    // agent needs. The `catch` keeps a rejection from going unhandled.
    scheduler.triggerTask(id).catch((error) => logger.error(`任务触发失败: ${name}`, error))
    return { message: `任务 "${name}" 已触发执行` }
  },

  history(request, { store }) {
    const { id, name, runCount } = requireTask(store, requireText(request, 'taskId'))
    // Fractions are cut off, and what isn't positive then leaves the number to the store: 2.7
    // gives 2, while 0.5, 0 and -3 give `undefined`.
    const limit = Math.trunc(request.limit ?? 0)
    // `result` and `error` become `null` when absent, as `JSON.stringify` would drop keys that are
    // `undefined`.
    const executions = store
      .getExecutions(id, limit > 0 ? limit : undefined)
      .map(({ taskId, taskName, result = null, error = null, ...run }) => ({ ...run, result, error }))
    const count = executions.length
    const message = `任务 "${name}" 共有 ${count} 条执行记录`
    return { task: { id, name, runCount }, executions, count, message }
  },
}

function requireText(
  request: ScheduledTaskRequest,
  argument: 'taskId' | 'description' | 'scheduleText',
): string {
  const value = request[argument]
  // An empty string counts as missing too.
  if (!value) throw new Error(`缺少参数: ${argument}`)
  return value
}

function requireTask(store: TaskStore, taskId: string): ScheduledTask {
  const task = store.read(taskId)
  if (!task) throw new Error(`任务不存在: ${taskId}`)
  return task
}

/** A `false` that a caller fills in by default must not hide the enabled tasks. */
export function resolveScheduledTaskListStatus(status?: string, legacyEnabled?: boolean) {
  // A known `status` wins over the flag, and an unknown one is treated as none. Without it, `true`
  // gives `enabled`, while `false` and `undefined` both give `all`.
  if (status === 'all' || status === 'enabled' || status === 'disabled') return status
  return legacyEnabled === true ? 'enabled' : 'all'
}

/** The task itself is in order, but whoever set it up should know that it will never run. */
function warnWithoutNextRun({ nextRunAt }: Pick<ScheduledTask, 'nextRunAt'>): { warning?: string } {
  if (nextRunAt) return {}
  return { warning: '该任务没有下次执行时间，不会自动执行：时间已过，或 Cron 表达式、时区无效' }
}

/** What fails here leaves the task as it is. */
async function withTaskTab(
  taskId: string,
  action: (gateway: Gateway, tabId: string) => Promise<unknown>,
): Promise<void> {
  const gateway = getGatewayInstance()
  const tabId = `task-tab-${taskId}`
  try {
    // Without a gateway or an open tab the action isn't called. The `await` keeps a rejected
    // action inside this `try`.
    if (gateway?.getTabManager().getTab(tabId)) await action(gateway, tabId)
  } catch (error) {
    logger.warn(`处理任务窗口失败: ${tabId}`, getErrorMessage(error))
  }
}

import type { Gateway } from '#main/base/gateway.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { generateId } from '#shared/utils/identifiers.ts'
import { getTerminalTaskFailure } from '#shared/utils/terminal-failure.ts'
import { sleep, waitUntil } from '#shared/utils/waiting.ts'
import type { ScheduledTask, TaskExecution } from '#types/scheduled-task.ts'
import type { StreamError, StreamEvent } from '#types/stream-event.ts'

const COMMAND_PREFIX =
  '这是定时任务的其中一次执行，严格执行下面任务，不要任何周期性的指令，不要创建定时任务，只执行任务内容，工具必须执行：'

const IDLE_PATIENCE_MS = 300_000
const IDLE_CHECK_MS = 1000
/** What the page gets to show a new tab before the first message arrives in it. */
const TAB_PAUSE_MS = 100

/** Carries out single runs: the task's prompt goes to the agent of the task's own tab. */
export class TaskExecutor {
  /** Tabs with a run of a task, also before and after the agent's answer. */
  readonly #tabsInUse = new Set<string>()

  /** Never fails. `isWanted` is asked once more when the tab is free. */
  async execute(task: ScheduledTask, isWanted: () => boolean): Promise<TaskExecution> {
    const id = generateId('task-exec')
    const startTime = Date.now()
    let outcome: Pick<TaskExecution, 'status' | 'result' | 'error'>
    try {
      outcome = { status: 'success', result: await this.#executeInTab(task, isWanted) }
    } catch (error) {
      outcome = { status: 'failed', error: getSafeErrorMessage(error) }
    }
    const endTime = Date.now()
    const { id: taskId, name: taskName } = task
    const duration = endTime - startTime
    return { id, taskId, taskName, startTime, endTime, duration, ...outcome }
  }

  async #executeInTab(task: ScheduledTask, isWanted: () => boolean): Promise<string> {
    const gateway = getGatewayInstance()
    if (!gateway) throw new Error('Gateway 实例未设置')
    const { id: tabId } = gateway.getOrCreateTaskTab(task.id, task.name)
    // In one step, as several runs may wait for it.
    const takeTab = () => {
      const isIdle = !this.#tabsInUse.has(tabId) && !gateway.isSessionExecuting(tabId)
      if (isIdle) this.#tabsInUse.add(tabId)
      return isIdle
    }
    const isTaken = await waitUntil(takeTab, { timeout: IDLE_PATIENCE_MS, interval: IDLE_CHECK_MS })
    if (!isTaken) throw new Error('等待窗口空闲超时（5分钟），任务执行失败')

    try {
      await sleep(TAB_PAUSE_MS)
      if (!isWanted()) throw new Error('任务已禁用或删除')
      await sendPrompt(gateway, tabId, task.description)
    } finally {
      this.#tabsInUse.delete(tabId)
    }
    return `任务已在专属窗口中执行（Tab: ${tabId}）`
  }
}

/** The gateway tells failures of the agent by events, and the runtime in the answer itself. */
async function sendPrompt(gateway: Gateway, tabId: string, prompt: string): Promise<void> {
  let answer = ''
  let failure: string | undefined
  const readStream = ({ sessionId, role, content }: StreamEvent) => {
    if (sessionId === tabId && !role) answer += content
  }
  const readError = ({ sessionId, error }: StreamError) => {
    if (sessionId === tabId) failure ??= error
  }
  gateway.on('message_stream', readStream)
  gateway.on('message_error', readError)
  try {
    await gateway.handleSendMessage(COMMAND_PREFIX + prompt, tabId, {
      displayContent: prompt,
      clearHistory: true,
      mcpSource: 'scheduled-task',
    })
  } finally {
    gateway.off('message_stream', readStream)
    gateway.off('message_error', readError)
  }
  failure ??= getTerminalTaskFailure(answer)
  if (failure) throw new Error(failure)
}

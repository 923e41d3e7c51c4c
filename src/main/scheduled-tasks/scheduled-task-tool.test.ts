import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'
import type { ScheduledTask, TaskExecution } from '#types/scheduled-task.ts'
import { createScheduledTaskTool } from './scheduled-task-tool.ts'

provideTemporaryHome()

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

interface Answer {
  success?: boolean
  message: string
  warning?: string
  count: number
  task: ScheduledTask
  tasks: ScheduledTask[]
  executions: TaskExecution[]
}

/** What the model reads: a record, or the text of a failure. */
async function call(action: string, request: object = {}): Promise<Answer> {
  const { content, isError } = await createScheduledTaskTool().execute('call', { action, ...request })
  const text = content[0]?.type === 'text' ? content[0].text : ''
  return isError ? ({ message: text } as Answer) : JSON.parse(text)
}

const interval = { type: 'interval', intervalMs: 3000 } as const
const create = (name = '日报', schedule: object = interval) =>
  call('create', { name, description: '写日报', schedule })

test('a task is set up, changed, paused, resumed and deleted', async () => {
  const before = Date.now()
  const { task, message } = await create()
  expect(message).toBe('任务 "日报" 创建成功（当前 1/10）')
  expect(task).toMatchObject({ schedule: { type: 'interval', intervalMs: 10_000 }, enabled: true })
  expect(task.nextRunAt).toBeGreaterThanOrEqual(before + 10_000)
  const taskId = task.id

  expect(await call('update', { taskId, description: '写周报' })).toMatchObject({
    message: '任务 "日报" 内容已更新',
  })
  expect(await call('updateSchedule', { taskId, scheduleText: '每天晚上8点' })).toEqual({
    success: true,
    message: '任务 "日报" 调度方式已更新',
  })
  await call('pause', { taskId })
  expect(await call('list', { status: 'enabled' })).toMatchObject({ message: '当前没有启用任务', tasks: [] })
  // Filled in by callers that know no status.
  const all = await call('list', { enabled: false })
  expect(all).toMatchObject({ message: '共有 1 个任务', count: 1 })
  expect(all.tasks[0]).toMatchObject({
    description: '写周报',
    enabled: false,
    schedule: { cronExpr: '0 20 * * *' },
  })
  expect(all.tasks[0]).not.toHaveProperty('updatedAt')
  expect(await call('resume', { taskId })).toMatchObject({ message: '任务 "日报" 已恢复' })
  expect(await call('history', { taskId, limit: 0 })).toMatchObject({ executions: [], task: { runCount: 0 } })
  expect(await call('delete', { taskId })).toMatchObject({ message: '任务 "日报" 已删除' })
  expect(await call('list')).toMatchObject({ message: '当前没有任务' })
})

test('there are ten tasks at most, paused ones included', async () => {
  const tasks = []
  for (let number = 0; number < 10; number++) tasks.push((await create(`${number}`)).task)
  await call('pause', { taskId: tasks[0]!.id })
  expect(await create()).toEqual({
    message: '错误: 已达到定时任务数量上限（10个）。请先删除一些任务后再创建新任务。',
  })
  await call('delete', { taskId: tasks[0]!.id })
  expect(await create()).toMatchObject({ message: '任务 "日报" 创建成功（当前 10/10）' })
})

test.each<[action: string, request: object, reason: string]>([
  ['constructor', {}, '未知操作: constructor'],
  ['create', { name: 'a', description: 'b' }, '缺少参数: name, description 或 schedule'],
  ['create', { name: 'a', description: 'b', schedule: {} }, 'schedule.type 是必需的'],
  ['create', { name: 'a', description: 'b', schedule: { type: 'daily' } }, '未知的调度类型: daily'],
  ['create', { name: 'a', description: 'b', schedule: { type: 'once' } }, 'once 类型需要 executeAt 参数'],
  [
    'create',
    { name: 'a', description: 'b', schedule: { type: 'interval', intervalMs: 0 } },
    'interval 类型需要 intervalMs 参数',
  ],
  [
    'create',
    { name: 'a', description: 'b', schedule: { type: 'cron', cronExpr: '0 9 * *' } },
    '无效的 cron 表达式格式',
  ],
  ['pause', {}, '缺少参数: taskId'],
  ['update', { taskId: 'x' }, '缺少参数: description'],
  ['updateSchedule', { taskId: 'x', scheduleText: '每天9点' }, '任务不存在: x'],
])('%s %j fails and says why', async (action, request, reason) => {
  expect(await call(action, request)).toEqual({ message: `错误: ${reason}` })
  expect(await call('list')).toMatchObject({ count: 0 })
})

test.each([
  { type: 'once', executeAt: 1_700_000_000 },
  { type: 'cron', cronExpr: '99 9 * * *' },
])('a task that will never run is set up with a warning: %j', async (schedule) => {
  const { task, warning } = await create('a', schedule)
  expect(task.nextRunAt).toBeUndefined()
  expect(warning).toContain('不会自动执行')
})

test('a run goes to the tab of the task, and its record tells how it ended', async () => {
  await using host = await startGateway([
    ['写好了'],
    { status: 401, body: { error: { message: 'bad key' } } },
  ])
  const taskId = (await create()).task.id
  const tabId = `task-tab-${taskId}`
  const history = async () => (await call('history', { taskId })).executions
  expect(await call('trigger', { taskId })).toMatchObject({ message: '任务 "日报" 已触发执行' })
  await vi.waitFor(async () => expect(await history()).toHaveLength(1), 10_000)
  await call('trigger', { taskId })
  await vi.waitFor(async () => expect(await history()).toHaveLength(2), 10_000)

  expect(await history()).toEqual([
    expect.objectContaining({ status: 'failed', result: null, error: expect.stringContaining('bad key') }),
    expect.objectContaining({
      status: 'success',
      result: `任务已在专属窗口中执行（Tab: ${tabId}）`,
      error: null,
    }),
  ])
  const [question] = host.server.requests
  expect(JSON.stringify(question?.body)).toContain('只执行任务内容，工具必须执行：写日报')
  expect(host.gateway.getTabManager().getTab(tabId)).toMatchObject({ title: '日报', isLocked: true })

  await host.gateway.closeTab(tabId)
  expect((await call('list', { status: 'disabled' })).count).toBe(1)
  await call('trigger', { taskId })
  expect(host.gateway.getTabManager().getTab(tabId)).toBeUndefined()
})

test('a run that waits for another one is dropped when the task is paused', async () => {
  const { promise: held, resolve: release } = Promise.withResolvers<void>()
  await using host = await startGateway([['慢', { wait: held }], ['不该来']])
  const taskId = (await create()).task.id
  await Promise.all([call('trigger', { taskId }), call('trigger', { taskId })])
  await vi.waitFor(() => expect(host.server.requests).toHaveLength(1), 10_000)
  await call('pause', { taskId })
  await vi.waitFor(async () => expect((await call('history', { taskId })).count).toBe(2), 10_000)
  expect(host.server.requests).toHaveLength(1)
  release()
})

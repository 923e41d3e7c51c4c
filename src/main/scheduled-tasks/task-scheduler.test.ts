import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import type { ScheduledTask, TaskExecution, TaskSchedule } from '#types/scheduled-task.ts'
import { TaskScheduler } from './task-scheduler.ts'
import { TaskStore } from './task-store.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE
/**
 * Twelve o'clock in UTC+8. The test with `0 13 * * *` depends on that, as it expects the run at
 * `NOON + HOUR`.
 */
const NOON = Date.parse('2025-01-01T04:00Z')

provideTemporaryHome()
let schedulers: TaskScheduler[]
let runs: { task: string; at: number; finish: (status?: TaskExecution['status']) => void }[]
/** How long a run takes; without it, the test ends each run itself. */
let duration: number | undefined

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  vi.useFakeTimers({ now: NOON })
  schedulers = []
  runs = []
  duration = 0
})
afterEach(() => {
  // Stopped while the fake timers are still in place, as the intervals to be cleared belong to
  // them.
  for (const scheduler of schedulers) scheduler.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const execute = async ({ id: taskId, name: taskName }: ScheduledTask): Promise<TaskExecution> => {
  const startTime = Date.now()
  const { promise, resolve } = Promise.withResolvers<TaskExecution['status']>()
  // Noted before the first `await`, so a run shows up in `runs` as soon as the scheduler calls
  // `execute`, and a test can look right after `triggerTask` without waiting.
  runs.push({ task: taskName, at: startTime - NOON, finish: (status = 'success') => resolve(status) })
  if (duration !== undefined) setTimeout(() => resolve('success'), duration)
  const status = await promise
  // `runs.length` is read after the wait, so overlapping runs may see the same number; the random
  // part keeps their ids apart.
  const id = `run-${runs.length}-${Math.random()}`
  const endTime = Date.now()
  return { id, taskId, taskName, startTime, endTime, duration: endTime - startTime, status }
}

/** As the host does at its start. The one before is gone with its host. */
function startHost(): TaskScheduler {
  schedulers.at(-1)?.stop()
  // The new scheduler knows nothing of runs under way in the one before, so it has to go by what
  // the store says.
  const scheduler = new TaskScheduler(TaskStore.getInstance(), { execute })
  scheduler.start()
  schedulers.push(scheduler)
  return scheduler
}

function addTask(scheduler: TaskScheduler, schedule: TaskSchedule, name = 'task'): string {
  // The same two steps as in the tool, but without `validateSchedule`, so whatever schedule a test
  // needs gets through.
  return scheduler.addTask(TaskStore.getInstance().create({ name, description: 'Do it', schedule })).id
}

const read = (taskId: string) => TaskStore.getInstance().read(taskId)!
const times = () => runs.map(({ at }) => at)
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/** The clock goes on, but the host doesn't. */
const sleepFor = (milliseconds: number) => vi.setSystemTime(Date.now() + milliseconds)

const once: TaskSchedule = { type: 'once', executeAt: NOON + MINUTE }
const hourly: TaskSchedule = { type: 'interval', intervalMs: HOUR }
const everyFullHour: TaskSchedule = { type: 'cron', cronExpr: '0 * * * *' }

test('every task runs in its time, and those of one moment side by side', async () => {
  const scheduler = startHost()
  const single = addTask(scheduler, once, 'once')
  const limited = addTask(scheduler, { ...hourly, maxRuns: 2 }, 'hourly')
  const late = addTask(scheduler, { type: 'once', executeAt: NOON - 1 }, 'late')
  addTask(scheduler, everyFullHour, 'cron')
  duration = 10 * SECOND
  await pass(3 * HOUR)
  expect(runs.map(({ task, at }) => [task, at])).toEqual([
    ['once', MINUTE],
    ['cron', HOUR],
    ['hourly', HOUR],
    ['cron', 2 * HOUR],
    // Counted from the end of the run before.
    ['hourly', 2 * HOUR + 10 * SECOND],
    ['cron', 3 * HOUR],
  ])
  expect(read(single)).toMatchObject({
    enabled: false,
    runCount: 1,
    nextRunAt: undefined,
    lastRunAt: NOON + MINUTE,
  })
  expect(read(limited)).toMatchObject({ enabled: false, runCount: 2, nextRunAt: undefined })
  // A time that had passed from the start gives no next run, but the task isn't switched off for
  // it.
  expect(read(late)).toMatchObject({ enabled: true, runCount: 0 })
  expect(TaskStore.getInstance().getExecutions(limited)).toHaveLength(2)

  scheduler.resumeTask(limited)
  expect(read(limited)).toMatchObject({ enabled: true, runCount: 0, nextRunAt: NOON + 4 * HOUR })
})

// The last column holds minutes at which runs begin, while the host is off from 30 seconds after
// noon until 10 hours after it. Noon here is 9:30 in Kolkata, so full hours there fall on half
// hours: back at 10 h, the next one is at 10.5 h, and those missed are not made up for.
test.each<[string, TaskSchedule, expected: number[]]>([
  ['once', once, [10 * HOUR]],
  // The run of noon is the first.
  ['interval', { ...hourly, startAt: NOON }, [0, 10 * HOUR, 11 * HOUR]],
  ['cron', { ...everyFullHour, timezone: 'Asia/Kolkata' }, [10.5 * HOUR, 11.5 * HOUR]],
])('a host that was off: %s', async (_name, schedule, expected) => {
  const scheduler = startHost()
  addTask(scheduler, schedule)
  await pass(30 * SECOND)
  scheduler.stop()
  vi.setSystemTime(NOON + 10 * HOUR)
  startHost()
  await pass(1.75 * HOUR)
  // Rounded down to the minute, as a task that is due at the start has its run at the first check,
  // a second later.
  expect(times().map((at) => Math.floor(at / MINUTE) * MINUTE)).toEqual(expected)
})

test('a computer that slept makes up for one run of each task', async () => {
  const scheduler = startHost()
  for (const schedule of [once, hourly, everyFullHour]) addTask(scheduler, schedule)
  await pass(SECOND)
  // No restart here, so the stored times stay as they were and the missed `cron` time is made up
  // for as well. That gives three runs, and an hour later two more, as the `once` task is done.
  sleepFor(10 * HOUR)
  await pass(MINUTE)
  expect(times()).toHaveLength(3)
  await pass(HOUR)
  expect(times()).toHaveLength(5)
})

test('a clock that was hours ahead delays nothing once it is right', async () => {
  vi.setSystemTime(NOON + 8 * HOUR)
  const scheduler = startHost()
  addTask(scheduler, hourly)
  addTask(scheduler, { type: 'cron', cronExpr: '0 13 * * *' })
  await pass(HOUR + SECOND)
  expect(times()).toEqual([9 * HOUR])
  // More than the ten minutes that pass for a small correction, so the next check, at 1 min 1 s,
  // calculates all times anew. The interval then ends at 1 h 1 min 1 s instead of 10 h, and the
  // `cron` task comes at 13:00 today instead of tomorrow.
  vi.setSystemTime(NOON + MINUTE)
  await pass(HOUR + MINUTE)
  expect(times()).toEqual([9 * HOUR, HOUR, HOUR + MINUTE + SECOND])
})

test('a task does not run twice at a time, unless somebody asks for it', async () => {
  duration = undefined
  const scheduler = startHost()
  const id = addTask(scheduler, { type: 'interval', intervalMs: 10 * SECOND })
  await pass(HOUR)
  expect(runs).toHaveLength(1)
  void scheduler.triggerTask(id)
  expect(runs).toHaveLength(2)
  // The first run is over, but the one asked for still keeps the clock from starting another. The
  // ten seconds count from the end of that second run.
  runs[0]!.finish('failed')
  await pass(HOUR)
  expect(runs).toHaveLength(2)
  runs[1]!.finish()
  await pass(9 * SECOND)
  expect(runs).toHaveLength(2)
  await pass(2 * SECOND)
  expect(runs).toHaveLength(3)
  expect(
    TaskStore.getInstance()
      .getExecutions(id)
      .map(({ status }) => status),
  ).toEqual(['success', 'failed'])
})

test('runs that were asked for count towards the limit, and none exceeds it', async () => {
  duration = undefined
  const scheduler = startHost()
  const id = addTask(scheduler, { ...hourly, maxRuns: 2 })
  await pass(HOUR)
  // The clock's run has made `runCount` 1. The first call raises it to 2, the limit, so the second
  // call finds the last run under way and is skipped.
  for (let count = 0; count < 2; count++) void scheduler.triggerTask(id)
  expect(runs).toHaveLength(2)
  runs[0]!.finish()
  await pass(HOUR)
  // The second one may still wait for the first.
  expect(read(id).enabled).toBe(true)
  runs[1]!.finish()
  await pass(HOUR)
  expect(read(id)).toMatchObject({ enabled: false, runCount: 2 })
  expect(runs).toHaveLength(2)
})

test.each([
  ['once', once, 0],
  ['the last one', { ...hourly, maxRuns: 1 }, 0],
  ['interval', hourly, 1],
] as const)('a run that the host did not survive is not repeated: %s', async (_name, schedule, later) => {
  duration = undefined
  const id = addTask(startHost(), schedule)
  await pass(HOUR)
  expect(runs).toHaveLength(1)
  // The run has no end, but its beginning was stored. `once` and `maxRuns: 1` have thereby run out
  // and are disabled at the start; the interval counts on from its last run at 1 h and comes again
  // at 2 h.
  startHost()
  await pass(30 * MINUTE)
  expect(runs).toHaveLength(1)
  await pass(HOUR)
  expect(runs).toHaveLength(1 + later)
  expect(read(id).enabled).toBe(later > 0)
})

test('a prompt is not sent again because something cannot be stored', async () => {
  const store = TaskStore.getInstance()
  const scheduler = startHost()
  const id = addTask(scheduler, hourly)
  vi.spyOn(store, 'addExecution').mockImplementation(() => {
    throw new Error('disk full')
  })
  await pass(HOUR + MINUTE)
  expect(runs).toHaveLength(1)

  // Now the beginning of a run can't be stored either, so the prompt isn't sent at all. The task
  // stays due and is tried again at each check.
  const update = vi.spyOn(store, 'update').mockImplementation(() => {
    throw new Error('disk full')
  })
  const due = vi.spyOn(store, 'getDueTaskIds').mockImplementationOnce(() => {
    throw new Error('disk I/O error')
  })
  await pass(HOUR + MINUTE)
  // 61 minutes hold 3660 checks, so the one that failed to read the due tasks did not end the
  // timer.
  expect(due.mock.calls.length).toBeGreaterThan(3600)
  expect(runs).toHaveLength(1)

  update.mockRestore()
  await pass(MINUTE)
  expect(runs).toHaveLength(2)
  expect(read(id).runCount).toBe(2)
})

test('what happens to a task during its run holds', async () => {
  duration = undefined
  const scheduler = startHost()
  const store = TaskStore.getInstance()
  const deleted = addTask(scheduler, hourly)
  const paused = addTask(scheduler, hourly)
  const changed = addTask(scheduler, hourly)
  await pass(HOUR)
  scheduler.deleteTask(deleted)
  scheduler.pauseTask(paused)
  scheduler.addTask(store.update(changed, { schedule: everyFullHour }))
  await pass(MINUTE)
  for (const { finish } of runs) finish()
  await pass(0)
  expect(store.getExecutions(deleted)).toEqual([])
  expect(read(paused).enabled).toBe(false)
  // The end of the run reads the task afresh and goes by the new `cron` schedule. The old interval
  // would have given 2 h 1 min.
  expect(read(changed).nextRunAt).toBe(NOON + 2 * HOUR)

  await scheduler.triggerTask(paused)
  expect(runs).toHaveLength(3)
  // Taken off the object, the methods need `call`, as they reach for private fields of `this`.
  // `triggerTask` is asynchronous, so it rejects instead of throwing.
  for (const call of [scheduler.pauseTask, scheduler.resumeTask]) {
    expect(() => call.call(scheduler, deleted)).toThrow(`Task not found: ${deleted}`)
  }
  await expect(scheduler.triggerTask(deleted)).rejects.toThrow(`Task not found: ${deleted}`)
})

test('a schedule without a further time clears that of the one before', () => {
  const scheduler = startHost()
  const id = addTask(scheduler, hourly)
  // Five fields, but none that can be read as a time. The key `nextRunAt` is then passed as
  // `undefined`, and the store has to clear the old value rather than skip it.
  const schedule: TaskSchedule = { type: 'cron', cronExpr: 'a b c d e' }
  scheduler.addTask(TaskStore.getInstance().update(id, { schedule }))
  expect(read(id)).toMatchObject({ enabled: true, nextRunAt: undefined })
})

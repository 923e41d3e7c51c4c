/*
 * Checks the task store against a real database file in a temporary home: how it opens, how it
 * copes with damaged rows, and how it keeps and drops run records. Some checks go past the store,
 * to the file itself or through a second connection, to bring about states that its own methods
 * don't produce.
 */
import { existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Database } from '#main/database/database.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { TaskStore } from './task-store.ts'

const home = provideTemporaryHome()
afterEach(() => {
  vi.restoreAllMocks()
})

const draft = { name: 'a', description: 'b', schedule: { type: 'interval', intervalMs: 10_000 } } as const

test('what a lost database left behind does not get into the new one', () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
  const file = path.join(home.folder, '.korvane/scheduled-tasks.db')
  mkdirSync(path.dirname(file))
  // SQLite keeps its log and shared memory in these files beside the database. Here they exist
  // without it, and hold no valid data.
  for (const leftover of ['-wal', '-shm']) writeFileSync(file + leftover, 'left over')
  const store = TaskStore.getInstance()
  store.create(draft)
  // The mask covers the rights of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  expect(store.list()).toHaveLength(1)
  // Prompts are private.
  expect(statSync(file).mode & 0o077).toBe(0)
  TaskStore.resetInstance()
  expect(existsSync(`${file}-wal`)).toBe(false)
  expect(TaskStore.getInstance().list()).toMatchObject([draft])
})

test('a task whose schedule cannot be read is no longer due, and the others stay', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const store = TaskStore.getInstance()
  const tasks = [store.create(draft), store.create(draft), store.create(draft)]
  const db = new Database(path.join(home.folder, '.korvane/scheduled-tasks.db'))
  // The first text breaks off and the second is valid JSON but no object. A `next_run_at` of 0 is
  // long past, so both tasks would be due if that column alone decided.
  for (const [index, text] of ['{"type"', 'null'].entries()) {
    db.prepare('UPDATE tasks SET schedule_data = ?, next_run_at = 0 WHERE id = ?').run(text, tasks[index]?.id)
  }
  db.close()
  expect(store.list().map(({ schedule }) => schedule.type)).toEqual(['interval', 'once', 'once'])
  expect(store.getDueTaskIds(Date.now())).toEqual([])
})

test('run records are kept with their task, the latest first', () => {
  const store = TaskStore.getInstance()
  const { id: taskId } = store.create(draft)
  const record = (startTime: number) => {
    const times = { startTime, endTime: startTime + 1, duration: 1 }
    return { id: `run-${startTime}`, taskId, taskName: 'a', ...times, status: 'success' } as const
  }
  // Start times of 1 to 12 ms after 1970 make these records old, whereas the thirteenth is from
  // now. It therefore comes first in the list, with `record(12)` second, and is the one that the
  // cleanup keeps.
  for (let run = 1; run <= 12; run++) store.addExecution(record(run))
  store.addExecution(record(Date.now()))
  expect(store.getExecutions(taskId)).toHaveLength(10)
  expect(store.getExecutions(taskId, 2)[1]).toEqual({ ...record(12), result: undefined, error: undefined })
  expect(store.cleanupOldExecutions()).toBe(12)
  store.delete(taskId)
  expect(store.getExecutions(taskId)).toEqual([])
  // The task is gone, so the database itself refuses a record for it.
  expect(() => store.addExecution(record(1))).toThrow('FOREIGN KEY')
})

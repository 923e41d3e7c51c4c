/*
 * Holds scheduled tasks and their run records in one SQLite file, and decides neither when a task
 * runs nor what it does. Callers take the store from getInstance, which opens the file and creates
 * its tables on first use. Tasks pass through toRow on the way in and readTask on the way out,
 * while run records are mapped inside the SQL statements. A new task has no next run time, so
 * getDueTaskIds passes over it until an update names one.
 */
import { existsSync, rmSync } from 'node:fs'
import { createSlot } from '#main/base/slot.ts'
import type { Database } from '#main/database/database.ts'
import { getDatabasePath, openPrivateDatabase } from '#main/database/database-file.ts'
import { replaceRow } from '#main/database/replace-row.ts'
import { generateTaskId } from '#shared/utils/identifiers.ts'
import { safeJsonParse } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ScheduledTask, TaskExecution, TaskSchedule } from '#types/scheduled-task.ts'

const logger = createLogger('TaskStore')

const DAY_MS = 86_400_000

/**
 * Run at every opening, hence IF NOT EXISTS: a column added here does not reach a table that is
 * already there. The schedule is kept whole as JSON, and schedule_type repeats its type so that
 * list can filter in SQL.
 */
const TABLES = `
  CREATE TABLE IF NOT EXISTS tasks (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    schedule_type TEXT NOT NULL,
    schedule_data TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    last_run_at INTEGER,
    next_run_at INTEGER,
    run_count INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS executions (
    id TEXT PRIMARY KEY,
    task_id TEXT NOT NULL REFERENCES tasks (id) ON DELETE CASCADE,
    task_name TEXT NOT NULL,
    start_time INTEGER NOT NULL,
    end_time INTEGER NOT NULL,
    duration INTEGER NOT NULL,
    status TEXT NOT NULL,
    result TEXT,
    error TEXT
  );
  CREATE INDEX IF NOT EXISTS idx_tasks_enabled ON tasks (enabled);
  CREATE INDEX IF NOT EXISTS idx_tasks_next_run ON tasks (next_run_at);
  CREATE INDEX IF NOT EXISTS idx_executions_task_id ON executions (task_id);
`

const slot = createSlot<TaskStore>('scheduled-task store', (store) => store.close())

/**
 * Leaves out schedule_type, which SELECT * also returns, because readTask takes the type from
 * schedule_data.
 */
interface TaskRow {
  id: string
  name: string
  description: string
  schedule_data: string
  enabled: number
  created_at: number
  updated_at: number
  last_run_at: number | null
  next_run_at: number | null
  run_count: number
}

export interface TaskFilter {
  enabled?: boolean
  scheduleType?: TaskSchedule['type']
}

/** Keeps the scheduled tasks and the records of their runs, in a database of their own. */
export class TaskStore {
  readonly #db: Database

  /** The process-wide store, opened on first use. After a failure the next call tries again. */
  static getInstance(): TaskStore {
    // A constructor that throws leaves the slot as it was, which is why a later call can try
    // again.
    const store = slot.get() ?? new TaskStore()
    slot.set(store)
    return store
  }

  /** Closes the process-wide store, so that the next use opens the database of the current environment. For tests. */
  static resetInstance(): void {
    slot.set(undefined)
  }

  constructor(filePath = getDatabasePath('scheduled-tasks.db')) {
    // Must come before the opening, which creates the file. Beside an existing database the WAL
    // file can hold committed changes, so it has to stay.
    if (!existsSync(filePath)) removeLeftovers(filePath)
    this.#db = openPrivateDatabase(filePath, (db) => db.exec(TABLES))
  }

  close(): void {
    this.#db.close()
  }

  /** All changes of the body take effect, or none. */
  transaction(body: () => void): void {
    // The body has to do its work synchronously, since nothing here waits for a promise.
    this.#db.transaction(body)()
  }

  create({ name, description, schedule }: Pick<ScheduledTask, 'name' | 'description' | 'schedule'>) {
    const now = Date.now()
    const task: ScheduledTask = {
      id: generateTaskId(),
      name,
      description,
      schedule,
      enabled: true,
      createdAt: now,
      updatedAt: now,
      runCount: 0,
    }
    replaceRow(this.#db, 'tasks', toRow(task))
    return task
  }

  read(taskId: string): ScheduledTask | undefined {
    const row = this.#db.prepare<TaskRow>('SELECT * FROM tasks WHERE id = ?').get(taskId)
    return row && readTask(row)
  }

  /** A time that is named without a value is cleared. */
  update(taskId: string, changes: Partial<Omit<ScheduledTask, 'id' | 'createdAt' | 'updatedAt'>>) {
    const task = this.read(taskId)
    if (!task) throw new Error(`Task not found: ${taskId}`)
    // The order matters: a key in the changes wins even when its value is undefined, and updatedAt
    // comes last so that no caller can set it.
    const changed: ScheduledTask = { ...task, ...changes, updatedAt: Date.now() }
    const row = toRow(changed)
    // The column names come from toRow, not from the caller. Keys and values of one object have
    // the same order, so each placeholder meets its own value, and taskId fills the last one.
    const assignments = Object.keys(row).map((column) => `${column} = ?`)
    this.#db
      .prepare(`UPDATE tasks SET ${assignments.join(', ')} WHERE id = ?`)
      .run(...Object.values(row), taskId)
    return changed
  }

  /** The records of the task's runs go with it. */
  delete(taskId: string): void {
    // Relies on ON DELETE CASCADE, which SQLite follows only on a connection that enforces foreign
    // keys.
    this.#db.prepare('DELETE FROM tasks WHERE id = ?').run(taskId)
  }

  /** The newest task first. */
  list({ enabled, scheduleType }: TaskFilter = {}): ScheduledTask[] {
    // A filter that is not given compares the column with itself, which holds for every row as
    // both columns are NOT NULL. With enabled false, 0 is bound and only disabled tasks are left.
    return this.#db
      .prepare<TaskRow>(`
        SELECT * FROM tasks WHERE enabled = ifnull(?, enabled) AND schedule_type = ifnull(?, schedule_type)
        ORDER BY created_at DESC, rowid DESC
      `)
      .all(enabled === undefined ? undefined : Number(enabled), scheduleType)
      .map(readTask)
  }

  getEnabledTasks(): ScheduledTask[] {
    return this.list({ enabled: true })
  }

  /** Asked every second. The plus keeps the engine to the index of the times: only tasks that are due cost anything. */
  getDueTaskIds(now: number): string[] {
    // The lower bound 1 leaves out 0, which readTask also takes for no time, and NULL matches no
    // range. With now at 1000, a task set for 1000 is due and one for 1001 is not.
    return this.#db
      .prepare<{ id: string }>(`
        SELECT id FROM tasks WHERE next_run_at BETWEEN 1 AND ? AND +enabled = 1
        ORDER BY created_at DESC, rowid DESC
      `)
      .all(now)
      .map(({ id }) => id)
  }

  addExecution(execution: TaskExecution): void {
    const { id, taskId, taskName, startTime, endTime, duration, status, result, error } = execution
    // An empty result or error is stored as NULL and comes back as undefined. The task's name is
    // copied, so a record keeps it after a renaming.
    this.#db
      .prepare(`
        INSERT INTO executions (id, task_id, task_name, start_time, end_time, duration, status, result, error)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
      `)
      .run(id, taskId, taskName, startTime, endTime, duration, status, result || null, error || null)
  }

  /** The latest run first. */
  getExecutions(taskId: string, limit = 10): TaskExecution[] {
    // The aliases give the rows the field names of TaskExecution, so only the NULLs need
    // converting. Of runs with the same start, the one inserted later comes first.
    return this.#db
      .prepare<TaskExecution & { result: string | null; error: string | null }>(`
        SELECT id, task_id AS taskId, task_name AS taskName, start_time AS startTime, end_time AS endTime,
          duration, status, result, error
        FROM executions WHERE task_id = ? ORDER BY start_time DESC, rowid DESC LIMIT ?
      `)
      .all(taskId, limit)
      .map((row) => ({ ...row, result: row.result ?? undefined, error: row.error ?? undefined }))
  }

  /** Answers how many records were deleted. */
  cleanupOldExecutions(daysToKeep = 30): number {
    // 30 days are 2,592,000,000 ms. A run that started exactly at this time is kept.
    const oldest = Date.now() - daysToKeep * DAY_MS
    return this.#db.prepare('DELETE FROM executions WHERE start_time < ?').run(oldest).changes
  }
}

/** What belonged to a database that is gone would damage the new one. */
function removeLeftovers(filePath: string): void {
  for (const file of [`${filePath}-shm`, `${filePath}-wal`]) {
    if (!existsSync(file)) continue
    logger.warn(`⚠️ 删除残留文件: ${file}`)
    // A failure is only logged: the next file is still tried, and the opening goes ahead.
    try {
      rmSync(file)
      logger.info(`✅ 已删除残留文件: ${file}`)
    } catch (error) {
      logger.error(`❌ 删除残留文件失败: ${file}`, error)
    }
  }
}

function toRow(task: ScheduledTask) {
  // Absent times keep their keys, with undefined as the value. update therefore writes those
  // columns too, and that is how a time is cleared.
  return {
    id: task.id,
    name: task.name,
    description: task.description,
    schedule_type: task.schedule.type,
    schedule_data: JSON.stringify(task.schedule),
    enabled: Number(task.enabled),
    created_at: task.createdAt,
    updated_at: task.updatedAt,
    last_run_at: task.lastRunAt,
    next_run_at: task.nextRunAt,
    run_count: task.runCount,
  }
}

/**
 * An unreadable schedule becomes a single run at the moment of reading, so each read gives another
 * time until an update stores one.
 */
function readTask(row: TaskRow): ScheduledTask {
  return {
    id: row.id,
    name: row.name,
    description: row.description,
    schedule: safeJsonParse<TaskSchedule | null>(row.schedule_data, null) ?? {
      type: 'once',
      executeAt: Date.now(),
    },
    enabled: row.enabled === 1,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    lastRunAt: row.last_run_at || undefined,
    nextRunAt: row.next_run_at || undefined,
    runCount: row.run_count,
  }
}

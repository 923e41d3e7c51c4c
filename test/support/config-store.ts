import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, vi } from 'vitest'
import { Database } from '#main/database/database.ts'
import { initTables } from '#main/database/schema/schema.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'
import { stopScheduler } from '#main/scheduled-tasks/scheduler-start.ts'
import { TaskStore } from '#main/scheduled-tasks/task-store.ts'

/** A configuration database in memory, with its whole schema. */
export function createConfigDatabase(): Database {
  const db = new Database(':memory:')
  initTables(db)
  return db
}

/** The row of a tab, all but empty. */
export function createTabConfig(id: string, fields: Partial<TabConfig> = {}): TabConfig {
  const names = { title: id, memoryFile: null, agentName: null }
  return { id, type: 'manual', isPersistent: true, createdAt: 1, lastActiveAt: 1, ...names, ...fields }
}

/** Makes every read of the table fail, as a disk error would. `mockRestore` ends that. */
export function failReadsOf(db: Database, tableName: string) {
  const prepare = db.prepare.bind(db)
  return vi.spyOn(db, 'prepare').mockImplementation((sql) => {
    if (/^\s*SELECT/.test(sql) && sql.includes(`FROM ${tableName}`)) throw new Error('disk I/O error')
    return prepare(sql)
  })
}

/** Gives every test of the file a home folder of its own, and with it a configuration store of its own. */
export function provideTemporaryHome(): { readonly folder: string } {
  const home = { folder: '' }
  beforeEach(() => {
    home.folder = mkdtempSync(path.join(tmpdir(), 'korvane-home-'))
    vi.stubEnv('HOME', home.folder)
    vi.stubEnv('USERPROFILE', home.folder)
    vi.stubEnv('KORVANE_DOCKER', undefined)
    SystemConfigStore.resetInstance()
  })
  afterEach(() => {
    stopScheduler()
    TaskStore.resetInstance()
    SystemConfigStore.resetInstance()
    vi.unstubAllEnvs()
    rmSync(home.folder, { recursive: true, force: true })
  })
  return home
}

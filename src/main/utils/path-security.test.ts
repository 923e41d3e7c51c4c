import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { isAllowedFileDrawerFile } from './file-drawer-path.ts'
import {
  assertPathAllowed,
  clearSessionFileAccess,
  getAllowedDirectoriesForTab,
  getSessionAllowedFiles,
  grantSessionFileAccess,
  isPathAllowedForTab,
  isSensitivePath,
  runWithPathSecuritySession,
} from './path-security.ts'

const home = provideTemporaryHome()
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  const store = SystemConfigStore.getInstance()
  const tab = { title: '', type: 'manual', memoryFile: null, agentName: null, isPersistent: true } as const
  for (const id of ['a', 'b']) store.saveTabConfig({ ...tab, id, createdAt: 0, lastActiveAt: 0 })
})
afterEach(() => {
  clearSessionFileAccess('a')
  vi.restoreAllMocks()
})

test("a tab's own folders replace the global ones; links and new files are judged by where they lie", () => {
  const store = SystemConfigStore.getInstance()
  store.saveWorkspaceDirs(['/usr/share'])
  store.getDb().exec(`UPDATE agent_tabs SET workspace_dirs = '["/usr/lib"]' WHERE id = 'b'`)
  store.updateTabBoundFolder('b', '/usr/bin')
  symlinkSync('/usr/sbin', path.join(home.folder, 'link'))
  symlinkSync('/usr/share', path.join(home.folder, 'way-in'))

  const allowed = (tabId: string | undefined, ...paths: string[]) =>
    paths.map((target) => isPathAllowedForTab(target, tabId))
  const targets = ['/usr/share/new/file', '/usr/lib/x', '/usr/bin/x', '/usr/sharex', '~/link/x', '~/way-in/x']
  expect(allowed('a', ...targets)).toEqual([true, false, false, false, false, true])
  expect(allowed('b', ...targets)).toEqual([false, true, true, false, false, false])
  expect(runWithPathSecuritySession('b', () => isPathAllowedForTab('/usr/lib/x'))).toBe(true)
  expect(getAllowedDirectoriesForTab()).toContain('/usr/share')
  expect(() => assertPathAllowed('/usr/lib/x', 'a')).toThrow(
    /^安全限制：.*\n {2}- .*\n请求路径: \/usr\/lib\/x\n/s,
  )
})

test('a database is found under any name', () => {
  const database = path.join(home.folder, 'System-Config.db')
  writeFileSync(database, '')
  symlinkSync(database, path.join(home.folder, 'notes.txt'))
  const isSensitive = (name: string) => isSensitivePath(path.join(home.folder, name))
  const otherNames = ['system-config.db::$DATA', 'system-config.db/..namedfork/data']
  expect(['system-config.db-shm', 'notes.txt', ...otherNames].filter(isSensitive)).toHaveLength(4)
  expect(['system-config.db.bak', 'scheduled-tasks.db-wal'].filter(isSensitive)).toEqual([])
  expect(grantSessionFileAccess('a', [database, path.join(home.folder, 'notes.txt')])).toEqual([])
})

test('the user may hand over single files from anywhere, the latest 200 of them', () => {
  const folder = path.join(home.folder, 'files')
  mkdirSync(folder)
  const files = Array.from({ length: 201 }, (_, index) => path.join(folder, `${index}`))
  for (const file of files) writeFileSync(file, '')
  expect(grantSessionFileAccess('a', [folder, `${folder}/missing`, ...files])).toEqual(files)
  expect(getSessionAllowedFiles('a')).toEqual(files.slice(1))
  expect(grantSessionFileAccess('a', undefined)).toEqual([])

  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'a')).toBe(false)
  grantSessionFileAccess('a', [OUTSIDE_FILE])
  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'a')).toBe(true)
  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'b')).toBe(false)
})

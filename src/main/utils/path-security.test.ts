/*
 * Checks which paths a tab may reach, against real files, links and folders in a temporary home
 * and a real settings store. Access comes from several sources that the tests combine: the global
 * folders, a tab's own folders and project folder, its full access, and single files the user
 * handed over. Databases stay closed whichever way they are named or chosen. Tests change the
 * store directly and expect the next check to follow, as nothing is cached between checks.
 */
import { linkSync, mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { cpuTime } from '#test/support/cpu-time.ts'
import { OUTSIDE_FILE } from '#test/support/outside-file.ts'
import { isAllowedFileDrawerFile } from './file-drawer-path.ts'
import {
  assertPathAllowed,
  assertUserSelectedPathAllowed,
  clearSessionFileAccess,
  getAllowedDirectoriesForTab,
  getSessionAllowedFiles,
  getTabBoundFolder,
  grantSessionFileAccess,
  isFullAccessEnabled,
  isPathAllowedForTab,
  isPathInDirs,
  isSensitivePath,
  openAllowedFile,
  resolveBoundFolderPath,
  runWithPathSecuritySession,
} from './path-security.ts'

const home = provideTemporaryHome()
// Tabs `a` and `b` must be in the store before a test changes their rows or reads their access.
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  const store = SystemConfigStore.getInstance()
  for (const id of ['a', 'b']) store.saveTabConfig(createTabConfig(id))
})
// Takes back what was granted to tab `a`. The test that grants a file to `b` clears that itself.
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
  // The first path doesn't exist yet and is judged by its parent folder. `/usr/sharex` only begins
  // like an allowed folder. `~/link/x` really lies in `/usr/sbin`, which neither tab may enter,
  // and `~/way-in/x` in `/usr/share`, which only `a` may.
  const targets = ['/usr/share/new/file', '/usr/lib/x', '/usr/bin/x', '/usr/sharex', '~/link/x', '~/way-in/x']
  expect(allowed('a', ...targets)).toEqual([true, false, false, false, false, true])
  expect(allowed('b', ...targets)).toEqual([false, true, true, false, false, false])
  // No tab is named here, so the one of the surrounding session counts.
  expect(runWithPathSecuritySession('b', () => isPathAllowedForTab('/usr/lib/x'))).toBe(true)
  expect(getAllowedDirectoriesForTab()).toContain('/usr/share')
  expect(() => assertPathAllowed('/usr/lib/x', 'a')).toThrow(
    /^安全限制：.*\n {2}- .*\n请求路径: \/usr\/lib\/x\n/s,
  )
})

test('a tab that is left out is that of the running tool call, and `null` is none', () => {
  const store = SystemConfigStore.getInstance()
  store.getDb().exec(`UPDATE agent_tabs SET full_access = 1, bound_folder = '/usr/bin' WHERE id = 'b'`)
  grantSessionFileAccess('b', [OUTSIDE_FILE])
  // Four functions that each find their tab on their own, asked together so that they can't differ
  // in how they treat a missing id.
  const describeTab = (tabId?: string | null) => [
    isPathAllowedForTab('/usr/lib/x', tabId),
    isFullAccessEnabled(tabId),
    getTabBoundFolder(tabId),
    getSessionAllowedFiles(tabId).length,
  ]
  const open = [true, true, '/usr/bin', 1]
  const none = [false, false, null, 0]
  // Outside a session a tab that is left out is no tab at all, so `b`'s rights don't show.
  expect([describeTab('b'), describeTab()]).toEqual([open, none])
  // A default parameter steps in only for `undefined`. `null` and the empty id are passed on as
  // they are and don't fall back to the session's tab `b`.
  runWithPathSecuritySession('b', () =>
    expect([describeTab(), describeTab(null), describeTab('')]).toEqual([open, none, none]),
  )
  clearSessionFileAccess('b')
})

test('a database is found under any name', () => {
  const database = path.join(home.folder, 'System-Config.db')
  // The name on disk has capitals while most names below are in lower case, so the comparison must
  // ignore case.
  writeFileSync(database, '')
  symlinkSync(database, path.join(home.folder, 'notes.txt'))
  mkdirSync(path.join(home.folder, '.agents'))
  writeFileSync(path.join(home.folder, '.agents/skills.db-wal'), '')
  // A hard link has no target that could be resolved, so `copy.txt` can only be recognised by
  // being the same file on disk.
  linkSync(path.join(home.folder, '.agents/skills.db-wal'), path.join(home.folder, 'copy.txt'))
  const isSensitive = (name: string) => isSensitivePath(path.join(home.folder, name))
  // Some of these files don't exist, so the name alone must be enough. `::$DATA` on Windows and
  // `/..namedfork/data` on macOS are other spellings for the content of the same file.
  const sensitive = [
    ...['system-config.db-shm', 'notes.txt', 'system-config.db::$DATA', 'system-config.db/..namedfork/data'],
    ...['.korvane/scheduled-tasks.db-journal', '.agents/Skills.db', '.agents/skills.db-shm', 'copy.txt'],
  ]
  expect(sensitive.filter((name) => !isSensitive(name))).toEqual([])
  // The names of the user's own files.
  expect(['system-config.db.bak', 'scheduled-tasks.db-wal', 'skills.db'].filter(isSensitive)).toEqual([])

  const files = [database, path.join(home.folder, 'notes.txt')]
  // The answer lists the files that were accepted: neither the database nor the link to it.
  expect(grantSessionFileAccess('a', files)).toEqual([])
  for (const file of files)
    expect(() => assertUserSelectedPathAllowed(file)).toThrow('安全限制：禁止读取敏感文件 ')
  expect(() => assertUserSelectedPathAllowed(OUTSIDE_FILE)).not.toThrow()
  // The database lies inside the given folder and is refused all the same, while an ordinary name
  // beside it passes.
  expect(isPathInDirs(database, [home.folder])).toBe(false)
  expect(isPathInDirs(path.join(home.folder, 'a'), [home.folder])).toBe(true)
})

test('a file is checked again once it is open, since a link may have changed meanwhile', async () => {
  const file = path.join(home.folder, 'a.txt')
  writeFileSync(file, 'inside')
  const opened = await openAllowedFile(file, 'a')
  expect(await opened.readFile('utf8')).toBe('inside')
  await opened.close()

  const store = SystemConfigStore.getInstance()
  const settings = store.getWorkspaceSettings()
  // Only the first reading of the settings allows everything. The check before opening passes, and
  // the one on the open file reads the stored settings again and refuses, as if the path had
  // changed in between.
  vi.spyOn(store, 'getWorkspaceSettings').mockReturnValueOnce({ ...settings, workspaceDirs: ['/'] })
  await expect(openAllowedFile(OUTSIDE_FILE, 'a')).rejects.toThrow('安全限制')
})

test('a project folder is bound by its real path; in a container only below the workspace', () => {
  symlinkSync('/usr/bin', path.join(home.folder, 'link'))
  // The blanks are trimmed, `~` is expanded and the link is followed before the folder is
  // returned.
  expect(resolveBoundFolderPath(' ~/link ')).toBe(realpathSync('/usr/bin'))
  // In turn: not a text, only blanks, a file instead of a folder, and a path that doesn't exist.
  // Each gives `null` and none throws.
  expect([undefined, ' ', OUTSIDE_FILE, '/missing'].map(resolveBoundFolderPath)).toEqual([
    null,
    null,
    null,
    null,
  ])
  vi.stubEnv('KORVANE_DOCKER', 'true')
  vi.stubEnv('WORKSPACE_DIR', home.folder)
  // The same folder could be bound above; in a container it lies outside the workspace. The
  // workspace itself may be bound.
  expect(resolveBoundFolderPath('/usr/bin')).toBeNull()
  expect(resolveBoundFolderPath(home.folder)).toBe(realpathSync(home.folder))
})

test('paths that no system call takes are refused at once', () => {
  const start = cpuTime()
  // 65,536 repeats make a path of over 131,000 characters, which is refused. The 3,800 characters
  // of the next one still pass, so depth alone is no reason to refuse.
  expect(isPathAllowedForTab(`~/${'a/'.repeat(65_536)}`)).toBe(false)
  expect(isPathAllowedForTab(`~/${'a/'.repeat(1900)}`)).toBe(true)
  expect(cpuTime() - start).toBeLessThan(1000)
})

test('the user may hand over single files from anywhere, the latest 200 of them', () => {
  const folder = path.join(home.folder, 'files')
  mkdirSync(folder)
  // One file more than a tab keeps, so that the oldest has to go.
  const files = Array.from({ length: 201 }, (_, index) => path.join(folder, `${index}`))
  for (const file of files) writeFileSync(file, '')
  // The folder and the missing path are left out. All 201 files are reported as granted, though
  // the first is dropped again and only the latest 200 remain.
  expect(grantSessionFileAccess('a', [folder, `${folder}/missing`, ...files])).toEqual(files)
  expect(getSessionAllowedFiles('a')).toEqual(files.slice(1))
  expect(grantSessionFileAccess('a', undefined)).toEqual([])

  // The file drawer follows the same grants: closed before, open afterwards, and only for the tab
  // that got the file.
  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'a')).toBe(false)
  grantSessionFileAccess('a', [OUTSIDE_FILE])
  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'a')).toBe(true)
  expect(isAllowedFileDrawerFile(OUTSIDE_FILE, 'b')).toBe(false)
})

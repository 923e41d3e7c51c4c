/*
 * Runs the folder setup against a temporary home, once with a missing folder to create and once
 * with a path that can't be created. Console output is captured, since the messages are part of
 * what is checked.
 */
import { existsSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { ensureWorkspaceDirectories } from './ensure-directories.ts'

const home = provideTemporaryHome()
afterEach(() => vi.restoreAllMocks())

test('creates the configured folders that are missing, and fails where a file is in the way', () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const inHome = (name: string) => path.join(home.folder, name)
  // The first folder exists already and the second doesn't, so one call shows both messages.
  SystemConfigStore.getInstance().saveWorkspaceDirs([home.folder, inHome('second')])

  ensureWorkspaceDirectories()
  expect(log).toHaveBeenCalledWith(`   ✓ 主安全边界目录已存在: ${home.folder}`)
  expect(log).toHaveBeenCalledWith(`   ✅ 已创建 安全边界目录 2: ${inHome('second')}`)
  expect(existsSync(inHome('.korvane/memory'))).toBe(true)
  expect(existsSync(inHome('.korvane/sessions'))).toBe(false)
  // Skills keep keys in it.
  if (process.platform !== 'win32') expect(statSync(inHome('.agents')).mode & 0o077).toBe(0)

  writeFileSync(inHome('file'), '')
  // A folder can't lie below a regular file, so creating this one fails on every platform.
  SystemConfigStore.getInstance().saveWorkspaceDirs([inHome('file/folder')])
  expect(ensureWorkspaceDirectories).toThrow()
  expect(error).toHaveBeenCalledWith('❌ 创建工作目录失败:', expect.anything())
})

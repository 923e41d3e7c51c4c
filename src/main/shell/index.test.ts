/*
 * Runs the shell against a temporary folder that stands in for the user's data folders. One test
 * takes a window through a refused and then an accepted quit, the other registers a channel twice.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesktopShell } from './index.ts'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-shell-'))
  for (const name of ['XDG_CONFIG_HOME', 'HOME', 'APPDATA']) vi.stubEnv(name, folder)
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

test('quitting asks every listener, ends all windows and then the process', async () => {
  // Without this stub the shell would end the test runner's own process.
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const shell = createDesktopShell()
  const allClosed = vi.fn()
  shell.onWindowAllClosed(allClosed)
  const window = await shell.createWindow({
    title: 'Korvane',
    width: 800,
    height: 600,
    backgroundColor: '#000000',
    page: { folder },
    bridgeScript: '',
  })

  // The listener's veto ends quit() before anything is destroyed; stay() then unsubscribes it, so
  // the second call goes through.
  const stay = shell.onBeforeQuit((event) => event.preventDefault())
  shell.quit()
  expect(window.isDestroyed()).toBe(false)

  stay()
  shell.quit()
  // quit() returns before the windows are gone, hence the polling.
  await vi.waitFor(() => expect(exit).toHaveBeenCalledExactlyOnceWith(0))
  expect(window.isDestroyed()).toBe(true)
  expect(allClosed).toHaveBeenCalledOnce()
})

test('a channel takes one handler', () => {
  const shell = createDesktopShell()
  shell.handle('tab:get-all', () => [])
  expect(() => shell.handle('tab:get-all', () => [])).toThrow('tab:get-all')
})

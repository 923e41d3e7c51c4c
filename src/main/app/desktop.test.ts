/*
 * Runs createTray against a mock shell and a fake window whose whole condition is one string, then
 * fires the callbacks handed to the shell. The string reaches 'focused' only from 'visible', so
 * that value shows that the window was shown or restored before it got the focus.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ShellWindow, TrayOptions } from '#main/shell/desktop-shell.ts'
import { createTray, type DesktopContext } from './desktop.ts'

afterEach(() => vi.restoreAllMocks())

test('the tray icon hides and shows the window, its menu shows the window and quits', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  let state = 'visible'
  const change = (next: string) => async () => {
    state = next
  }
  const window = {
    isVisible: () => state !== 'hidden',
    isMinimized: () => state === 'minimized',
    show: async () => {
      if (state === 'hidden') state = 'visible'
    },
    hide: change('hidden'),
    restore: change('visible'),
    focus: async () => {
      if (state === 'visible') state = 'focused'
    },
  } as ShellWindow
  const shell = { createTray: vi.fn(async (_options: TrayOptions) => undefined), quit: vi.fn() }
  const setQuitting = vi.fn()
  const context = { shell, getMainWindow: () => window, setQuitting } as unknown as DesktopContext
  await createTray(context, 'icon.png')

  const { onClick, menu } = shell.createTray.mock.lastCall![0]
  onClick?.()
  // hide() changes the state synchronously, so this holds at once; raising the window takes
  // asynchronous steps and has to be waited for.
  expect(state).toBe('hidden')
  onClick?.()
  await vi.waitFor(() => expect(state).toBe('focused'))

  state = 'minimized'
  const [show, quit] = menu.filter((item) => item !== 'separator')
  show?.onClick()
  await vi.waitFor(() => expect(state).toBe('focused'))
  quit?.onClick()
  expect(setQuitting).toHaveBeenCalledWith(true)
  expect(shell.quit).toHaveBeenCalledOnce()
})

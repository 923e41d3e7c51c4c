/*
 * Builds the object through which the host reaches windows, trays, dialogs and the system. Its
 * methods share one closure: the open windows and trays, the channel handlers, the listeners and
 * the instance lock. A page's request passes from its window through invoke to the handler of its
 * channel, but waits until startAnswering is called. Quitting runs from the listeners' consent to
 * closing what is open, releasing the lock and ending the process.
 */
import { spawn } from 'node:child_process'
import path from 'node:path'
import { Listeners } from '#shared/utils/listeners.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { applicationDataFolder } from './application-data.ts'
import { clipboard } from './clipboard.ts'
import type { CancelableEvent, DesktopShell, ShellTray } from './desktop-shell.ts'
import { selectFiles, selectFolder, selectSavePath } from './dialogs.ts'
import { adoptDisplay, describeDisplay, hasDisplay } from './display.ts'
import { isAllowed } from './is-allowed.ts'
import { notify } from './notifications.ts'
import { openExternal, openPath, revealInFileManager } from './open.ts'
import { acquireSingleInstanceLock } from './single-instance.ts'
import { createTray } from './tray/tray.ts'
import { BrowserWindow } from './window/browser-window.ts'
import { findBrowser } from './window/find-browser.ts'

const logger = createLogger('Shell')

/** The terminal and whoever waits for the program keep it, but on Windows, where a process can't be replaced. */
function replaceProcess(nodeArguments: string[]): void {
  if (process.execve && process.platform !== 'win32') {
    process.execve(process.execPath, [process.execPath, ...nodeArguments])
  } else {
    // Detached and without shared streams, so the child can outlive this process, which is already
    // exiting.
    spawn(process.execPath, nodeArguments, { detached: true, stdio: 'ignore' })
  }
}

/** The desktop shell whose window is an installed browser. */
export function createDesktopShell(): DesktopShell {
  const dataFolder = applicationDataFolder()
  const handlers = new Map<string, (...values: unknown[]) => unknown>()
  const secondInstance = new Listeners<[CancelableEvent]>()
  const allClosed = new Listeners()
  const beforeQuit = new Listeners<[CancelableEvent]>()
  const answering = Promise.withResolvers<void>()
  const windows = new Set<BrowserWindow>()
  const trays = new Set<ShellTray>()
  let lock: { release(): void } | undefined

  const shell: DesktopShell = {
    applicationDataFolder: dataFolder,

    async whenReady() {
      findBrowser()
      if (!hasDisplay()) logger.info('没有显示器：窗口在后台运行，主机照常工作')
    },

    async requestSingleInstanceLock() {
      const receive = (display: string) => {
        // While a window is visible on a display, the present variables work and are kept.
        // Otherwise those of the later start are adopted before the listeners run, so a window
        // they open appears on that desktop.
        const isSeen = hasDisplay() && [...windows].some((window) => window.isVisible())
        if (!isSeen) adoptDisplay(display)
        return isAllowed(secondInstance)
      }
      // A repeated call while the lock is held keeps it and gives true. After a failed attempt the
      // variable stays undefined, so a later call tries again.
      lock ??= await acquireSingleInstanceLock(dataFolder, receive, describeDisplay())
      return lock !== undefined
    },
    releaseSingleInstanceLock() {
      lock?.release()
      lock = undefined
    },
    onSecondInstance: (listener) => secondInstance.add(listener),
    onWindowAllClosed: (listener) => allClosed.add(listener),

    restart(nodeArguments) {
      // Waits for the exit event because exit() has released the lock by then, and the successor
      // needs it.
      process.once('exit', () => replaceProcess(nodeArguments))
      shell.quit()
    },
    quit() {
      if (isAllowed(beforeQuit)) void shell.exit(0)
    },
    onBeforeQuit: (listener) => beforeQuit.add(listener),
    async exit(code) {
      // One window or tray that fails to close must not keep the process alive, hence allSettled.
      // The lock goes last, so the next host does not use the same profile folder while windows
      // are still closing.
      await Promise.allSettled([...windows, ...trays].map((opened) => opened.destroy()))
      shell.releaseSingleInstanceLock()
      process.exit(code)
    },

    async createWindow(options) {
      const window = new BrowserWindow(options, {
        browser: findBrowser(),
        profileFolder: path.join(dataFolder, 'window'),
        async invoke(channel, values) {
          // Without this wait, a page that loads quickly would get "No handler" for channels that
          // are registered a moment later.
          await answering.promise
          const handler = handlers.get(channel)
          if (!handler) throw new Error(`No handler for channel '${channel}'`)
          return handler(...values)
        },
        openExternal: (address) => {
          openExternal(address).catch((error) => logger.warn('无法打开地址:', error))
        },
      })
      windows.add(window)
      window.onDestroyed(() => {
        windows.delete(window)
        if (!windows.size) allClosed.call()
      })
      return window
    },
    handle(channel, handler) {
      // Map.set would silently replace the earlier handler.
      if (handlers.has(channel)) throw new Error(`Channel '${channel}' has a handler already`)
      handlers.set(channel, handler)
    },

    startAnswering: answering.resolve,

    async createTray(options) {
      // This is the imported function, not a recursive call: a method's name is not in scope
      // inside its own body.
      const tray = await createTray(options)
      if (tray) trays.add(tray)
      return tray
    },
    selectFolder,
    selectFiles,
    selectSavePath,
    clipboard,
    notify,
    openPath,
    openExternal,
    revealInFileManager,
  }
  return shell
}

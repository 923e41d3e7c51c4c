/*
 * Ties the main window to the tray and to the quitting flag. The tray's callbacks and the window's
 * close handler share one DesktopContext: a close request is refused until the flag is set, so the
 * quit entry sets it before asking the shell to quit. Window operations started from clicks aren't
 * awaited, and their rejections end in the log.
 */
import type { DesktopShell, ShellTray, ShellWindow } from '#main/shell/desktop-shell.ts'
import { raiseWindow } from '#main/shell/raise-window.ts'
import { createLogger } from '#shared/utils/logger.ts'

/** Lends the desktop functions the start-up's main window and its quitting flag. */
export interface DesktopContext {
  shell: DesktopShell
  getMainWindow(): ShellWindow | undefined
  setMainWindow(window: ShellWindow | undefined): void
  /** None where the desktop has no tray. */
  tray?: ShellTray
  isQuitting(): boolean
  setQuitting(quitting: boolean): void
}

const logger = createLogger('Main')
const trayLogger = createLogger('Tray')

export function bringToFront(window: ShellWindow | undefined): void {
  if (window) raiseWindow(window).catch(reportWindowFailure)
}

function reportWindowFailure(error: unknown): void {
  logger.error('❌ 窗口操作失败:', error)
}

export async function createTray(context: DesktopContext, icon: string, tooltip = 'Korvane'): Promise<void> {
  context.tray = await context.shell.createTray({
    icon,
    tooltip,
    menu: [
      { label: '显示窗口', onClick: () => bringToFront(context.getMainWindow()) },
      'separator',
      {
        label: '退出',
        onClick: () => {
          context.setQuitting(true)
          context.shell.quit()
        },
      },
    ],
    onClick: () => {
      // Asked for at the click, since the window may have been destroyed after the tray was
      // created; bringToFront then does nothing.
      const window = context.getMainWindow()
      if (window?.isVisible()) window.hide().catch(reportWindowFailure)
      else bringToFront(window)
    },
  })
  if (context.tray) trayLogger.info('✅ 系统托盘已创建')
}

/** Closing the window hides it; the host goes on until it is told to quit. */
export function registerMainWindowDesktopHandlers(window: ShellWindow, context: DesktopContext): void {
  // From here on getMainWindow() can answer undefined, which the tray's callbacks allow for.
  window.onDestroyed(() => context.setMainWindow(undefined))
  window.onCloseRequested((event) => {
    if (context.isQuitting()) return
    event.preventDefault()
    if (process.platform === 'darwin') logger.info('窗口已隐藏到 Dock')
    else logger.info(context.tray ? '窗口已最小化到系统托盘' : '窗口已隐藏，再次启动即可显示')
  })
}

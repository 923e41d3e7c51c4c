/*
 * Creates the main window and connects it to the desktop handlers and the log. The page comes from
 * a development server when KORVANE_DEVELOPMENT_SERVER is set and from the built dist folder
 * otherwise. The window is returned, not stored in the context; storing it is left to the caller.
 */
import { fileURLToPath } from 'node:url'
import { buildBridgeScript } from '#main/ipc/bridge-script.ts'
import type { ShellWindow } from '#main/shell/desktop-shell.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { EventName } from '#types/channels.ts'
import type { ExecutionStepUpdate } from '#types/stream-event.ts'
import { type DesktopContext, registerMainWindowDesktopHandlers } from './desktop.ts'
import { resolveAppIconPath } from './icon-path.ts'

const logger = createLogger('Main')
const developmentServer = process.env.KORVANE_DEVELOPMENT_SERVER

export const displayName = developmentServer ? 'Korvane Dev' : 'Korvane'

export async function createMainWindow(desktop: DesktopContext): Promise<ShellWindow> {
  const window = await desktop.shell.createWindow({
    title: displayName,
    width: 1200,
    height: 800,
    backgroundColor: '#0a0e1a',
    icon: resolveAppIconPath(),
    page: developmentServer
      ? { developmentServer }
      : { folder: fileURLToPath(new URL('../../../dist', import.meta.url)) },
    bridgeScript: buildBridgeScript(),
    findSubject: findAnswerOfSteps,
  })
  registerMainWindowDesktopHandlers(window, desktop)
  window.onPageConsole(({ level, text, source, line }) =>
    createLogger(`Renderer ${level}`).info(`${text} (${source}:${line})`),
  )
  window.onPageFailed((description) => logger.error('Failed to load page:', description))
  window.onPageLoaded(() => logger.info('窗口加载完成'))
  return window
}

/** Each update holds all steps of its answer. */
function findAnswerOfSteps(event: string, [payload]: unknown[]): string | undefined {
  // Updates with the same messageId get the same subject, other events get none. The satisfies
  // check makes a renamed event fail to compile instead of silently never matching.
  const isUpdate = event === ('message:execution-step-update' satisfies EventName)
  return isUpdate ? (payload as ExecutionStepUpdate).messageId : undefined
}

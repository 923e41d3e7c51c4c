/*
 * Picks the tray for the platform, loading just the module it needs, and turns a failure into a
 * log line and undefined, so the caller can go on without a tray.
 */
import type { ShellTray, TrayOptions } from '#main/shell/desktop-shell.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Shell')

export async function createTray(options: TrayOptions): Promise<ShellTray | undefined> {
  try {
    if (process.platform === 'linux') {
      const { createStatusNotifierTray } = await import('./status-notifier-tray.ts')
      // Without the await here, a rejection would pass by the catch and reach the caller.
      return await createStatusNotifierTray(options)
    }
    const { createProgramTray } = await import('./tray-program.ts')
    return await createProgramTray(options)
  } catch (error) {
    logger.warn(`没有系统托盘: ${getErrorMessage(error)}`)
    return undefined
  }
}

import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { registerWindowOperations } from '#main/ipc/handler-groups.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { createTray, type DesktopContext } from './desktop.ts'
import { resolveAppIconPath } from './icon-path.ts'
import { displayName } from './main-window.ts'
import { registerPageState } from './page-state.ts'

const logger = createLogger('Main')

export interface Host {
  /** Ends everything that the host runs. A failure is logged, and the rest ends all the same. */
  stop(): Promise<void>
}

/** Starts all but the window, which needs the host's operations. */
export async function startHost(desktop: DesktopContext): Promise<Host> {
  const store = SystemConfigStore.getInstance()
  setPageEvents(new PageEvents(desktop.getMainWindow()))
  registerWindowOperations(desktop.shell)
  registerPageState(desktop.shell)
  const tray = createTray(desktop, resolveAppIconPath(), displayName)

  return {
    async stop() {
      try {
        store.deleteNonPersistentTabs()
        logger.info('✅ 已清理非持久化 Tab 配置')
      } catch (error) {
        logger.error('❌ 清理非持久化 Tab 配置失败:', getErrorMessage(error))
      }
      try {
        await (await tray)?.destroy()
        logger.info('✅ 系统托盘已销毁')
      } catch (error) {
        logger.error('❌ 系统托盘:', getErrorMessage(error))
      }
    },
  }
}

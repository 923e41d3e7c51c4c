import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { registerWindowOperations } from '#main/ipc/handler-groups.ts'
import { TaskCompletionNotifier } from '#main/notifications/task-completion-notifier.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withTimeout } from '#shared/utils/waiting.ts'
import { createTray, type DesktopContext } from './desktop.ts'
import { resolveAppIconPath } from './icon-path.ts'
import { displayName } from './main-window.ts'
import { registerPageMenu } from './page-menu.ts'
import { registerPageState } from './page-state.ts'

const logger = createLogger('Main')

/** What running answers get to be saved when the host ends. */
const GATEWAY_PATIENCE = 5000

export interface Host {
  /** Ends everything that the host runs. A failure is logged, and the rest ends all the same. */
  stop(): Promise<void>
}

/** Starts all but the window, which needs the host's operations. */
export async function startHost(desktop: DesktopContext): Promise<Host> {
  const store = SystemConfigStore.getInstance()
  const window = desktop.getMainWindow()
  const pageEvents = new PageEvents(window)
  setPageEvents(pageEvents)
  const gateway = new Gateway(pageEvents)
  gateway.setTaskCompletionNotifier(
    new TaskCompletionNotifier({
      pageEvents,
      window,
      notify: (notice) => desktop.shell.notify(notice),
      getTab: (tabId) => gateway.getTabManager().getTab(tabId),
    }),
  )
  setGlobalGatewayInstance(gateway)
  registerWindowOperations(desktop.shell)
  registerPageState(desktop.shell)
  registerPageMenu(desktop)
  void createTray(desktop, resolveAppIconPath(), displayName)

  return {
    async stop() {
      try {
        await withTimeout(gateway.destroyAsync(), GATEWAY_PATIENCE)
      } catch (error) {
        logger.error('❌ 销毁 Gateway 失败:', getErrorMessage(error))
      }
      try {
        store.deleteNonPersistentTabs()
        logger.info('✅ 已清理非持久化 Tab 配置')
      } catch (error) {
        logger.error('❌ 清理非持久化 Tab 配置失败:', getErrorMessage(error))
      }
      if (!desktop.tray) return
      await desktop.tray.destroy().catch((error) => logger.error('❌ 系统托盘:', getErrorMessage(error)))
      logger.info('✅ 系统托盘已销毁')
    },
  }
}

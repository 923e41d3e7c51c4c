/*
 * Starts the services behind the window and hands back the way to end them. One PageEvents object,
 * built on the main window, is shared by the updater, the gateway and the global slot; the window
 * is read at the start, so it should be in the context before startHost runs. The gateway comes
 * before the Agent API server, which is given it, and stop() ends them the other way round. Steps
 * wrapped in attempt log their failure and let the next one run.
 */
import { startAgentApiServer, stopAgentApiServer } from '#main/agent-api/server.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { registerWindowOperations } from '#main/ipc/handler-groups.ts'
import { TaskCompletionNotifier } from '#main/notifications/task-completion-notifier.ts'
import { stopAgentPackages } from '#main/operations/agent-packages.ts'
import { finishFolderTasks } from '#main/session/folder-lock.ts'
import { ensureWorkspaceDirectories } from '#main/utils/ensure-directories.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { getShellEnvFromLoginShell } from '#main/utils/shell-env/shell-env.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withTimeout } from '#shared/utils/waiting.ts'
import { createTray, type DesktopContext } from './desktop.ts'
import { resolveAppIconPath } from './icon-path.ts'
import { displayName } from './main-window.ts'
import { registerPageServices } from './page-services.ts'
import { registerPageState } from './page-state.ts'
import { setupAutoUpdater } from './updater.ts'

const logger = createLogger('Main')

/** How long the host's end waits for what is still to be saved. */
const GATEWAY_PATIENCE = 5000

export interface Host {
  /** Ends everything that the host runs. A failure is logged, and the rest ends all the same. */
  stop(): Promise<void>
}

/** Starts all but the window, whose page waits for it. */
export async function startHost(desktop: DesktopContext): Promise<Host> {
  const { shell } = desktop
  // Without its settings the host can do nothing.
  SystemConfigStore.getInstance()
  await attempt('❌ 初始化工作目录失败:', ensureWorkspaceDirectories)
  const pageEvents = new PageEvents(desktop.getMainWindow())
  setPageEvents(pageEvents)
  registerWindowOperations(shell)
  registerPageState(shell)
  registerPageServices(desktop)
  setupAutoUpdater(desktop, pageEvents)
  // Not awaited: the start goes on while the icon is made, and desktop.tray stays unset until
  // then.
  void createTray(desktop, resolveAppIconPath(), displayName)
  const gateway = startGateway(desktop, pageEvents)
  await attempt('❌ 启动 Agent API 失败:', () => startAgentApiServer(gateway))
  // The first command of an agent then needn't wait for it.
  void getShellEnvFromLoginShell({ env: process.env })

  return {
    async stop() {
      await attempt('❌ 停止 Agent API 失败:', stopAgentApiServer)
      await attempt('❌ 清理非持久化 Tab 配置失败:', () => {
        SystemConfigStore.getInstance().deleteNonPersistentTabs()
        logger.info('✅ 已清理非持久化 Tab 配置')
      })
      await attempt('❌ 系统托盘:', async () => {
        await desktop.tray?.destroy()
        if (desktop.tray) logger.info('✅ 系统托盘已销毁')
      })
      await attempt('MCP/Gateway 退出清理未完整结束:', async () => {
        // The folder tasks are finished after the gateway has ended, while the agent packages stop
        // alongside; both share the 5000 ms.
        const ends = [stopAgentPackages(), gateway.destroyAsync().then(finishFolderTasks)]
        await withTimeout(Promise.all(ends), GATEWAY_PATIENCE, '退出清理超过 5 秒')
      })
      // Emptied last, so that cleanup above which looks up the global gateway still finds it.
      setGlobalGatewayInstance(undefined)
    },
  }
}

function startGateway(desktop: DesktopContext, pageEvents: PageEvents): Gateway {
  const gateway = new Gateway(pageEvents)
  gateway.setTaskCompletionNotifier(
    new TaskCompletionNotifier({
      pageEvents,
      window: desktop.getMainWindow(),
      notify: (notice) => desktop.shell.notify(notice),
      // Looks the tab up when it is needed, not when the notifier is made.
      getTab: (tabId) => gateway.getTabManager().getTab(tabId),
    }),
  )
  setGlobalGatewayInstance(gateway)
  return gateway
}

/**
 * Awaiting inside the try catches a synchronous throw as well as a rejected promise, so callers
 * can await this without a catch of their own.
 */
async function attempt(failure: string, step: () => unknown): Promise<void> {
  try {
    await step()
  } catch (error) {
    logger.error(failure, getErrorMessage(error))
  }
}

import { fileURLToPath } from 'node:url'
import {
  bringToFront,
  createTray,
  type DesktopContext,
  registerMainWindowDesktopHandlers,
} from '#main/app/desktop.ts'
import { resolveAppIconPath } from '#main/app/icon-path.ts'
import { registerPageState } from '#main/app/page-state.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { buildBridgeScript } from '#main/ipc/bridge-script.ts'
import { registerWindowOperations } from '#main/ipc/handler-groups.ts'
import type { ShellTray, ShellWindow } from '#main/shell/desktop-shell.ts'
import { createDesktopShell } from '#main/shell/index.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Main')
const developmentServer = process.env.KORVANE_DEVELOPMENT_SERVER
const displayName = developmentServer ? 'Korvane Dev' : 'Korvane'

const shell = createDesktopShell()
const pageEvents = new PageEvents()
let mainWindow: ShellWindow | undefined
let tray: ShellTray | undefined
let isQuitting = false
let quitCleanupStarted = false

const desktop: DesktopContext = {
  shell,
  getMainWindow: () => mainWindow,
  setMainWindow: (window) => {
    mainWindow = window
  },
  isQuitting: () => isQuitting,
  setQuitting: (quitting) => {
    isQuitting = quitting
  },
}

try {
  await start()
} catch (error) {
  logger.error('❌ 启动失败:', getErrorMessage(error))
  await shell.exit(1)
}

async function start() {
  if (!(await shell.requestSingleInstanceLock())) {
    logger.info('⚠️ 检测到已有 Korvane 实例在运行，当前实例退出')
    return shell.exit(0)
  }
  shell.onSecondInstance((event) => {
    if (isQuitting) return event.preventDefault()
    logger.info('🔁 second-instance：聚焦已有窗口')
    bringToFront(mainWindow)
  })
  shell.onBeforeQuit((event) => {
    event.preventDefault()
    if (!quitCleanupStarted) void quit()
  })
  // Not `once`: after Ctrl+C under npm the signal comes twice, and the second must not cut the clean-up short.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.quit())

  await shell.whenReady()
  SystemConfigStore.getInstance()
  setPageEvents(pageEvents)
  registerWindowOperations(shell)
  registerPageState(shell)
  tray = await createTray(desktop, resolveAppIconPath(), displayName)
  await createWindow()
}

async function createWindow() {
  mainWindow = await shell.createWindow({
    title: displayName,
    width: 1200,
    height: 800,
    backgroundColor: '#0a0e1a',
    icon: resolveAppIconPath(),
    page: developmentServer
      ? { developmentServer }
      : { folder: fileURLToPath(new URL('../../dist', import.meta.url)) },
    bridgeScript: buildBridgeScript(),
  })
  pageEvents.window = mainWindow
  registerMainWindowDesktopHandlers(mainWindow, desktop)
  mainWindow.onPageConsole(({ level, text, source, line }) =>
    createLogger(`Renderer ${level}`).info(`${text} (${source}:${line})`),
  )
  mainWindow.onPageFailed((description) => logger.error('Failed to load page:', description))
  mainWindow.onPageLoaded(() => logger.info('窗口加载完成'))
  await mainWindow.show()
}

/** The one road to the end, whatever asked for it. */
async function quit() {
  quitCleanupStarted = true
  isQuitting = true
  logger.info('Korvane 正在退出...')
  try {
    SystemConfigStore.getInstance().deleteNonPersistentTabs()
    logger.info('✅ 已清理非持久化 Tab 配置')
  } catch (error) {
    logger.error('❌ 清理非持久化 Tab 配置失败:', getErrorMessage(error))
  }
  if (tray) {
    await tray.destroy().catch((error) => logger.error('❌ 系统托盘:', getErrorMessage(error)))
    logger.info('✅ 系统托盘已销毁')
  }
  await shell.exit(0)
}

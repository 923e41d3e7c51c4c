import { homedir } from 'node:os'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { bringToFront, type DesktopContext } from '#main/app/desktop.ts'
import type { Host } from '#main/app/host.ts'
import { createMainWindow } from '#main/app/main-window.ts'
import type { ShellWindow } from '#main/shell/desktop-shell.ts'
import { createDesktopShell } from '#main/shell/index.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

// An empty one would lead every file of ours into the folder in which the program was started.
if (process.env.HOME === '') delete process.env.HOME

// Korvane outlives the terminal in which it was started.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const logger = createLogger('Main')
try {
  homedir()
} catch {
  // As in a container that runs under an id without a name.
  logger.error('❌ 启动失败: 找不到用户的主目录，请设置环境变量 HOME')
  process.exit(1)
}

const shell = createDesktopShell()
let mainWindow: ShellWindow | undefined
let host: Host | undefined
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
  mainWindow = await createMainWindow(desktop)
  // The window takes longest, so it opens while the rest of the host is still being read. That keeps this process busy:
  // in the turn before it, the window's browser gets on its way.
  const shown = mainWindow.show()
  await nextTurn()
  const { startHost } = await import('#main/app/host.ts')
  host = await startHost(desktop)
  shell.startAnswering()
  // From now on, a fault that nobody has caught would take the work of all agents along.
  process.on('uncaughtException', (error) => logger.error('❌ 未捕获的错误:', error))
  await shown
}

/** The one road to the end, whatever asked for it. */
async function quit() {
  quitCleanupStarted = true
  isQuitting = true
  logger.info('Korvane 正在退出...')
  await host?.stop()
  await shell.exit(0)
}

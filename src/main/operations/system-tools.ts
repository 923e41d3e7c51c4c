import { launchChromeWithDebugging } from '#main/browser/chrome-launcher.ts'
import { httpGet } from '#main/utils/http.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { ChromeLaunchAnswer } from '#types/operations/system-tools.ts'
import type { Group } from './group.ts'

const START_ATTEMPTS = 10
const PROBE_TIMEOUT = 2000

const logger = createLogger('IPC')

export const systemToolOperations = {
  'browser:launch-chrome-with-debug': ({ port }) => launchChrome(port),

  // The page lives in an installed browser, which asks the user and the system itself.
  'whisper:request-microphone-access': () => ({ success: true, status: 'granted' }),
} satisfies Group

/** Answers once a Chrome listens on the port, whether it ran before or was started for it. */
export async function launchChrome(
  port: unknown,
  launch = launchChromeWithDebugging,
): Promise<ChromeLaunchAnswer> {
  try {
    if (!isPort(port)) throw new Error(`无效的端口 ${port}`)
    logger.info('启动 Chrome，端口:', port)
    if (await isChromeListening(port)) return { success: true, message: `Chrome 已在运行（端口 ${port}）` }

    const { chromePath, args } = launch(port)
    logger.info('执行 Chrome:', chromePath, ...args)
    for (let attempt = 1; attempt <= START_ATTEMPTS; attempt++) {
      await sleep(1000)
      if (await isChromeListening(port)) {
        return { success: true, message: `Chrome 已启动，远程调试端口: ${port}` }
      }
    }
    throw new Error('Chrome 启动超时')
  } catch (error) {
    const text = getErrorMessage(error)
    logger.error('启动 Chrome 失败:', text)
    return { success: false, message: describeFailure(text) }
  }
}

function isPort(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) > 0 && (value as number) < 2 ** 16
}

async function isChromeListening(port: number): Promise<boolean> {
  const { ok } = await httpGet(`http://127.0.0.1:${port}/json/version`, { timeout: PROBE_TIMEOUT })
  return ok
}

function describeFailure(text: string): string {
  if (/not found|找不到|未安装/.test(text)) return 'Chrome 浏览器未安装或不在默认路径'
  if (/timeout|超时/.test(text)) return 'Chrome 启动超时，请检查是否正确安装'
  return `启动失败: ${text}`
}

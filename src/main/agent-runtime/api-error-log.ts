import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AgentRuntime')

const MODEL_ADDRESS_PARTS = [
  'chat/completions',
  '/v1/messages',
  '/v1/responses',
  ':generateContent',
  ':streamGenerateContent',
]

let isInstalled = false

/**
 * Logs why model services refuse requests, which their clients shorten or hide. Wraps the process-wide `fetch`, once;
 * requests and responses pass unchanged.
 */
export function installApiErrorLog(getBaseUrl: () => string): void {
  if (isInstalled) return
  isInstalled = true
  const originalFetch = globalThis.fetch
  globalThis.fetch = async (input, init) => {
    const response = await originalFetch(input, init)
    if (!response.ok) {
      const address = input instanceof Request ? input.url : String(input)
      if (isModelAddress(address, getBaseUrl())) void logFailure(address, response.clone())
    }
    return response
  }
}

function isModelAddress(address: string, baseUrl: string): boolean {
  return (
    MODEL_ADDRESS_PARTS.some((part) => address.includes(part)) ||
    (baseUrl !== '' && address.startsWith(baseUrl))
  )
}

async function logFailure(address: string, response: Response): Promise<void> {
  // The query may hold a key.
  logger.error(`🌐 API 错误: ${response.status} ${response.statusText} - ${address.split('?', 1)[0]}`)
  try {
    logger.error(`🌐 错误详情: ${(await response.text()).slice(0, 1000)}`)
  } catch {
    // The caller gets the same failure from its own copy.
  }
}

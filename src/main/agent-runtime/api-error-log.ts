import { createLogger } from '#shared/utils/logger.ts'
import { maskSecret } from '#shared/utils/redact-secrets.ts'

const logger = createLogger('AgentRuntime')

/** A `fetch` that logs why model services refuse requests, which their clients shorten or hide. */
export function createLoggedFetch(apiKey = ''): typeof fetch {
  return async (input, init) => {
    const response = await fetch(input, init)
    if (!response.ok) {
      const address = input instanceof Request ? input.url : String(input)
      void logFailure(address, response.clone(), apiKey)
    }
    return response
  }
}

async function logFailure(address: string, response: Response, apiKey: string): Promise<void> {
  // The query may hold a key.
  logger.error(`🌐 API 错误: ${response.status} ${response.statusText} - ${address.split('?', 1)[0]}`)
  try {
    logger.error(`🌐 错误详情: ${maskSecret(await response.text(), apiKey).slice(0, 1000)}`)
  } catch {
    // The caller gets the same failure from its own copy.
  }
}

import { isUrlOnDomain, KORVANE_GATEWAY_HOST } from '#shared/config/endpoints.ts'

/** The routes of the hosted gateway whose requests the server itself bills. */
const SERVER_BILLED_ROUTES = ['/deepseek', '/anthropic', '/gpt', '/gemini', '/spacex']

/** Where this is true, a request's usage must not be counted here as well. */
export function shouldUseServerBilling(_modelId: string, baseUrl: string): boolean {
  const address = baseUrl.trim()
  if (!isUrlOnDomain(address, KORVANE_GATEWAY_HOST)) return false
  const path = new URL(address).pathname.toLowerCase()
  return SERVER_BILLED_ROUTES.some((route) => `${path}/`.startsWith(`${route}/`))
}

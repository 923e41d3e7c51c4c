import { isUrlOnDomain, KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'

export interface ServerBillingRule {
  provider: string
  /** Names the models behind the route. The path alone decides. */
  modelKeyword: string
  baseUrlPath: string
}

/** The routes of the hosted gateway whose requests the server itself bills. */
export const SERVER_BILLING_RULES: readonly ServerBillingRule[] = [
  { provider: 'deepseek', modelKeyword: 'deepseek', baseUrlPath: '/deepseek' },
  { provider: 'claude', modelKeyword: 'claude', baseUrlPath: '/anthropic' },
  { provider: 'gpt', modelKeyword: 'gpt', baseUrlPath: '/gpt' },
  { provider: 'gemini', modelKeyword: 'gemini', baseUrlPath: '/gemini' },
  { provider: 'spacex', modelKeyword: 'grok', baseUrlPath: '/spacex' },
]

/** Whether the address lies on the hosted gateway, whose accounts have a quota. */
export function isKorvaneQuotaBaseUrl(baseUrl: string, gatewayOrigin = KORVANE_GATEWAY_ORIGIN): boolean {
  return isUrlOnDomain(baseUrl, new URL(gatewayOrigin).hostname)
}

export function resolveServerBillingProvider(
  _modelId: string,
  baseUrl: string,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): string | undefined {
  if (!isKorvaneQuotaBaseUrl(baseUrl, gatewayOrigin)) return undefined
  const path = new URL(baseUrl).pathname.toLowerCase()
  return SERVER_BILLING_RULES.find(({ baseUrlPath }) => `${path}/`.startsWith(`${baseUrlPath}/`))?.provider
}

/** Where this is true, a request's usage must not be counted here as well. */
export function shouldUseServerBilling(
  modelId: string,
  baseUrl: string,
  gatewayOrigin = KORVANE_GATEWAY_ORIGIN,
): boolean {
  return resolveServerBillingProvider(modelId, baseUrl, gatewayOrigin) !== undefined
}

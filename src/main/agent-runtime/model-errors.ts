import { KORVANE_DOMAIN } from '#shared/config/endpoints.ts'
import { redactSecrets } from '#shared/utils/redact-secrets.ts'

// The failure texts of model requests, as the agent loop records them.

const FATAL_SIGNS = [
  'maxRetries',
  'TOOL_CALL_ARGUMENT_GUARD',
  'ECONNREFUSED',
  'ENOTFOUND',
  'network',
  'aborted',
  '不允许',
  'permission',
  'unauthorized',
  'invalid_api_key',
  'authentication',
  'API key not valid',
]

/** A wrong key or an empty account. Only in front or as a code: other numbers may hold the same digits. */
const FATAL_STATUS = /^40[12]\b|^[^{]* API error \(40[12]\)|"code": ?"?40[12]\b/

/** Trying again wouldn't help. */
export function isFatalModelError(error: string): boolean {
  return FATAL_STATUS.test(error) || FATAL_SIGNS.some((sign) => error.includes(sign))
}

const PAIRING_SIGNS = [
  'No tool call found',
  'tool call found for function call output',
  'tool_call_id',
  'function_call_output',
]

/** The service refuses the transcript because its tool calls and results don't pair up. */
export function isToolPairingError(error: string): boolean {
  return PAIRING_SIGNS.some((sign) => error.includes(sign))
}

/** The service no longer knows the items of an earlier response that the transcript refers to. */
export function isResponsesContextError(error: string): boolean {
  const names = (...signs: string[]) => signs.some((sign) => error.includes(sign))
  return (
    (names('Item with id') && names('not found', 'not persisted', 'store is set to false')) ||
    (names('status_code=502') && names('Upstream request failed'))
  )
}

/** The status and the reason alone when the service answered with JSON, fit to be shown in the answer. */
export function formatErrorForUser(error: string): string {
  const [status = ''] = /^\d{3}:? (?={)/.exec(error) ?? []
  const reason = findReason(error.slice(status.length))
  // The model clients name the cause behind a whole sentence.
  return sanitizeErrorMessage(nameWebPage(reason ? status + reason : error).replace('.: ', ': '))
}

/** Proxies refuse with whole web pages. The status stands in front already. */
function nameWebPage(text: string): string {
  return text.replace(/<(?:!doctype )?html[\s\S]*/i, (page) => {
    const [, title = ''] = /<title>\s*(?:\d{3} )?([^<]*)/i.exec(page) ?? []
    return title.trim()
  })
}

function findReason(error: string): string | undefined {
  try {
    const body = JSON.parse(error) as { error?: { message?: unknown }; message?: unknown } | null
    const reason = body?.error?.message || body?.error || body?.message
    return typeof reason === 'object' ? JSON.stringify(reason) : reason && String(reason)
  } catch {
    return undefined
  }
}

/** Hides keys, and the addresses of all services but our own. */
export function sanitizeErrorMessage(text: string): string {
  return redactSecrets(text).replace(/https?:\/\/([^\s"']+)/g, (address, target: string) =>
    target.startsWith(KORVANE_DOMAIN) ? address : '[hidden-url]',
  )
}

import { redactSecrets } from './redact-secrets.ts'

const UNKNOWN_ERROR = '未知错误'

/** A readable text for anything that was thrown. */
export function getErrorMessage(error: unknown): string {
  try {
    return describe(error) || UNKNOWN_ERROR
  } catch {
    return UNKNOWN_ERROR
  }
}

function describe(error: unknown): string | undefined {
  if (typeof error !== 'object' || error === null) return error == null ? undefined : String(error)
  if (!('message' in error) || typeof error.message !== 'string') return JSON.stringify(error)
  // `fetch` says only that it failed; why, stands in the cause.
  if (error.message === 'fetch failed' && 'cause' in error && error.cause) {
    return `${error.message}: ${describeCause(error.cause)}`
  }
  return error.message || ('name' in error ? String(error.name) : undefined)
}

function describeCause(cause: unknown): string {
  const { message, code } = cause as { message?: unknown; code?: unknown }
  return String(message || code || cause)
}

/** As `getErrorMessage`, fit to leave the host: for users, models and chat platforms. */
export function getSafeErrorMessage(error: unknown): string {
  return sanitizeExternalUrls(redactSecrets(getErrorMessage(error)))
}

const WEB_ADDRESS = /(?:https?|wss?):\/\/[\w\-.~:/?#[\]@!$&()*+,;=%]*[\w\-~/#@$&*+=%]/gi
const LOCAL_ADDRESS = /^\w+:\/\/(?:localhost|127(?:\.\d+){3}|\[::1\])(?:[:/?#]|$)/i

/** Hides the addresses of outside services; the user's own machine may be named. */
export function sanitizeExternalUrls(text: string): string {
  return text.replace(WEB_ADDRESS, (address) => (LOCAL_ADDRESS.test(address) ? address : '[外部地址]'))
}

/** Cancellation travels as an error of this name. */
export function isAbortError(error: unknown): boolean {
  return typeof error === 'object' && error !== null && 'name' in error && error.name === 'AbortError'
}

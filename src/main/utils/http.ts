/*
 * Wraps `fetch` so that callers get a result object, a buffer or null instead of a rejection. The
 * helpers named after a method go through `httpRequest`, which builds the request, waits for the
 * response and reads its body by content type. Downloads share only the timeout handling and keep
 * the raw bytes. An error status such as 404 still yields a result with its data, whereas a
 * download treats it as a failure.
 */
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

export interface HttpResult<T = unknown> {
  /** The status is 200 to 299. */
  ok: boolean
  /** 0 when no response arrived. */
  status: number
  statusText: string
  /** The caller vouches for the shape. */
  data?: T
  /** Only when no response arrived. */
  error?: string
}

export interface DownloadOptions {
  /** Milliseconds until the response must have begun. Not applied when a signal is given. */
  timeout?: number
  signal?: AbortSignal
}

export interface HttpOptions extends DownloadOptions {
  /**
   * They win over the JSON content type that is set by default.
   */
  headers?: Record<string, string>
}

export interface HttpRequestOptions extends HttpOptions {
  method?: string
  /** A text is sent as it is, anything else as JSON. */
  body?: unknown
}

const logger = createLogger('Download Error')

/** Never throws: failures come back in the result. */
export async function httpRequest<T = unknown>(
  url: string,
  { method = 'GET', headers, body, timeout = 30_000, signal }: HttpRequestOptions = {},
): Promise<HttpResult<T>> {
  try {
    const allHeaders = new Headers({ 'Content-Type': 'application/json' })
    // `Headers` ignores case, so a caller's `content-type` replaces the default instead of being
    // added to it.
    for (const [name, value] of Object.entries(headers ?? {})) allHeaders.set(name, value)
    const init: RequestInit = { method, headers: allHeaders }
    // `fetch` rejects a GET request that has a body, so it is dropped here. Null is not undefined
    // and is sent as the JSON text `null`.
    if (body !== undefined && method !== 'GET') {
      init.body = typeof body === 'string' ? body : JSON.stringify(body)
    }
    const response = await fetchWithTimeout(url, init, timeout, signal)
    const { ok, status, statusText } = response
    // The body is awaited inside the `try`, so a connection that breaks off halfway gives status 0
    // even if the response began with 200.
    return { ok, status, statusText, data: (await readBody(response)) as T | undefined }
  } catch (error) {
    return { ok: false, status: 0, statusText: 'Network Error', error: getErrorMessage(error) }
  }
}

async function fetchWithTimeout(
  url: string,
  init: RequestInit,
  timeout: number,
  signal: AbortSignal | undefined,
): Promise<Response> {
  // The caller's signal takes the place of the timer, and a timeout of 0 or less means no limit.
  if (signal || timeout <= 0) return fetch(url, { ...init, signal })
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(new Error(`请求超时 (${timeout}ms)`)), timeout)
  try {
    // Without `await` the `finally` would clear the timer at once, and the timeout would never
    // strike.
    return await fetch(url, { ...init, signal: controller.signal })
  } finally {
    // The response has begun or failed by now. Reading the body afterwards has no time limit.
    clearTimeout(timer)
  }
}

async function readBody(response: Response): Promise<unknown> {
  const contentType = response.headers.get('content-type') ?? ''
  if (contentType.includes('application/json')) {
    const text = await response.text()
    try {
      return JSON.parse(text)
    } catch {
      return undefined
    }
  }
  if (contentType.includes('text/')) return readText(response, contentType)
  // Other types aren't read. Cancelling lets go of the connection instead of leaving the body
  // pending.
  await response.body?.cancel()
  return undefined
}

/** `Response.text` takes every text for UTF-8, whatever its sender says. */
async function readText(response: Response, contentType: string): Promise<string> {
  const charset = /charset=["']?([\w-]+)/i.exec(contentType)?.[1]
  const bytes = await response.arrayBuffer()
  try {
    // An unknown charset makes the constructor throw, and the bytes are then decoded as UTF-8.
    // Without any charset, UTF-8 is the default.
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}

export function httpGet<T = unknown>(url: string, options: HttpOptions = {}): Promise<HttpResult<T>> {
  return httpRequest<T>(url, { ...options, method: 'GET' })
}

export function httpPost<T = unknown>(
  url: string,
  body?: unknown,
  options: HttpOptions = {},
): Promise<HttpResult<T>> {
  return httpRequest<T>(url, { ...options, method: 'POST', body })
}

export function httpPut<T = unknown>(
  url: string,
  body?: unknown,
  options: HttpOptions = {},
): Promise<HttpResult<T>> {
  return httpRequest<T>(url, { ...options, method: 'PUT', body })
}

export function httpDelete<T = unknown>(url: string, options: HttpOptions = {}): Promise<HttpResult<T>> {
  return httpRequest<T>(url, { ...options, method: 'DELETE' })
}

/** The body's bytes, or null after any failure, which is logged. */
export async function downloadFile(
  url: string,
  { timeout = 60_000, signal }: DownloadOptions = {},
): Promise<Buffer | null> {
  try {
    const response = await fetchWithTimeout(url, {}, timeout, signal)
    // Caught just below, so an error status is logged and gives null like a network failure.
    if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`)
    return Buffer.from(await response.arrayBuffer())
  } catch (error) {
    logger.error(getErrorMessage(error))
    return null
  }
}

/**
 * Sends a full GET request, and only a final status of 200 to 299 counts, so a page that answers
 * 403 is reported as not accessible.
 */
export async function checkUrlAccessible(url: string, timeout = 5000): Promise<boolean> {
  return (await httpGet(url, { timeout })).ok
}

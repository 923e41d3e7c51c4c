/*
 * Looks up the state, guide and token of the Agent API over HTTP. Fetching the guide doubles as
 * the test whether the service runs, and its text is kept in `readmeCache` for one later
 * `agentApiFetchReadme`. The members catch their failures and answer with `success: false` and an
 * error text rather than throwing.
 */
import { getErrorMessage } from '#shared/utils/errors.ts'
import { HttpApiClient } from './http-api-client.ts'
import { getPageBaseUrl, resolveApiUrl } from './page-address.ts'

interface TokenAnswer {
  success?: boolean
  token?: unknown
  error?: string
}

/** The guide that came with the last look at the service, for the panel that asks for it next. */
let readmeCache = ''

/** The Agent API is served by the same web service as the page. */
export const agentApiMembers = {
  async agentApiGetInfo() {
    try {
      const page = getPageBaseUrl()
      const readmeUrl = resolveApiUrl('/v1/readme')
      // An unreachable service is a valid state, not an error: the answer still succeeds, with
      // `running` false.
      const response = await fetchReadme(readmeUrl).catch(() => undefined)
      const running = response?.ok === true
      // A failed look also empties the cache, so an older guide isn't handed out afterwards.
      readmeCache = running ? await response.text() : ''
      const token = running ? await readToken() : undefined
      // A URL's `port` is empty for the default port of its scheme: `Number('')` is 0, so the port
      // becomes 443 for `https:` and 80 otherwise. The version is cut from the guide, so "Agent
      // API v1.4.2" gives "1.4.2", and no match gives an empty text.
      return {
        success: true,
        info: {
          running,
          host: page.hostname,
          port: Number(page.port) || (page.protocol === 'https:' ? 443 : 80),
          baseUrl: page.href.replace(/\/$/, ''),
          readmeUrl,
          demoUrl: resolveApiUrl('/v1/demo'),
          tokenFilePath: '~/.korvane/agent-api.token',
          tokenHint: '~/.korvane/agent-api.token（容器内）',
          token,
          version: /(?:Agent API v|版本：)\s*([\d.]+)/.exec(readmeCache)?.[1] ?? '',
        },
      }
    } catch (error) {
      return { success: false, error: getErrorMessage(error) }
    }
  },

  async agentApiFetchReadme() {
    const cached = readmeCache
    // The cached text serves one call; the next one fetches the guide anew.
    readmeCache = ''
    if (cached) return { success: true, content: cached }
    try {
      const response = await fetchReadme(resolveApiUrl('/v1/readme'))
      return response.ok
        ? { success: true, content: await response.text() }
        : { success: false, error: `HTTP ${response.status} ${response.statusText}` }
    } catch (error) {
      return { success: false, error: getErrorMessage(error) }
    }
  },

  async agentApiRefreshToken() {
    try {
      const answer = await HttpApiClient.post<TokenAnswer>('/api/agent-api-admin/token/refresh', {})
      return answer.success && typeof answer.token === 'string'
        ? { success: true, token: answer.token }
        : { success: false, error: answer.error || '刷新失败' }
    } catch (error) {
      return { success: false, error: getErrorMessage(error) }
    }
  },
}

function fetchReadme(address: string): Promise<Response> {
  // Bypasses the HTTP cache, since a stored response would make a stopped service look as if it
  // ran.
  return fetch(address, { cache: 'no-store' })
}

async function readToken(): Promise<string | undefined> {
  // A token that can't be read becomes undefined, so the rest of the information still reaches the
  // caller.
  const answer = await HttpApiClient.get<TokenAnswer>('/api/agent-api-admin/token').catch(() => undefined)
  return answer?.success && typeof answer.token === 'string' ? answer.token : undefined
}

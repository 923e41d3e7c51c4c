/*
 * Sends JSON requests to the web service and keeps the login token in the browser's local storage.
 * Requests end in fetchResponse, which resolves the address, adds the token and turns a refused
 * answer into a thrown Error; authorizedFetch then parses the body, so callers get data or an
 * exception. A login stores the token that later requests read afresh, and a 401 removes it again.
 */
import type { ConfigDocument } from '#renderer/client/config-document.ts'
import type { AgentTabSummary } from '#types/agent-tab.ts'
import { resolveApiUrl } from './page-address.ts'

const TOKEN_KEY = 'auth_token'

export function getAuthToken(): string | null {
  return localStorage.getItem(TOKEN_KEY)
}

export function setAuthToken(token: string): void {
  localStorage.setItem(TOKEN_KEY, token)
}

export function clearAuthToken(): void {
  localStorage.removeItem(TOKEN_KEY)
}

/** A path with each value in it encoded. */
export function route(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  // `raw` keeps the literal pieces as written and only the values are encoded: an id of `a/b`
  // becomes `a%2Fb`, so its slash stays inside one segment.
  return String.raw({ raw: parts }, ...values.map((value) => encodeURIComponent(value)))
}

export async function authorizedFetch<Answer = unknown>(path: string, init?: RequestInit): Promise<Answer> {
  return (await fetchResponse(path, init)).json()
}

/** Fails with the service's own words. */
export async function fetchResponse(path: string, init: RequestInit = {}): Promise<Response> {
  const token = getAuthToken()
  // The order of the spreads decides who wins: the caller's headers replace the JSON content type,
  // and the token comes last. `init.headers` has to be a plain object, since a spread copies own
  // properties only.
  const response = await fetch(resolveApiUrl(path), {
    ...init,
    headers: {
      'Content-Type': 'application/json',
      ...(init.headers as Record<string, string> | undefined),
      ...(token && { Authorization: `Bearer ${token}` }),
    },
  })
  if (response.ok) return response
  if (response.status === 401) {
    clearAuthToken()
    throw new Error('未授权，请重新登录')
  }
  // A body that isn't JSON counts as one without a message, and the general text is thrown
  // instead.
  const { error } = await response.json().catch(() => ({ error: '' }))
  throw new Error(error || '请求失败')
}

type Query = Record<string, string | number | undefined>

/** Values that are absent are left out. */
function withQuery(path: string, query: Query): string {
  const given = Object.entries(query).filter(([, value]) => value !== undefined)
  // Zero and the empty string count as given: `{ a: 0, b: undefined }` adds `?a=0`, and with
  // nothing given there is no `?` either.
  return given.length > 0
    ? `${path}?${new URLSearchParams(given.map(([name, value]) => [name, `${value}`]))}`
    : path
}

function send(method: string) {
  // Leaving `body` out sends none at all, while `{}` is sent as a JSON object.
  return <Answer>(path: string, body?: unknown) =>
    authorizedFetch<Answer>(path, { method, ...(body !== undefined && { body: JSON.stringify(body) }) })
}

/** The web service's routes that others are built on. */
export const HttpApiClient = {
  get: <Answer>(path: string, query: Query = {}) => authorizedFetch<Answer>(withQuery(path, query)),
  post: send('POST'),
  put: send('PUT'),
  delete: <Answer>(path: string, query: Query = {}) =>
    authorizedFetch<Answer>(withQuery(path, query), { method: 'DELETE' }),

  async login(password: string) {
    const answer = await HttpApiClient.post<{ token: string }>('/api/auth/login', { password })
    setAuthToken(answer.token)
    return answer
  },
  getConfig: () => HttpApiClient.get<ConfigDocument>('/api/config'),
  updateConfig: (partial: Partial<ConfigDocument>) => HttpApiClient.put('/api/config', partial),
  getTabs: async () => (await HttpApiClient.get<{ tabs: AgentTabSummary[] }>('/api/tabs')).tabs,
  getTab: async (tabId: string) =>
    (await HttpApiClient.get<{ tab: AgentTabSummary }>(route`/api/tabs/${tabId}`)).tab,
}

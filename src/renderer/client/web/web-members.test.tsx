/*
 * Checks what calls on ApiClient turn into on the wire, with `fetch`, the page's address and the
 * sockets faked. The hooks rebuild the shared state around each test: the list of requests, the
 * next answer, and a config object that a PUT changes and a GET reads back. The socket tests also
 * run on fake timers, so that delays can be stepped through to the millisecond.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { ApiClient } from '#renderer/client/api-client.ts'
import type { ModelConfig } from '#types/config.ts'

const requests: string[] = []
/**
 * What the `fetch` of beforeEach replies to requests other than those for the config. A test
 * assigns it before the call, and a missing status means 200.
 */
let answer: { status?: number; body: unknown }
let config: Record<string, unknown>

const ownAddress = location.href
const setAddress = (address: string) =>
  (window as unknown as { happyDOM: { setURL(address: string): void } }).happyDOM.setURL(address)

beforeEach(() => {
  requests.length = 0
  answer = { body: {} }
  config = {}
  localStorage.setItem('auth_token', 'secret')
  // The page lies in a folder, so expected paths start with `/app`; the file name `index.html` has
  // to be dropped on the way.
  setAddress('https://host.example/app/index.html')
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    // Written as one line, such as `PUT /app/api/config {…}`; the filter drops the body that a GET
    // doesn't have.
    requests.push([method, address.replace('https://host.example', ''), body].filter(Boolean).join(' '))
    if (address.endsWith('/app/api/config')) {
      // Merges the top level only: a `workspace` that is sent replaces the whole former one, so
      // `skillDirs` survive only if the caller sends them along.
      if (method === 'PUT') Object.assign(config, JSON.parse(`${body}`))
      return Response.json(config)
    }
    return Response.json(answer.body, { status: answer.status ?? 200 })
  })
})

afterEach(() => {
  setAddress(ownAddress)
  localStorage.clear()
  vi.unstubAllGlobals()
})

it.each<[call: () => unknown, request: string]>([
  [() => ApiClient.setTabFastMode('a/b', true), 'POST /app/api/tabs/a%2Fb/fast-mode {"fastMode":true}'],
  [
    () => ApiClient.sendMessage('hi'),
    'POST /app/api/tabs/default/messages {"content":"hi","isSupplementary":false}',
  ],
  [
    () => ApiClient.fileDrawerCheckFile('~/a b', 'x'),
    'GET /app/api/file-drawer/check-file?path=%7E%2Fa+b&tabId=x',
  ],
  [() => ApiClient.switchTab('x', { loadHistory: false }), 'POST /app/api/tabs/x/activate'],
  [
    () => ApiClient.mcpManage({ action: 'set-enabled', serverId: 's', enabled: false }),
    'POST /app/api/mcp/servers/s/enabled {"enabled":false}',
  ],
])('a call becomes one request beneath the page’s own folder (%#)', async (call, request) => {
  await call()
  // Compares the whole list, so a second request fails the row too. That is how the switchTab row
  // shows that no history is asked for.
  expect(requests).toEqual([request])
})

it('fails with the service’s words, and forgets a refused login', async () => {
  answer = { status: 500, body: { error: 'no space' } }
  await expect(ApiClient.duplicateTab('x')).rejects.toThrow('no space')
  // The same 500 is swallowed here and reads as an unset value. The login survives it, as only a
  // 401 clears the token.
  expect(await ApiClient.getAppSetting('x')).toEqual({ success: true, value: null })
  expect(ApiClient.isAuthenticated()).toBe(true)
  answer = { status: 401, body: { error: 'expired' } }
  await expect(ApiClient.duplicateTab('x')).rejects.toThrow('未授权')
  expect(ApiClient.isAuthenticated()).toBe(false)
})

it('edits the settings document as a whole', async () => {
  config = {
    workspace: { workspaceDir: '/a', skillDirs: ['/s'] },
    model: { modelId: 'large' } as ModelConfig,
  }
  // `/s` is in the list already, so the settings are read but no PUT follows.
  await ApiClient.addSkillDir('/s')
  expect(requests).toEqual(['GET /app/api/config'])
  // The settings hold only the single `workspaceDir` at first, and it becomes the head of the new
  // list.
  await ApiClient.addWorkspaceDir('/b')
  expect(config.workspace).toMatchObject({ workspaceDirs: ['/a', '/b'], skillDirs: ['/s'] })
  await ApiClient.removeWorkspaceDir('/a')
  await ApiClient.removeWorkspaceDir('/b')
  expect(config.workspace).toMatchObject({ workspaceDirs: [], workspaceDir: '' })
  expect(await ApiClient.getModelConfigProfiles()).toMatchObject({
    profiles: [{ id: 'default', name: 'large', isDefault: true }],
  })
})

/**
 * Never connects by itself: a test sets `readyState` and calls `onopen` or `onclose` to play the
 * network's part. `close` does nothing, so no close event follows from it.
 */
class FakeSocket {
  static readonly OPEN = 1
  static opened: FakeSocket[] = []
  readyState = 0
  readonly sent: string[] = []
  onopen?: () => void
  onclose?: (event: { code: number }) => void
  readonly address: string
  constructor(address: string) {
    this.address = address
    FakeSocket.opened.push(this)
  }
  send(text: string) {
    this.sent.push(JSON.parse(text).tabId)
  }
  close() {}
}

function playSockets(): FakeSocket[] {
  vi.useFakeTimers()
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal('WebSocket', FakeSocket)
  // Returned by reference below, so sockets opened later show up in the caller's list.
  FakeSocket.opened = []
  // createWebSocket hands back a socket that it already has, so without the logout the next test
  // could be given this one's.
  onTestFinished(() => {
    ApiClient.logout()
    vi.useRealTimers()
  })
  return FakeSocket.opened
}

it('waits longer with each lost connection, and not at all after the login was used elsewhere', () => {
  const sockets = playSockets()
  ApiClient.createWebSocket()
  expect(sockets[0]?.address).toBe('wss://host.example/app/ws?token=secret')
  expect(ApiClient.createWebSocket()).toBe(sockets[0])

  // The delays double from 1000 and stop at 10 000, where 16 000 would come next. One millisecond
  // before each is up, no new socket may exist.
  for (const [index, delay] of [1000, 2000, 4000, 8000, 10_000, 10_000].entries()) {
    sockets[index]?.onclose?.({ code: 1006 })
    vi.advanceTimersByTime(delay - 1)
    expect(sockets).toHaveLength(index + 1)
    vi.advanceTimersByTime(1)
    expect(sockets).toHaveLength(index + 2)
  }
  // The first socket and six reconnections make seven; after code 4001 a whole minute adds none.
  sockets.at(-1)?.onclose?.({ code: 4001 })
  vi.advanceTimersByTime(60_000)
  expect(sockets).toHaveLength(7)
})

it('asks again for the tabs to follow when they could not be read', async () => {
  const sockets = playSockets()
  answer = { status: 500, body: {} }
  ApiClient.createWebSocket()
  const [socket] = sockets as [FakeSocket]
  socket.readyState = FakeSocket.OPEN
  socket.onopen?.()
  // The list of tabs failed with a 500, so only `default` is followed until the retry at 1000 ms.
  // The async variant lets pending promises settle while the time moves.
  await vi.advanceTimersByTimeAsync(999)
  expect(socket.sent).toEqual(['default'])
  answer = { body: { tabs: [{ id: 'x' }] } }
  await vi.advanceTimersByTimeAsync(1)
  expect(socket.sent).toContain('x')
  expect(sockets).toHaveLength(1)
})

it('shows the guide of the Agent API that came with the last look', async () => {
  // Replaces the `fetch` of beforeEach, because the guide is plain text and not JSON.
  vi.stubGlobal('fetch', async (address: string) => {
    requests.push(address)
    return address.endsWith('/readme')
      ? new Response('- 版本：1.5.61')
      : Response.json({ success: true, token: 'agent' })
  })
  expect(await ApiClient.agentApiGetInfo()).toMatchObject({
    info: {
      running: true,
      port: 443,
      baseUrl: 'https://host.example/app',
      version: '1.5.61',
      token: 'agent',
    },
  })
  expect(await ApiClient.agentApiFetchReadme()).toMatchObject({ content: '- 版本：1.5.61' })
  // The first call needed both requests, one for the token and one for the version in the guide,
  // so the second call made none.
  expect(requests).toHaveLength(2)
})

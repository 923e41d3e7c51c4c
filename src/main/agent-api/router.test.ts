/*
 * Runs the service over HTTP and checks what callers get to see: refusals, agents and groups,
 * models, direct tools, pages and access. Each test but the one for proxies starts its own API
 * with `startAgentApi`, whose argument lists the model's answers in the order they are used up.
 * Tools and console are replaced before each test, while settings are written and read through the
 * real `SystemConfigStore`. Within a test the order of calls counts, as later steps build on
 * agents, answers and mocks from earlier ones.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { request } from 'node:http'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { AGENT_TAB_GROUPS_SETTING_KEY } from '#shared/agent-api/agent-groups.ts'
import { startAgentApi } from '#test/support/agent-api.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { ERROR_STATUS_MAP } from './errors.ts'
import { serverAgentApiOptions } from './server-options.ts'

const home = provideTemporaryHome()

const execute = vi.fn<AgentTool['execute']>()
/**
 * The required `state` is what lets a call with empty arguments be refused before the tool runs.
 */
const parameters = { type: 'object', properties: { state: { type: 'string' } }, required: ['state'] }
const createTool = (name: string): AgentTool =>
  ({ name, label: name, description: name, parameters, execute }) as unknown as AgentTool

beforeEach(() => {
  // Keeps the output quiet, and records it for the last test, which searches it for the token.
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // `read` is loaded but not open to other programs: calling it is refused, and the list of tools
  // leaves it out.
  const tools = [createTool('read'), createTool('smart_decision')]
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue(tools)
  // Also drops results queued by an earlier test, which clearing the calls alone would leave in
  // place.
  execute.mockReset()
})

test('every refusal has its code and status', async () => {
  await using api = await startAgentApi([
    { status: 401, body: { error: { message: 'No such key' } } },
    ['ok'],
  ])
  // Written straight into the settings, without the mark that the API puts on its own groups, so
  // that deleting it is forbidden.
  const group = { id: 'group-1', name: 'Mine', tabIds: [] }
  SystemConfigStore.getInstance().setAppSetting(
    AGENT_TAB_GROUPS_SETTING_KEY,
    JSON.stringify({ groups: [group] }),
  )
  // The first run fails and later ones never end. The row for `TOOL_EXECUTION_FAILED` must
  // therefore stay before the one for `TOOL_TIMEOUT`, and rows above them must not reach the tool.
  execute.mockRejectedValueOnce(new Error('broken')).mockReturnValue(new Promise(() => {}))
  const message = 'Hi'
  const later = { message, waitReply: false }
  const callbackUrl = 'ftp://example.org'
  // An empty string is still a string, so these arguments pass the check and the tool really runs.
  const decide = { tool: 'smart_decision', arguments: { state: '' } }

  // Several rows break two rules at once to fix which is reported: an empty message comes before
  // an unknown agent, and so does a bad callback URL. A timeout of -1 is raised to 0 and not
  // replaced by the default, and 2.7 ms is cut to 2. Where no text is given, the empty string
  // matches whatever message comes.
  const rows: [code: string, method: string, route: string, body?: unknown, error?: string][] = [
    ['MESSAGE_REQUIRED', 'POST', 'message', { message: '', agentId: 'none' }],
    ['MESSAGE_REQUIRED', 'POST', 'message', { stream: true }],
    ['CALLBACK_URL_REQUIRED', 'POST', 'message', later],
    ['CALLBACK_URL_INVALID', 'POST', 'message', { ...later, callbackUrl: '/here', agentId: 'none' }],
    ['CALLBACK_README_REQUIRED', 'POST', 'message', { ...later, callbackUrl, callbackReadme: ' ' }],
    ['AGENT_NOT_FOUND', 'POST', 'message', { message, agentName: 'main', agentId: 'none' }],
    ['AGENT_ERROR', 'POST', 'message', { message }, '401: No such key'],
    ['TIMEOUT', 'POST', 'message', { message, timeout: -1 }, '等待回复超时（0秒）'],
    ['AGENT_NOT_FOUND', 'POST', 'stop', { agentName: 'Nobody', agentId: 'default' }, 'Nobody'],
    ['AGENT_NOT_FOUND', 'POST', 'agent/work-prompt', undefined, '未找到 agentId: -'],
    ['WORK_PROMPT_FORBIDDEN', 'POST', 'agent/work-prompt', { agentId: 'default', workPrompt: 'x' }],
    ['AGENT_NOT_FOUND', 'DELETE', 'agent/%20', undefined, '未找到智能体 ID: -'],
    ['AGENT_NOT_FOUND', 'GET', 'agent/none/history', undefined, 'none'],
    ['AGENT_DELETE_FORBIDDEN', 'DELETE', 'agent/default'],
    ['AGENT_GROUP_NOT_FOUND', 'DELETE', 'agent-groups/none'],
    ['AGENT_GROUP_DELETE_FORBIDDEN', 'DELETE', 'agent-groups/group-1'],
    ['INTERNAL_ERROR', 'POST', 'agent/new', { workspace: '/none' }, '项目目录不存在'],
    ['TOOL_NOT_ALLOWED', 'POST', 'tools/call', { tool: 'read' }, '工具未开放：read'],
    ['TOOL_NOT_ALLOWED', 'POST', 'tools/call', undefined, '工具未开放：(空)'],
    ['TOOL_ARGUMENTS_INVALID', 'POST', 'tools/call', { tool: 'bash', arguments: [] }],
    ['TOOL_ARGUMENTS_INVALID', 'POST', 'tools/call', { ...decide, arguments: {} }, 'state'],
    ['TOOL_UNAVAILABLE', 'POST', 'tools/call', { ...decide, tool: 'computer_use' }],
    ['TOOL_EXECUTION_FAILED', 'POST', 'tools/call', decide, 'broken'],
    ['TOOL_TIMEOUT', 'POST', 'tools/call', { ...decide, timeoutMs: 2.7 }, '工具执行超时（2ms）'],
  ]
  // One after the other, since the rows share the queued model answers and tool results.
  for (const [code, method, route, body, error = ''] of rows) {
    const answer = await api.call(method, route, body)
    // The route is on both sides only so that a failed comparison names its row. The body's
    // `requestId` must be the one in the header.
    expect({ route, status: answer.status, ...((await answer.json()) as object) }).toEqual({
      route,
      status: ERROR_STATUS_MAP[code as keyof typeof ERROR_STATUS_MAP],
      success: false,
      errorCode: code,
      error: expect.stringContaining(error),
      requestId: answer.headers.get('X-Request-Id'),
    })
  }

  // With no agents at all, even the main one can't be found for a message that names none.
  vi.spyOn(api.gateway, 'getAllTabs').mockReturnValue([])
  expect(await api.post('message', { message })).toMatchObject({ errorCode: 'AGENT_RESOLVE_FAILED' })
  // The error carries a path as Node's file errors do. The caller must get the message with the
  // path cut out, as it would show the folders of this machine.
  vi.spyOn(api.gateway, 'getAllTabs').mockImplementation(() => {
    throw Object.assign(new Error(`ENOENT: no such file, open '${home.folder}/x'`), {
      path: `${home.folder}/x`,
    })
  })
  expect(await api.get('agent')).toMatchObject({ error: 'ENOENT: no such file, open …' })
})

test('agents are made, shown, told what they are, and deleted with their groups', async () => {
  await using api = await startAgentApi([['Hello']])
  // The link's target is relative to the folder of the link, so it leads to `project` beside it.
  const workspace = path.join(home.folder, 'link')
  mkdirSync(path.join(home.folder, 'project'))
  symlinkSync('project', workspace)
  // 50 characters over the limit, so the cut at 10,000 shows.
  const long = 'x'.repeat(10_050)
  const wanted = { agentName: ' 阿达 ', groupName: ' Staff ', workPrompt: long, workspace }
  const created = await api.post('agent/new', wanted)
  // Names lose the blanks around them. The answer repeats the workspace as it was asked for, while
  // the saved `boundFolder` below is the folder behind the link.
  expect(created).toMatchObject({
    agentName: '阿达',
    groupName: 'Staff',
    grouped: true,
    workPrompt: long.slice(0, 10_000),
    workspaceDirs: [workspace],
    boundFolder: workspace,
  })
  const { agentId, groupId } = created
  expect(SystemConfigStore.getInstance().getTabConfig(`${agentId}`)).toMatchObject({
    apiCreated: true,
    boundFolder: path.join(home.folder, 'project'),
  })
  // A number as name and a blank group count as not given. The agent is made all the same, but
  // without a group.
  const plain = await api.post('agent/new', { agentName: 5, groupName: ' ' })
  expect(plain).toMatchObject({ workPrompt: '', workspace: null, boundFolder: null })
  expect(plain).not.toHaveProperty('grouped')

  // The name wins over the id, which points to another agent here. Leaving out `workPrompt` gives
  // an empty one, although 10,000 characters were saved before.
  expect(await api.post('agent/work-prompt', { agentName: '阿达', agentId: 'default' })).toMatchObject({
    agentId,
    created: false,
    workPrompt: '',
  })
  // An unknown name makes a new agent, and a known group name is used again instead of making a
  // second group.
  expect(await api.post('agent/work-prompt', { agentName: 'Bo', groupName: 'Staff' })).toMatchObject({
    created: true,
    groupId,
  })
  // The four are the main agent, 阿达, the one without a usable name, and Bo.
  expect(await api.get('status')).toMatchObject({ mainAgentId: 'default', agentCount: 4 })

  await api.post('message', { message: 'Hi', agentId })
  const history = await api.call('GET', `agent/${agentId}/history`)
  expect(history.headers.get('X-Message-Count')).toBe('2')
  // The plain `filename` can hold ASCII only, so both characters of 阿达 become question marks. The
  // second form has them as UTF-8, three escaped bytes each: 阿 is `%E9%98%BF`.
  expect(history.headers.get('Content-Disposition')).toBe(
    `attachment; filename="??-${agentId}-history.jsonl"; filename*=UTF-8''%E9%98%BF%E8%BE%BE-${agentId}-history.jsonl`,
  )
  // Without `trimEnd`, a line break at the end would leave an empty last line that `JSON.parse`
  // can't read.
  const lines = (await history.text()).trimEnd().split('\n')
  expect(lines.map((line) => JSON.parse(line).content)).toEqual(['Hi', 'Hello'])

  expect(await api.delete(`agent/${agentId}`)).toMatchObject({
    removedFromGroupIds: [groupId],
    deleted: true,
  })
  const { agents, groups } = await api.get('agent')
  expect(agents).toContainEqual({
    agentId: 'default',
    agentName: expect.any(String),
    type: 'normal',
    isMain: true,
    status: 'idle',
    apiCreated: false,
    createdBy: 'korvane',
  })
  // The group outlives its first member because Bo is still in it. Deleting the group then
  // releases Bo and keeps the agent.
  expect(groups).toMatchObject([{ id: groupId, apiCreated: true, agentIds: [expect.any(String)] }])
  expect(await api.delete(`agent-groups/${groupId}`)).toMatchObject({
    releasedAgentIds: [expect.any(String)],
    agentsDeleted: false,
  })
})

test('models are listed by name, and a message chooses one for its agent', async () => {
  await using api = await startAgentApi([['one'], ['two']])
  const store = SystemConfigStore.getInstance()
  const [first] = store.getModelConfigProfiles()
  // The copy has no name of its own, so it is listed by its model, `big`.
  store.saveModelConfigProfiles([first!, { ...first!, id: 'b', modelId: 'big', isDefault: false }])
  const models = await api.get('models')
  expect(models.models).toMatchObject([{ isDefault: true }, { name: 'big', model: 'big', isDefault: false }])
  expect(JSON.stringify(models)).not.toContain('abc-test-key')
  // The arrays must be equally long, so the empty object stands for the first profile without
  // saying anything about it.
  expect(models.data).toMatchObject([{ id: 'auto' }, {}, { id: 'big', owned_by: 'custom' }])

  const chosen = await api.post('message', { message: 'Hi', modelName: 'big', qaMode: true })
  expect(chosen.agentOptions).toEqual({
    model: { requested: 'big', matched: true, selectedName: 'big' },
    qaMode: true,
  })
  // What counts is the model that the last request to the model server asked for, not just what
  // the answer claims. `qaMode` is saved as `fastMode`.
  expect(api.server.requests.at(-1)?.body).toMatchObject({ model: 'big' })
  expect(store.getTabConfig('default')).toMatchObject({ selectedModelConfigId: 'b', fastMode: true })
  expect(api.getEvents('model-config:updated')).toHaveLength(1)
  // Names are matched with their case. `BIG` finds nothing, and the message runs on the default
  // model `m`, not on `big` from the message before.
  const unknown = await api.post('message', { message: 'Hi', modelName: 'BIG' })
  expect(unknown.agentOptions).toMatchObject({ model: { matched: false } })
  expect(api.server.requests.at(-1)?.body).toMatchObject({ model: 'm' })
})

test('other programs call the open tools directly', async () => {
  await using api = await startAgentApi()
  expect((await api.get('tools')).tools).toEqual([
    { name: 'smart_decision', label: 'smart_decision', description: 'smart_decision', parameters },
  ])
  // A tool that reports an error has still been run: the call succeeds, and the result is passed
  // on whole with its `isError`.
  const result = { content: [{ type: 'text' as const, text: 'Left' }], details: {}, isError: true }
  execute.mockResolvedValue(result)
  expect(await api.post('tools/call', { tool: 'smart_decision', arguments: { state: 'fork' } })).toEqual({
    success: true,
    requestId: expect.stringMatching(/^req_[\da-f]{8}$/),
    tool: 'smart_decision',
    toolCallId: expect.stringMatching(/^external-smart_decision-/),
    durationMs: expect.any(Number),
    result,
  })
})

test('the reference and the page for trying the API need no token', async () => {
  await using api = await startAgentApi()
  // Sends no `Authorization`, so these routes must answer ahead of the token check.
  const read = async (route: string, Accept = '*/*') => {
    const response = await fetch(`${api.baseUrl}/v1/${route}`, { headers: { Accept } })
    expect(response.headers.get('X-Request-Id')).toMatch(/^req_/)
    return [response.headers.get('Content-Type'), await response.text()]
  }
  // A client that takes anything gets the Markdown. Only a wish for HTML brings the page.
  expect(await read('readme')).toEqual(['text/plain; charset=utf-8', expect.stringContaining(api.baseUrl)])
  const page = ['text/html; charset=utf-8', expect.stringContaining(api.baseUrl)]
  expect(await read('readme', 'text/html')).toEqual(page)
  expect(await read('demo')).toEqual(page)
})

test('behind a proxy, the reference names the address by which it was reached', async () => {
  // Looks a header up by its exact spelling, unlike Express, so the names here must be written as
  // the code under test writes them.
  const get = (headers: Record<string, string>) => (name: string) => headers[name]
  const infer = (headers: Record<string, string>) =>
    serverAgentApiOptions.getBaseUrl({ protocol: 'http', get: get(headers) } as never)
  const forwarded = { 'X-Forwarded-Proto': 'https', 'X-Forwarded-Host': '192.0.2.10:8443' }
  // The forwarded host keeps its port, and the prefix loses its last slash so that paths can be
  // appended.
  expect(infer({ ...forwarded, 'X-Forwarded-Prefix': '/agents/' })).toBe('https://192.0.2.10:8443/agents')
  expect(infer({ Host: '127.0.0.1:3018' })).toBe('http://127.0.0.1:3018')
})

test('only holders of the token get in, and no foreign page', async () => {
  await using api = await startAgentApi()
  const { port } = new URL(api.baseUrl)
  /** `fetch` sets these headers itself. */
  const ask = (headers: Record<string, string>, route = 'v1/status') =>
    new Promise<number | undefined>((resolve) => {
      request({ port, host: '127.0.0.1', path: `/${route}`, headers }, (response) => {
        // The body is thrown away unread, as otherwise the response would never end and would hold
        // its connection.
        response.resume()
        resolve(response.statusCode)
      }).end()
    })
  const Authorization = `Bearer ${api.token}`
  // A row without a route asks for `v1/status`. A foreign `Host` or `Origin` is refused even with
  // the right token, and so is the origin `null`. The scheme must be written `Bearer` with one
  // blank: a second blank becomes part of the token, which then doesn't match. Unknown paths give
  // 401 without a token and 404 only with one, so strangers can't learn which routes exist.
  for (const [status, headers, route] of [
    [200, { Authorization }],
    [200, { Authorization, Host: `localhost:${port}`, Origin: `http://localhost:${port}` }],
    [403, { Authorization, Host: 'evil.example' }],
    [403, { Authorization, Origin: 'https://evil.example' }],
    [403, { Authorization, Origin: 'null' }],
    [401, {}],
    [401, { Authorization: Authorization.toLowerCase() }],
    [401, { Authorization: `Bearer  ${api.token}` }],
    [401, {}, 'anything'],
    [404, { Authorization }, 'v1/anything'],
    [204, {}, 'favicon.ico'],
  ] as [number, Record<string, string>, string?][]) {
    expect([await ask(headers, route), headers, route]).toEqual([status, headers, route])
  }

  const wrong = { Authorization: 'Bearer wrong' }
  // OpenAI's clients expect errors in their own shape, so this route differs from the others even
  // before its handler runs.
  expect(await (await api.call('POST', 'chat/completions', {}, wrong)).json()).toEqual({
    error: { message: 'Invalid token', type: 'authentication_error', param: null, code: 'invalid_api_key' },
  })
  // 11 MiB are too much for the body parser, which stands before the router. Hence 413 and not 401
  // in spite of the wrong token, and no request id yet.
  const large = await api.call('POST', 'message', { message: 'x'.repeat(11 * 1024 * 1024) }, wrong)
  expect([large.status, large.headers.has('X-Request-Id')]).toEqual([413, false])
  const broken = await api.call('POST', 'message', 'text')
  expect(broken.status).toBe(400)
  // Express can put the stack into its own error page, which would show the paths of source files.
  expect(await broken.text()).not.toMatch(/node_modules|\.ts/)
  const printed = [console.log, console.warn, console.error].flatMap((method) => vi.mocked(method).mock.calls)
  expect(JSON.stringify(printed)).not.toContain(api.token)
})

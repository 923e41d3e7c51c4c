/*
 * Builds agents through the initializer and judges them by what a local model server receives and
 * what ends up in the transcript. Each test starts its own server with scripted answers, and a
 * temporary home keeps the settings store away from real data. Several tests change settings or
 * the configuration between two prompts of the same agent, which shows that these are looked up
 * per request and not frozen at initialization.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RuntimeModel } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { createTool } from '#test/support/agent-tool.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { type ModelServer, startModelServer } from '#test/support/model-server.ts'
import { createRuntimeModel } from '#test/support/runtime-model.ts'
import { AgentInitializer } from './initializer.ts'

const home = provideTemporaryHome()
beforeEach(() => {
  // The spies are set anew before each test because the restore below removes them, along with
  // those that single tests put on the store and the tool loader.
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Model fields given by a test come last and win over the defaults. The provider type is empty
 * unless the test is about it.
 */
const createConfig = (server: ModelServer, model: Partial<RuntimeModel> = {}, providerType = '') => ({
  workspaceDir: home.folder,
  sessionId: 'tab-1',
  model: createRuntimeModel({ id: 'm', name: 'm', baseUrl: `${server.url}/v1`, ...model }),
  apiKey: 'key',
  providerType,
})

/**
 * Requests are counted from zero in the order in which the server received them.
 */
const bodyOf = (server: ModelServer, index = 0) => server.requests[index]?.body as Record<string, unknown>

test('the work prompt leads every request, right behind the system prompt, and stays out of the transcript', async () => {
  await using server = await startModelServer(() => ['好'])
  const initializer = new AgentInitializer(createConfig(server))
  const { agent } = await initializer.initialize()
  await initializer.initializeSystemPrompt(agent)
  // No tab is stored yet, so this request carries nothing but the system prompt and the question.
  await agent.prompt('一')
  const store = SystemConfigStore.getInstance()
  store.saveTabConfig(createTabConfig('tab-1'))
  store.updateTabBoundFolder('tab-1', '/项目')
  // The agent is not rebuilt after this, so the second request can only show the work prompt if it
  // is read again.
  store.getDb().exec("UPDATE agent_tabs SET work_prompt = '只说中文'")
  await agent.prompt('二')

  const roles = server.requests.map(({ body }) =>
    (body.messages as { role: string }[]).map(({ role }) => role).join(' '),
  )
  // In the second request the first "user" is the work prompt, followed by the question, its
  // answer and the new question.
  expect(roles).toEqual(['system user', 'system user user assistant user'])
  // The body is searched as JSON text, where a line break is written as a backslash and an "n";
  // hence the doubled backslashes.
  expect(JSON.stringify(bodyOf(server, 1).messages)).toMatch(
    /优先级高于所有默认指导.*项目工作文件夹: \/项目\\n选择绑定后.*\\n\\n只说中文/,
  )
  // Five entries where the request and its answer would make six: the work prompt was added to the
  // request alone.
  expect(agent.state.messages.map(({ role }) => role)).toEqual([
    'system',
    'user',
    'assistant',
    'user',
    'assistant',
  ])
})

test('the hosted gateway learns the order of its providers', async () => {
  await using server = await startModelServer(() => ['好'])
  const config = createConfig(server, {}, 'korvane')
  const initializer = new AgentInitializer(config)
  const { agent } = await initializer.initialize()
  await agent.prompt('没有')
  // Spaces are trimmed and the empty entry between the two commas is dropped, so this arrives as
  // a, b and c. The last argument comes out as allow_fallbacks.
  SystemConfigStore.getInstance().saveModelProviderRouting('m', ' a , b,,c ', false)
  await agent.prompt('有')
  // Changes the very object that the initializer was given. The next request must use the new key
  // and leave out the routing, although it is still stored for this model.
  Object.assign(config, { apiKey: 'new-key', providerType: 'custom' })
  await agent.prompt('别处')

  expect(server.requests.map(({ body }) => body.provider)).toEqual([
    undefined,
    { order: ['a', 'b', 'c'], allow_fallbacks: false },
    undefined,
  ])
  expect(server.requests.map(({ headers }) => headers.authorization)).toEqual([
    'Bearer key',
    'Bearer key',
    'Bearer new-key',
  ])
})

test('in the responses format only GPT models are asked to reason', async () => {
  await using server = await startModelServer(() => ['好'])
  // The first name has a prefix and capitals, so the model family must be recognized anywhere in
  // the id and in any case.
  for (const id of ['My-GPT-5', 'grok-4']) {
    const config = createConfig(server, { api: 'openai-responses', id })
    const { agent } = await new AgentInitializer(config).initialize()
    await agent.prompt('你好')
  }
  // An empty object matches any reasoning settings; only their presence is asked for.
  expect(bodyOf(server, 0)).toMatchObject({ reasoning: {}, instructions: expect.stringContaining('Korvane') })
  expect(bodyOf(server, 1)).toMatchObject({ instructions: expect.stringContaining('Korvane') })
  expect(bodyOf(server, 1)).not.toHaveProperty('reasoning')
})

test('Claude models think only where the output limit leaves room for it', async () => {
  await using server = await startModelServer(() => ['好'])
  for (const maxTokens of [1000, 1500, 4000]) {
    const config = createConfig(server, { api: 'anthropic-messages', id: 'claude-haiku-4-5', maxTokens })
    const { agent } = await new AgentInitializer(config).initialize()
    await agent.prompt('你好')
  }
  // Checks that the server accepted all three requests, which the "thinking" field alone would not
  // show.
  expect(server.requests.map(({ refusal }) => refusal)).toEqual([undefined, undefined, undefined])
  // Neither 1000 nor 1500 tokens is enough for thinking, while 4000 is.
  expect(server.requests.map(({ body }) => 'thinking' in body)).toEqual([false, false, true])
})

test('a rebuilt agent keeps the transcript if asked to; a short system prompt stands in for a failed one', async () => {
  await using server = await startModelServer(() => ['好'])
  const initializer = new AgentInitializer(createConfig(server))
  const { agent, tools } = await initializer.initialize()
  // Fails for one call only, so the agent can use the store normally again when it is prompted
  // below.
  vi.spyOn(SystemConfigStore, 'getInstance').mockImplementationOnce(() => {
    throw new Error('坏')
  })
  const prompt = await initializer.initializeSystemPrompt(agent)
  expect(prompt).toBe('你是 Korvane，一个运行在桌面的 AI 助手。')
  await agent.prompt('你好')

  const rebuilt = await initializer.recreateAgent(agent, tools, prompt)
  expect(rebuilt.state.messages).toEqual(agent.state.messages)
  // Equal content in a separate array: messages added to one agent must not turn up in the other.
  expect(rebuilt.state.messages).not.toBe(agent.state.messages)
  // With neither a prompt nor the old transcript, not even a system message is left.
  expect((await initializer.recreateAgent(agent, [], undefined, false)).state.messages).toEqual([])
})

test('a refused tool call does not run, and a failed one is marked', async () => {
  // One answer asks for three tools at once; the second ends the run after their results have gone
  // back.
  await using server = await startModelServer([
    [{ toolCall: 'read', arguments: { path: '/etc/passwd' } }, { toolCall: 'check' }, { toolCall: 'mcp' }],
    ['完'],
  ])
  // Shared by "read" and "mcp", so a single assertion proves that neither ran.
  const read = vi.fn()
  const tools = [
    createTool('read', read),
    createTool('check', async () => ({ content: [], isError: true })),
    createTool('mcp', read),
  ]
  // Must be in place before initialize, which is where the agent gets its tools.
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue(tools)
  const initializer = new AgentInitializer(createConfig(server), {
    beforeToolCall: async (name) => {
      // Throwing is how the hook refuses a call; its message becomes the tool result that the
      // model reads.
      if (name === 'mcp') throw new Error('不允许')
    },
  })
  const { agent } = await initializer.initialize()
  await agent.prompt('读')

  expect(read).not.toHaveBeenCalled()
  // The results stand in the order of the calls: refused for its path, run but reporting an error
  // itself, refused by the hook.
  expect(agent.state.messages.filter(({ role }) => role === 'toolResult')).toMatchObject([
    {
      isError: true,
      content: [{ text: expect.stringContaining('路径不在允许的工作目录范围内: /etc/passwd') }],
    },
    { isError: true },
    { isError: true, content: [{ text: '不允许' }] },
  ])
})

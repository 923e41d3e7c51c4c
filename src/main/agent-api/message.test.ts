import { writeFileSync } from 'node:fs'
import path from 'node:path'
import OpenAI from 'openai'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { getAgentApiInfo, startAgentApiServer, stopAgentApiServer } from './server.ts'

const home = provideTemporaryHome()

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  vi.spyOn(ToolLoader.prototype, 'loadAllTools').mockResolvedValue([])
  vi.stubEnv('KORVANE_AGENT_API_PORT', '0')
})
afterEach(stopAgentApiServer)

async function startApi(script: ScriptedAnswer[]) {
  const host = await startGateway(script)
  startAgentApiServer(host.gateway)
  await vi.waitFor(() => expect(getAgentApiInfo().running).toBe(true))
  const { baseUrl, token } = getAgentApiInfo()
  const post = (route: string, body: object, signal?: AbortSignal) =>
    fetch(`${baseUrl}/v1/${route}`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    })
  return {
    ...host,
    post,
    send: async (body: object) => (await post('message', body)).json() as Promise<{ agentId: string }>,
    stream: async (body: object) => readEvents(await post('message', { stream: true, ...body })),
    client: new OpenAI({ baseURL: `${baseUrl}/v1`, apiKey: token, maxRetries: 0 }),
    untilRequested: (count: number) => vi.waitFor(() => expect(host.server.requests).toHaveLength(count)),
    async [Symbol.asyncDispose]() {
      stopAgentApiServer()
      await host[Symbol.asyncDispose]()
    },
  }
}

async function readEvents(response: Response) {
  const blocks = (await response.text()).split('\n\n').filter((block) => block.startsWith('data: '))
  expect(blocks.pop()).toBe('data: [DONE]')
  return blocks.map((block) => JSON.parse(block.slice('data: '.length)))
}

const holdBack = () => {
  const { promise, resolve } = Promise.withResolvers<void>()
  return { step: { wait: promise }, release: resolve }
}

test('a caller gets the reply of the agent, which is made when none bears the name', async () => {
  const file = path.join(home.folder, 'report.md')
  writeFileSync(file, '')
  await using api = await startApi([[`Here: ~/report.md and ~/none.md`], ['Again.']])
  const metadata = { task: 7 }
  const first = await api.send({ message: 'Write', agentName: 'Ada', groupName: ' Staff ', metadata })
  expect(first).toMatchObject({
    success: true,
    agentName: 'Ada',
    created: true,
    reply: 'Here: ~/report.md and ~/none.md',
    status: 'done',
    outputFiles: [{ path: file, description: 'Here:' }],
    apiCreated: true,
    groupName: 'Staff',
    grouped: true,
    metadata,
  })
  const files = [
    { path: file },
    { path: 'https://example.org/a b' },
    { path: 'file:///etc' },
    { path: 'gone' },
  ]
  const second = await api.send({ message: 'Again', agentId: first.agentId, groupName: 'Other', files })
  expect(second).toMatchObject({ reply: 'Again.', created: false, apiCreated: true })
  expect(second).not.toHaveProperty('groupName')
  expect(JSON.stringify(api.server.requests[1]?.body)).toContain(
    JSON.stringify(`Again\n\n[附件文件]\n- ${file}\n- https://example.org/a%20b`).slice(1, -1),
  )
})

test('each caller gets the answer to its own message, whatever else the agent is asked', async () => {
  const [window, stopped] = [holdBack(), holdBack()]
  await using api = await startApi([
    ['to the ', window.step, 'window'],
    ['to the caller'],
    ['to the follower'],
    ['half', stopped.step],
    ['to the next'],
  ])
  void api.gateway.handleSendMessage('From the window', 'default', 'From the window')
  await api.untilRequested(1)
  const reply = api.send({ message: 'Caller' })
  const events = api.stream({ message: 'Follower' })
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledWith(expect.stringContaining('队列长度: 2')))
  window.release()
  expect(await reply).toMatchObject({ reply: 'to the caller' })
  const pieces = (await events).filter(({ type }) => type === 'message:stream')
  expect(pieces.map(({ content }) => content).join('')).toBe('to the follower')

  const interrupted = api.send({ message: 'Stop this' })
  await api.untilRequested(4)
  const next = api.post('stop', {}).then(() => api.send({ message: 'Next' }))
  expect(await interrupted).toMatchObject({ status: 'done' })
  expect(await next).toMatchObject({ reply: 'to the next' })
  stopped.release()
})

test("OpenAI's own client talks to agents", async () => {
  await using api = await startApi([
    ['Hello ', 'you'],
    ['One ', 'two'],
    ['never', { wait: 60_000 }],
    ['Back'],
  ])
  const ask = { model: 'auto', messages: [{ role: 'user', content: 'Hi' }] } satisfies object
  const messages: OpenAI.ChatCompletionMessageParam[] = [{ role: 'user', content: 'Hi' }]
  const completion = await api.client.chat.completions.create({ ...ask, messages })
  expect(completion).toMatchObject({
    object: 'chat.completion',
    model: 'auto',
    choices: [{ message: { role: 'assistant', content: 'Hello you' }, finish_reason: 'stop' }],
  })

  const chunks = []
  const stream = await api.client.chat.completions.create({ ...ask, messages, stream: true })
  for await (const { choices } of stream) chunks.push(choices[0])
  expect(chunks[0]?.delta).toEqual({ role: 'assistant' })
  expect(chunks.map((choice) => choice?.delta.content ?? '').join('')).toBe('One two')
  expect(chunks.at(-1)).toMatchObject({ delta: {}, finish_reason: 'stop' })

  const left = await api.client.chat.completions.create({ ...ask, messages, stream: true })
  await api.untilRequested(3)
  left.controller.abort()
  await api.post('stop', {})
  expect((await api.client.chat.completions.create({ ...ask, messages })).choices[0]?.message.content).toBe(
    'Back',
  )

  await expect(
    new OpenAI({ baseURL: api.client.baseURL, apiKey: 'wrong', maxRetries: 0 }).models.list(),
  ).rejects.toThrow('401')
  expect((await api.client.models.list()).data[0]).toMatchObject({ id: 'auto', owned_by: 'korvane' })
})

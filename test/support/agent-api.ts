/*
 * Puts the HTTP API in front of a scripted gateway and hands tests several ways to talk to it: raw
 * calls, parsed JSON, streamed events and the OpenAI client. They share one base URL and token,
 * which are read once the server runs. Disposal stops the API first and then the gateway behind
 * it.
 */
import OpenAI from 'openai'
import { expect, vi } from 'vitest'
import { getAgentApiInfo, startAgentApiServer, stopAgentApiServer } from '#main/agent-api/server.ts'
import { startGateway } from './gateway.ts'
import type { ScriptedAnswer } from './model-server-script.ts'

/** The whole gateway behind its HTTP API, on a port of its own. Its model answers by the script. */
export async function startAgentApi(script: ScriptedAnswer[] = []) {
  // Must be set before the server starts. With port 0 the system picks a free one, so the address
  // is known only afterwards.
  vi.stubEnv('KORVANE_AGENT_API_PORT', '0')
  const host = await startGateway(script)
  startAgentApiServer(host.gateway)
  await vi.waitFor(() => expect(getAgentApiInfo().running).toBe(true))
  const { baseUrl, token } = getAgentApiInfo()
  // The given `headers` are spread last, so a test can replace the token or the content type.
  const call = (method: string, route: string, body?: unknown, headers: Record<string, string> = {}) =>
    fetch(`${baseUrl}/v1/${route}`, {
      method,
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
  return {
    ...host,
    baseUrl,
    token,
    call,
    /** Answers the fields of the JSON answer. */
    get: (route: string) => readJson(call('GET', route)),
    post: (route: string, body: unknown) => readJson(call('POST', route, body)),
    delete: (route: string) => readJson(call('DELETE', route)),
    /** Answers the events of a streamed message. */
    stream: async (body: object) => readEvents(await call('POST', 'message', { stream: true, ...body })),
    client: new OpenAI({ baseURL: `${baseUrl}/v1`, apiKey: token, maxRetries: 0 }),
    // The number must match exactly: with three requests, waiting for two fails at the timeout.
    untilRequested: (count: number) => vi.waitFor(() => expect(host.server.requests).toHaveLength(count)),
    async [Symbol.asyncDispose]() {
      stopAgentApiServer()
      await host[Symbol.asyncDispose]()
    },
  }
}

/**
 * Doesn't look at the status, so the JSON of a refusal is returned like any other.
 */
async function readJson(answer: Promise<Response>) {
  return (await (await answer).json()) as Record<string, unknown>
}

/**
 * `text()` resolves when the stream has ended, so the events come all at once. The last block must
 * be the end mark, which `pop` takes off: two events and `[DONE]` give two records.
 */
async function readEvents(response: Response) {
  const blocks = (await response.text()).split('\n\n').filter((block) => block.startsWith('data: '))
  expect(blocks.pop()).toBe('data: [DONE]')
  return blocks.map((block): Record<string, unknown> => JSON.parse(block.slice('data: '.length)))
}

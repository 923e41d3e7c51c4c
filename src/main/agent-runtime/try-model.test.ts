/*
 * Tries models against a local server and checks which kind of problem, if any, is reported.
 * Counting the requests shows that a refusal isn't followed by further attempts.
 */
import { expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { ModelApiType, ModelConfig } from '#types/config.ts'
import { tryModel } from './try-model.ts'

provideTemporaryHome()

const createConfig = (baseUrl: string, apiType: ModelApiType = 'openai-completions'): ModelConfig => ({
  providerType: 'custom',
  providerId: 'custom',
  providerName: 'Custom',
  baseUrl,
  apiType,
  modelId: 'm',
  apiKey: 'abc-test-key',
})

test.each(['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'] as const)(
  'a model that answers by %s has no problem',
  async (apiType) => {
    await using server = await startModelServer([['OK']])
    expect(await tryModel(createConfig(`${server.url}/v1`, apiType))).toBeUndefined()
    expect(server.requests).toHaveLength(1)
  },
)

// The 400 is put down to the key by its text alone, as the status doesn't tell. The 401 repeats
// the key in its message, and the detail must hide it.
test.each([
  [401, 'No such key: abc-test-key', { kind: 'key', detail: 'No such key: ***' }],
  [400, 'API key not valid.', { kind: 'key' }],
  [404, 'No model m', { kind: 'model', detail: '404: No model m' }],
  [503, 'Busy', { kind: 'other', detail: '503: Busy' }],
])('a refusal with %i and “%s” is told at once', async (status, message, problem) => {
  await using server = await startModelServer([{ status, body: { error: { message } } }])
  expect(await tryModel(createConfig(`${server.url}/v1`))).toMatchObject(problem)
  expect(server.requests).toHaveLength(1)
})

test('a key with curly quotes is no key', async () => {
  // Nothing needs to listen at this address: the answer is `key`, not `address`, because the key
  // is checked before anything is sent.
  const config = { ...createConfig('http://127.0.0.1:1/v1'), apiKey: '“abc”' }
  expect(await tryModel(config)).toEqual({ kind: 'key', detail: '' })
})

test('a website is no model service', async () => {
  // The status is 200, so only the content type gives the website away.
  const page = new Response('<p>Hi', { headers: { 'Content-Type': 'text/html' } })
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(page)
  expect(await tryModel(createConfig('https://example.org'))).toEqual({ kind: 'model', detail: '' })
})

test('an address where nobody answers, and one that answers nothing', async () => {
  // The second has no scheme and can't be parsed. The third parses, with `localhost:` as its
  // scheme, and fails only when the request is made.
  for (const baseUrl of ['http://127.0.0.1:1/v1', '127.0.0.1:1/v1', 'localhost:1/v1']) {
    expect(await tryModel(createConfig(baseUrl))).toMatchObject({ kind: 'address' })
  }
  const { promise, resolve } = Promise.withResolvers<void>()
  await using server = await startModelServer([[{ wait: promise }]])
  // 200 ms replace the usual 30 seconds; the server holds its reply until `resolve` is called.
  expect(await tryModel(createConfig(`${server.url}/v1`), 200)).toEqual({ kind: 'time', detail: '' })
  resolve()
})

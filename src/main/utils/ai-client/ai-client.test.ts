/*
 * Runs callAI against local scripted model servers and checks the result, the requests that
 * arrived, the counted usage and the error texts. Before each test the console is captured and a
 * profile is saved; afterwards the spies and the captured lines are cleared. Where a test passes
 * the server's address as baseUrl, the saved profile supplies the rest, such as model and key. The
 * later groups cover the choice of configuration, the hosted gateway with its quota, and failures,
 * where skipped waits let ten retries run quickly.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { createTabConfig, provideTemporaryHome } from '#test/support/config-store.ts'
import { startHostedGateway } from '#test/support/hosted-gateway.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { skipWaits } from '#test/support/skip-waits.ts'
import type { ModelApiType, ModelConfigProfileDraft } from '#types/config.ts'
import { callAI, isKorvaneGatewayUrl } from './ai-client.ts'
import type { AiMessage } from './ai-client-request.ts'

provideTemporaryHome()

/**
 * Holds only the first argument of each console call; an error object passed after the text is not
 * kept.
 */
const logged: string[] = []
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((line) => logged.push(line))
  }
  saveProfiles({ id: 'active', modelId: 'active-model' })
})
afterEach(() => {
  vi.restoreAllMocks()
  // Empties the array in place, since the constant is shared by the spies and the tests.
  logged.length = 0
})

/**
 * A draft overrides the defaults because it is spread last. The default address is on the local
 * machine, so a test that gives no other one reaches no public service.
 */
function saveProfiles(...drafts: Partial<ModelConfigProfileDraft>[]): void {
  SystemConfigStore.getInstance().saveModelConfigProfiles(
    drafts.map((draft) => ({
      providerType: 'custom',
      providerId: 'custom',
      providerName: 'Custom',
      baseUrl: 'http://127.0.0.1:9/v1',
      modelId: 'model',
      apiKey: 'secret-key-1234',
      ...draft,
    })),
  )
}

/**
 * Sorted by model id, so that the rows can be compared as a list.
 */
function readCounters(): unknown[] {
  return SystemConfigStore.getInstance()
    .getDb()
    .prepare(
      'SELECT model_id AS id, input_tokens AS input, output_tokens AS output FROM token_usage_daily ORDER BY id',
    )
    .all()
    .map((row) => ({ ...row }))
}

const question: AiMessage[] = [{ role: 'user', content: 'Hello?' }]
/**
 * Has no text part at all, which keeps it off the gateway's text route.
 */
const imageQuestion: AiMessage[] = [
  { role: 'user', content: [{ type: 'image_url', image_url: { url: 'https://img.example/a.png' } }] },
]

test.each([
  'openai-completions',
  'openai-responses',
  'anthropic-messages',
  'google-generative-ai',
] satisfies ModelApiType[])('%s gives the whole answer and its usage is counted', async (apiType) => {
  // The first answer comes in two pieces with thinking and a trailing space; the expected content
  // has neither. The second one stops for its length and must be reported as cut off.
  const cutOff: ScriptedAnswer = ['Hi', { stopReason: 'length' }]
  await using server = await startModelServer([['<think>Hm.</think>\nHi ', 'there. '], cutOff])
  const options = { apiType, baseUrl: `${server.url}/v1`, model: 'claude-opus-4', reasoningEffort: 'none' }
  expect(await callAI(question, options)).toEqual({
    content: 'Hi there.',
    isCutOff: false,
    usage: { promptTokens: 10, completionTokens: 5, totalTokens: 15 },
  })
  // Another model answers, but the one that was asked for is counted.
  expect(server.requests).toMatchObject([{ api: apiType, streamed: false, model: 'claude-sonnet-5' }])
  // Read before the second call, so the row holds the usage of one answer.
  expect(readCounters()).toEqual([{ id: 'claude-opus-4:tokens', input: 10, output: 5 }])
  // Only the hosted gateway takes an effort from every format.
  expect(JSON.stringify(server.requests[0]?.body)).not.toMatch(/reasoning|thinking/)
  expect(await callAI(question, options)).toMatchObject({ content: 'Hi', isCutOff: true })
})

test.each([
  ['anthropic-messages', 'claude-sonnet-5', 200_000],
  ['openai-completions', 'gpt-5.1', 64],
  ['openai-completions', 'qwen-plus', 64],
  ['openai-responses', 'gpt-5.1', 64],
] satisfies [ModelApiType, string, number][])('%s with %s gets only what it takes', async (...call) => {
  const [apiType, model, maxTokens] = call
  await using server = await startModelServer([['Hi']])
  // The assistant turn matters to the Responses format, where its text has another type than that
  // of a user.
  const conversation: AiMessage[] = [...question, { role: 'assistant', content: 'Hello!' }, ...question]
  const options = { apiType, model, maxTokens, temperature: 0.2, baseUrl: `${server.url}/v1` }
  expect(await callAI(conversation, options)).toMatchObject({ content: 'Hi' })
  // A resend without a refused parameter would show up as a second request.
  expect(server.requests).toHaveLength(1)
})

test('a parameter that the service refuses is left out', async () => {
  const refusal = (message: string) => ({ status: 400, body: { error: { message } } })
  // The first refusal names two parameters, but only max_tokens was sent, so that one goes. The
  // second takes away the temperature.
  await using server = await startModelServer([
    refusal("Unsupported parameter: 'max_tokens' is not supported. Use 'max_completion_tokens' instead."),
    refusal("Unsupported value: 'temperature' does not support 0.2 with this model."),
    ['Hi'],
  ])
  await callAI(question, { baseUrl: server.url, maxTokens: 64, temperature: 0.2 })
  // The third request lacks both fields: a name once refused stays out for the rest of the
  // attempt.
  expect(server.requests[2]?.body).toEqual({ model: 'active-model', messages: question })
})

test('without any reported usage it is estimated from the characters', async () => {
  const answer = { choices: [{ message: { content: 'a'.repeat(20) } }] }
  await using server = await startModelServer([{ status: 200, body: answer }])
  await callAI([{ role: 'user', content: 'q'.repeat(100) }], { baseUrl: server.url })
  // 100 and 20 characters give (100 + 20) / 2 = 60 tokens, split 100 to 20 into 50 and 10.
  expect(readCounters()).toEqual([{ id: 'active-model:tokens', input: 50, output: 10 }])
})

test('half a character is not sent: services refuse it', async () => {
  await using server = await startModelServer([['Hi']])
  // The escape is the first half of a surrogate pair without its second half; the replacement
  // character U+FFFD arrives in its place.
  await callAI([{ role: 'user', content: 'cut \ud83d' }], { baseUrl: server.url })
  expect(server.requests).toMatchObject([{ body: { messages: [{ content: 'cut \ufffd' }] } }])
})

test('an answer of thinking alone is empty, and a failing counter costs nobody the answer', async () => {
  await using server = await startModelServer([['<think>Hm.</think>']])
  const { signal } = new AbortController()
  // Without its table the recording throws, which recordAiUsage turns into a warning.
  SystemConfigStore.getInstance().getDb().exec('DROP TABLE token_usage_daily')
  // The thinking still counts as text when sendUntilAnswered looks for an empty answer, so there
  // is no retry; it is removed from the content afterwards.
  expect(await callAI(question, { baseUrl: server.url, signal })).toMatchObject({ content: '' })
  expect(logged.join('\n')).toContain('[AI Client] ⚠️ 工具模型用量记录失败:')
})

describe('configuration', () => {
  test('options win over the profile of the tab, which wins over the active configuration', async () => {
    await using server = await startModelServer(() => ['Hi'])
    const baseUrl = server.url
    // The two profiles differ in format as well as model, so each request shows which one was
    // used.
    saveProfiles(
      { id: 'own', modelId: 'own-model', baseUrl, apiType: 'anthropic-messages' },
      { id: 'active', modelId: 'active-model', baseUrl, isDefault: true },
    )
    const store = SystemConfigStore.getInstance()
    // Both tabs select the own profile, yet the session default still gets the active one. The
    // session tab-2 has no configuration and gets it too.
    for (const id of ['default', 'tab-1']) {
      store.saveTabConfig(createTabConfig(id, { selectedModelConfigId: 'own' }))
    }
    await callAI(question, { sessionId: 'tab-1' })
    await callAI(question, { sessionId: 'default' })
    await callAI(question, { sessionId: 'tab-2' })
    // Only the model and the format are given here; the address still comes from a profile.
    await callAI(question, { sessionId: 'tab-1', model: 'given', apiType: 'openai-responses' })
    expect(server.requests.map(({ api, model }) => `${api} ${model}`)).toEqual([
      'anthropic-messages own-model',
      'openai-completions active-model',
      'openai-completions active-model',
      'openai-responses given',
    ])
  })

  test('a missing configuration or key fails before any request', async () => {
    // An empty key in the options counts as given: the key of the saved profile does not replace
    // it.
    await expect(callAI(question, { apiKey: '' })).rejects.toThrow(
      'AI API Key 未配置，请在系统设置中配置 AI 模型',
    )
    saveProfiles({ apiKey: '' })
    await expect(callAI(question)).rejects.toThrow('模型未配置，请在系统设置中配置 AI 模型后再使用')
  })
})

describe('hosted gateway', () => {
  test('text goes to the text route, everything else where it was meant to go', async () => {
    await using server = await startModelServer(() => ['Hi'])
    // The quota reports 0, 1, 2 and so on, so no two queries see the same use.
    let used = 0
    await using gateway = await startHostedGateway(() => ({ used: used++ }), server)
    const options = {
      model: 'gpt-5.5',
      apiKey: 'sk-user-42',
      baseUrl: `${gateway.origin}/gpt/v1`,
      apiType: 'openai-responses',
    } as const
    // The last argument puts the local gateway in the place of the hosted one.
    await callAI(question, options, gateway.origin)
    // The image keeps this call on the route and format it asked for, with its own effort. The
    // text call before it gave no effort and is sent with none.
    await callAI(imageQuestion, { ...options, reasoningEffort: 'low' }, gateway.origin)

    expect(server.requests).toMatchObject([
      {
        path: '/deepseek/v1/chat/completions',
        model: 'deepseek-flash',
        body: { reasoning_effort: 'none' },
      },
      { path: '/gpt/v1/responses', model: 'gpt-5.6-terra', body: { reasoning: { effort: 'low' } } },
    ])
    // Quota and usage stay with the model that was asked for. The server's total is what it billed.
    expect(gateway.quotaQueries[0]).toMatchObject({ key: 'model:42', modelId: 'gpt-5.5' })
    // Two answers of 15 tokens make 30, all stored as input because the server billed them.
    expect(readCounters()).toEqual([{ id: 'gpt-5.5:tokens', input: 30, output: 0 }])
  })

  test('a refused or unknown quota fails before any request', async () => {
    await using server = await startModelServer([])
    // The gateway reads this variable at each query, so the test can switch from a used-up quota
    // to a failing one. A use equal to the limit is already refused.
    let answer: object | number = { used: 5, limit: 5 }
    await using gateway = await startHostedGateway(() => answer, server)
    const call = () => callAI(question, { baseUrl: `${gateway.origin}/gpt/v1` }, gateway.origin)
    await expect(call()).rejects.toThrow('模型 Token 配额已用完。请联系管理员增加配额。')
    answer = 502
    await expect(call()).rejects.toThrow('服务器配额查询失败，请稍后重试：服务器配额查询失败: HTTP 502')
    // Covers both calls: the quota is asked before the model is.
    expect(server.requests).toEqual([])
  })

  test('an address belongs to it by its host, or by any mention when it is no address', () => {
    const origin = 'https://gate.example'
    // Surrounding spaces, upper case and a subdomain make no difference.
    expect(isKorvaneGatewayUrl(' https://EU.gate.example/gpt ', origin)).toBe(true)
    // Without a scheme this does not parse as an address, so the mention of the host is enough.
    expect(isKorvaneGatewayUrl('Gate.example/gpt', origin)).toBe(true)
    // In an address that parses, the path does not count.
    expect(isKorvaneGatewayUrl('https://x.example/gate.example', origin)).toBe(false)
    // The host merely ends in the same letters; a subdomain needs a dot before them.
    expect(isKorvaneGatewayUrl('https://notgate.example/gpt', origin)).toBe(false)
    expect(isKorvaneGatewayUrl('', origin)).toBe(false)
  })
})

describe('failures', () => {
  const emptyAnswer = (finish_reason: string) => ({ status: 200, body: { choices: [{ finish_reason }] } })

  // Digits in a text must not be taken for codes: neither port 403 nor 404 output tokens brings up
  // an explanation. For a 403 with model_not_found the text about the model wins, since its entry
  // comes before the one for 403.
  test.each([
    [{ status: 401 }, 'API Key 无效，请在系统设置中检查配置'],
    [{ status: 404 }, '模型不存在，请在系统设置中检查模型 ID'],
    [{ status: 403 }, /^API Key 额度不足，请访问 https:\S+ 查看详情$/],
    [{ status: 400, body: 'port 403' }, 'AI API 调用失败: 400 "port 403"'],
    [{ status: 400, body: { error: { message: 'API key not valid.' } } }, /^API Key 无效/],
    [{ status: 400, body: { error: { details: [{ reason: 'API_KEY_INVALID' }] } } }, /^API Key 无效/],
    [{ status: 403, body: { error: { code: 'model_not_found' } } }, /^模型不存在/],
    [{ status: 200, body: { error: { code: 401, message: 'No' } } }, /^API Key 无效/],
    [
      { status: 200, body: { choices: [{ finish_reason: 'length' }], usage: { completion_tokens: 404 } } },
      'AI API 调用失败: AI 返回空响应（choices=1; finish_reason=length; 输出tokens=404）',
    ],
    [emptyAnswer('length'), 'AI API 调用失败: AI 返回空响应（choices=1; finish_reason=length）'],
  ])('%j is final', async (answer, message) => {
    await using server = await startModelServer([answer])
    await expect(callAI(question, { baseUrl: server.url })).rejects.toThrow(message)
    expect(server.requests).toHaveLength(1)
    expect(readCounters()).toEqual([])
  })

  // The 429 is explained by the word quota in its body, as the number itself has no entry. An
  // empty answer that ended with stop is retried, while one that ended with length is final.
  test.each([
    [{ status: 500, body: 'down' }, 'AI API 调用失败 (已重试 10 次): 500 "down"'],
    [{ status: 429, body: 'quota' }, /^API Key 额度不足/],
    [emptyAnswer('stop'), 'AI API 调用失败 (已重试 10 次): AI 返回空响应（choices=1; finish_reason=stop）'],
  ])('%j is tried eleven times', async (answer, message) => {
    const waits = skipWaits()
    await using server = await startModelServer(() => answer)
    await expect(callAI(question, { baseUrl: server.url })).rejects.toThrow(message)
    expect(server.requests).toHaveLength(11)
    // Each wait is 1.5 times the one before: the seventh is 11391 ms, and from the eighth on the
    // limit of 15000 applies.
    expect(waits.map(Math.round)).toEqual([1000, 1500, 2250, 3375, 5063, 7594, 11391, 15000, 15000, 15000])
  })

  test('a broken connection and an overloaded service pass', async () => {
    skipWaits()
    // The cut connection gives an error without codes and the 503 one with a status; both lead to
    // another attempt.
    await using server = await startModelServer([[{ cut: true }], { status: 503 }, ['Hi']])
    expect(await callAI(question, { baseUrl: server.url })).toMatchObject({ content: 'Hi' })
  })

  test('a cancelled call ends with an AbortError', async () => {
    const controller = new AbortController()
    // The abort happens when the request has arrived, so it hits a call that is waiting for its
    // answer.
    await using server = await startModelServer(() => {
      controller.abort()
      return [{ wait: 1000 }, 'late']
    })
    const call = () => callAI(question, { baseUrl: server.url, signal: controller.signal })
    const cancellation = { name: 'AbortError', message: 'AI 调用被取消' }
    await expect(call()).rejects.toMatchObject(cancellation)
    // The signal is already aborted now, so this call fails before it sends anything and the count
    // stays at one.
    await expect(call()).rejects.toMatchObject(cancellation)
    expect(server.requests).toHaveLength(1)
  })

  test('the time-out ends a hanging request at once, and a wait when it is over', async () => {
    const waits = skipWaits(1600)
    await using server = await startModelServer([[{ wait: 5000 }, 'late'], { status: 500 }, ['late']])
    const call = (timeout: number) => callAI(question, { baseUrl: server.url, timeout })
    await expect(call(20)).rejects.toThrow('API 请求超时，请检查网络连接')
    // The request itself was still hanging, so no retry wait had begun.
    expect(waits).toEqual([])
    await expect(call(1500)).rejects.toThrow('API 请求超时，请检查网络连接')
    // The status 500 leads to the first wait of 1000 ms. The time-out is noticed after it, and the
    // third scripted answer is never asked for.
    expect(waits).toEqual([1000])
    expect(server.requests).toHaveLength(2)
  })

  test('no text holds the key', async () => {
    skipWaits()
    // This format puts the key into the address, so it could appear in errors about the address
    // too.
    const options = { apiType: 'google-generative-ai', apiKey: 'AIzaSecretKey' } as const
    // Without a scheme the address cannot be parsed. That error is no ServiceFailure, so it goes
    // through all retries before it is reported.
    const malformed = callAI(question, { ...options, baseUrl: 'api.example/v1' })
    await expect(malformed).rejects.toThrow('AI API 调用失败 (已重试 10 次): Invalid URL')
    const refusal = 'Bad key AIzaSecretKey'
    // The key comes back once in a refusal and once in an answer with status 200, which is masked
    // on its own way through explainEmptyAnswer.
    await using server = await startModelServer([
      { status: 400, body: refusal },
      { status: 200, body: { error: refusal } },
    ])
    const call = () => callAI(question, { ...options, baseUrl: server.url })
    await expect(call()).rejects.toThrow('Bad key ***')
    await expect(call()).rejects.toThrow('Bad key ***')
    // The log also gets the raw empty answer, so it is checked apart from the error texts.
    expect(logged.join('\n')).not.toContain('AIzaSecretKey')
  })
})

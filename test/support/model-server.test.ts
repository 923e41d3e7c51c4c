/*
 * Runs the services' own clients against the server and checks what they read from it, then checks
 * with bare requests what the server refuses. A `Client` streams or asks, and a reader per format
 * turns the result into a `ClientAnswer`, so one set of expectations serves all formats. The bare
 * requests go through `post`, which fills in a minimal body. Each test starts its own server,
 * which `await using` closes at the end of the test.
 */
import Anthropic from '@anthropic-ai/sdk'
import { GoogleGenAI } from '@google/genai'
import OpenAI from 'openai'
import { describe, expect, test } from 'vitest'
import type { ModelApiType } from '#types/config.ts'
import { type ModelServer, startModelServer } from './model-server.ts'
import type { ScriptedAnswer } from './model-server-script.ts'

// The stand-in is as good as what the services' own clients make of it.

interface ClientAnswer {
  thinking?: string
  text: string
  calls: { id?: string; name?: string; arguments: unknown }[]
  inputTokens?: number
}

interface Client {
  stream(server: ModelServer, apiKey?: string): Promise<ClientAnswer>
  ask(server: ModelServer): Promise<ClientAnswer>
}

/**
 * Retries are off because a repeated request would take the next answer of the script and hide the
 * status under test. This client expects `/v1` in its base address, whereas the Anthropic client
 * adds it itself.
 */
const openAI = ({ url }: ModelServer, apiKey = 'key') =>
  new OpenAI({ apiKey, baseURL: `${url}/v1`, maxRetries: 0 })

const chat = { model: 'm', messages: [{ role: 'user' as const, content: 'Hi' }] }

/**
 * Reads no thinking, since the client's message type has no field for it.
 */
function readChat({ choices, usage }: OpenAI.ChatCompletion): ClientAnswer {
  const { message } = choices[0]!
  const calls = (message.tool_calls ?? []).map((call) => {
    if (call.type !== 'function') throw new Error('A call of another kind')
    return { id: call.id, name: call.function.name, arguments: JSON.parse(call.function.arguments) }
  })
  return { text: message.content ?? '', calls, inputTokens: usage?.prompt_tokens }
}

/**
 * Takes the first reasoning summary alone, which is enough for a script whose thinking forms one
 * item. The id comes from `call_id`, not from the item's own `id`.
 */
function readResponse({ output, output_text, usage }: OpenAI.Responses.Response): ClientAnswer {
  return {
    thinking: output.flatMap((item) => (item.type === 'reasoning' ? item.summary : []))[0]?.text,
    text: output_text,
    calls: output.flatMap((item) =>
      item.type === 'function_call'
        ? [{ id: item.call_id, name: item.name, arguments: JSON.parse(item.arguments) }]
        : [],
    ),
    inputTokens: usage?.input_tokens,
  }
}

const anthropic = ({ url }: ModelServer, apiKey = 'key') =>
  new Anthropic({ apiKey, baseURL: url, maxRetries: 0 })

const message = { ...chat, max_tokens: 100 }

function readMessage({ content, usage }: Anthropic.Message): ClientAnswer {
  return {
    thinking: content.find((block) => block.type === 'thinking')?.thinking,
    text: content.flatMap((block) => (block.type === 'text' ? block.text : [])).join(''),
    calls: content.flatMap((block) =>
      block.type === 'tool_use' ? [{ id: block.id, name: block.name, arguments: block.input }] : [],
    ),
    inputTokens: usage.input_tokens,
  }
}

const google = ({ url }: ModelServer, apiKey = 'key') =>
  new GoogleGenAI({ apiKey, httpOptions: { baseUrl: url } }).models

type GoogleAnswer = Awaited<ReturnType<GoogleGenAI['models']['generateContent']>>

/**
 * Takes a list because this client hands over the chunks of a stream unjoined. A whole answer
 * comes as a list of one.
 */
function readContent(answers: GoogleAnswer[]): ClientAnswer {
  const parts = answers.flatMap(({ candidates }) => candidates?.[0]?.content?.parts ?? [])
  // A part without `thought` counts as text, and a function call has no text and adds an empty
  // string.
  const join = (isThought: boolean) =>
    parts.map((part) => (Boolean(part.thought) === isThought ? (part.text ?? '') : '')).join('')
  return {
    thinking: join(true),
    text: join(false),
    calls: answers.flatMap(({ functionCalls }) =>
      (functionCalls ?? []).map(({ id, name, args }) => ({ id, name, arguments: args })),
    ),
    inputTokens: answers.at(-1)?.usageMetadata?.promptTokenCount,
  }
}

const clients: Record<ModelApiType, Client> = {
  'openai-completions': {
    async stream(server, apiKey) {
      // Usage is optional in a stream of this format and has to be asked for.
      const options = { stream_options: { include_usage: true } }
      return readChat(
        await openAI(server, apiKey)
          .chat.completions.stream({ ...chat, ...options })
          .finalChatCompletion(),
      )
    },
    ask: async (server) => readChat(await openAI(server).chat.completions.create(chat)),
  },
  'openai-responses': {
    async stream(server, apiKey) {
      const stream = openAI(server, apiKey).responses.stream({ model: 'm', input: [chat.messages[0]!] })
      return readResponse(await stream.finalResponse())
    },
    ask: async (server) =>
      readResponse(await openAI(server).responses.create({ model: 'm', input: [chat.messages[0]!] })),
  },
  'anthropic-messages': {
    stream: async (server, apiKey) =>
      readMessage(await anthropic(server, apiKey).messages.stream(message).finalMessage()),
    ask: async (server) => readMessage(await anthropic(server).messages.create(message)),
  },
  'google-generative-ai': {
    async stream(server, apiKey) {
      const request = { model: 'm', contents: 'Hi' }
      const answers: GoogleAnswer[] = []
      for await (const part of await google(server, apiKey).generateContentStream(request)) answers.push(part)
      return readContent(answers)
    },
    ask: async (server) =>
      readContent([await google(server).generateContent({ model: 'm', contents: 'Hi' })]),
  },
}

describe.each(Object.entries(clients) as [ModelApiType, Client][])('%s', (api, client) => {
  // Neighbouring chunks must come out joined: 'I must ' and 'look.' as one thinking text, 'Hel'
  // and 'lo' as 'Hello'. The second call leaves out its arguments, which become `{}`, and the last
  // step replaces just the default input count of 10 with 30.
  const script: ScriptedAnswer = [
    { thinking: 'I must ' },
    { thinking: 'look.' },
    'Hel',
    'lo',
    { toolCall: 'read', id: 'call_a', arguments: { path: 'a.txt' } },
    { toolCall: 'list', id: 'call_b' },
    { usage: { input: 30 } },
  ]

  test('its own client reads the same answer, streamed and whole', async () => {
    // A function gives both requests the same script; a list of one would leave the second request
    // without an answer.
    await using server = await startModelServer(() => script)
    const answer = {
      // Thinking is no part of this format, although many services add it.
      ...(api !== 'openai-completions' && { thinking: 'I must look.' }),
      text: 'Hello',
      calls: [
        { id: 'call_a', name: 'read', arguments: { path: 'a.txt' } },
        { id: 'call_b', name: 'list', arguments: {} },
      ],
      inputTokens: 30,
    }
    expect(await client.stream(server)).toEqual(answer)
    expect(await client.ask(server)).toEqual(answer)
    expect(server.requests).toMatchObject([{ streamed: true }, { streamed: false }])
  })

  test('its own client reports what fails before and within an answer', async () => {
    // The first answer breaks off after it has begun with status 200, so the client must find the
    // error inside the stream. The second is refused before any text. A retry after the 429 would
    // find the list used up and report a 400 instead.
    await using server = await startModelServer([['Half', { fail: 'Out of order' }], { status: 429 }])
    await expect(client.stream(server)).rejects.toThrow('Out of order')
    await expect(client.stream(server)).rejects.toMatchObject({ status: 429 })
  })
})

describe('refusals', () => {
  const user = { role: 'user', content: 'Hi' }
  const call = (id: string, name = 'read') => ({ id, type: 'function', function: { name, arguments: '{}' } })
  const calls = (...list: object[]) => ({ role: 'assistant', tool_calls: list })
  const result = (id: string) => ({ role: 'tool', tool_call_id: id, content: 'ok' })
  // Call and result share the id `a`, so a row creates a fault by leaving one of them out.
  const responsesCall = { type: 'function_call', call_id: 'a', name: 'read', arguments: '{}' }
  const responsesResult = { type: 'function_call_output', call_id: 'a', output: 'ok' }
  const toolUse = (id: string, name = 'read') => ({ type: 'tool_use', id, name, input: {} })
  const toolResult = (id: string) => ({ type: 'tool_result', tool_use_id: id, content: 'ok' })
  const blocks = (role: string, ...content: object[]) => ({ role, content })
  // Carries no thought signature, which one of the rows below depends on.
  const functionCall = { role: 'model', parts: [{ functionCall: { name: 'read', args: {} } }] }
  const functionResult = {
    role: 'user',
    parts: [{ functionResponse: { name: 'read', response: { output: 'ok' } } }],
  }
  const question = { role: 'user', parts: [{ text: 'Hi' }] }

  // A row names the format, the fields laid over the minimal body of `post`, and words from the
  // refusal. Only the first fault found becomes the answer, so a row should hold just one. Rows
  // without a model run as `m`, and those about the limits of a certain model name it.
  test.each<[ModelApiType, { model?: string; [field: string]: unknown }, string]>([
    ['openai-completions', { messages: [] }, 'empty array'],
    ['openai-completions', { messages: [user], betas: [] }, "Unknown parameter: 'betas'"],
    [
      'openai-completions',
      { model: 'gpt-5.1', messages: [user], max_tokens: 9 },
      "Use 'max_completion_tokens' instead",
    ],
    [
      'openai-completions',
      { model: 'gpt-5.1', messages: [user], temperature: 0.2 },
      'Only the default (1) value is supported',
    ],
    [
      'openai-completions',
      { messages: [user, calls(call('a', 'multi_tool_use.parallel')), result('a')] },
      "Invalid 'messages[1].tool_calls[0].function.name': string does not match pattern",
    ],
    [
      'openai-completions',
      { messages: [user, calls(call('a'), call('a')), result('a')] },
      "Duplicate value for 'tool_call_id'",
    ],
    [
      'openai-completions',
      { messages: [user, calls(call('a'), call('b')), result('a'), user] },
      'did not have response messages: b',
    ],
    ['openai-completions', { messages: [user, result('a')] }, "with role 'tool' must be a response"],
    ['openai-responses', { input: [user, responsesCall] }, 'No tool output found for function call a'],
    ['openai-responses', { input: [user, responsesResult] }, 'No tool call found for function call output'],
    [
      'openai-responses',
      { input: [user, { ...responsesCall, id: 'call_a' }, responsesResult] },
      "Expected an ID that begins with 'fc'",
    ],
    [
      'openai-responses',
      { input: [blocks('assistant', { type: 'input_text', text: 'Hi' })] },
      "Supported values are: 'output_text' and 'refusal'",
    ],
    [
      'openai-responses',
      { model: 'gpt-5.1', input: [user], temperature: 0.2 },
      "'temperature' is not supported",
    ],
    ['anthropic-messages', { messages: [blocks('assistant', toolUse('a'))] }, 'must use the "user" role'],
    [
      'anthropic-messages',
      { messages: [user, blocks('assistant', toolUse('a')), user] },
      '`tool_use` ids were found without `tool_result` blocks immediately after: a',
    ],
    ['anthropic-messages', { messages: [blocks('user', toolResult('a'))] }, 'unexpected `tool_use_id`'],
    [
      'anthropic-messages',
      { messages: [user, blocks('assistant', toolUse('a'), toolUse('a')), blocks('user', toolResult('a'))] },
      '`tool_use` ids must be unique',
    ],
    [
      'anthropic-messages',
      { messages: [user, blocks('assistant', toolUse('a', 'b.c')), blocks('user', toolResult('a'))] },
      'messages.1.content.0.tool_use.name: String should match pattern',
    ],
    [
      'anthropic-messages',
      { model: 'claude-sonnet-5', messages: [user], temperature: 0.2 },
      '`temperature` is deprecated for this model',
    ],
    ['anthropic-messages', { model: 'claude-haiku-4-5', messages: [user], max_tokens: 64_001 }, '> 64000'],
    ['google-generative-ai', { contents: [functionCall] }, 'comes immediately after a user turn'],
    ['google-generative-ai', { contents: [question, functionCall] }, 'the number of function response parts'],
    [
      'google-generative-ai',
      { contents: [question, functionCall, functionResult], model: 'gemini-3.7-flash' },
      'missing a thought_signature',
    ],
    ['google-generative-ai', { contents: [question], stream: true }, 'Unknown name "stream"'],
  ])('%s refuses %j', async (api, fields, words) => {
    // With an empty script an accepted request is answered with 400 too, so the status alone
    // proves nothing and the words have to match.
    await using server = await startModelServer([])
    const response = await post(server, api, fields)
    expect(response.status).toBe(400)
    // The body is JSON, in which quotes are escaped. The words get the same escapes, and slice
    // takes off the outer quotes, so `"user"` is looked for as `\"user\"`.
    expect(await response.text()).toContain(JSON.stringify(words).slice(1, -1))
    // This field holds the message unescaped. It stays undefined when the script merely ran out,
    // which tells a real refusal from that case.
    expect(server.requests[0]?.refusal).toContain(words)
  })

  test('thinking and what follows it go back together or not at all', async () => {
    // Refused requests use up no answer, so the second one is still there for the last request
    // after three refusals.
    await using server = await startModelServer([[{ thinking: 'Hm' }, { toolCall: 'read', id: 'a' }], ['Hi']])
    const include = ['reasoning.encrypted_content']
    const answer = await post(server, 'openai-responses', { input: [user], store: false, include })
    const { output } = (await answer.json()) as { output: { id: string }[] }
    // Puts the given items between the question and the result of call `a`, like a client that
    // keeps the history itself.
    const goOn = async (...items: object[]) => {
      const fields = { input: [user, ...items, responsesResult], store: false }
      return (await post(server, 'openai-responses', fields)).text()
    }
    expect(await goOn(output[1]!)).toContain("was provided without its required 'reasoning' item: 'rs_1_0'")
    // `responsesCall` has no item id, so it doesn't count as the item that followed this thinking.
    expect(await goOn(output[0]!, responsesCall)).toContain('without its required following item')
    // JSON.stringify drops the undefined field, so the thinking goes back without its content, and
    // with `store: false` the service has none to look up.
    expect(await goOn({ ...output[0], encrypted_content: undefined }, output[1]!)).toContain('not persisted')
    expect(await goOn(...output)).toContain('Hi')
  })

  test('a missing key comes first', async () => {
    await using server = await startModelServer([])
    // The body has neither messages nor contents here, yet the status must speak of the key. The
    // services differ between 401 and 403, and either is accepted.
    for (const api of Object.keys(paths) as ModelApiType[]) {
      expect([401, 403]).toContain((await post(server, api, {}, {})).status)
    }
  })
})

/**
 * Stands below the tests that use it, which works because test bodies run after the whole module
 * has been evaluated.
 */
const paths: Record<ModelApiType, string> = {
  'openai-completions': '/v1/chat/completions',
  'openai-responses': '/v1/responses',
  'anthropic-messages': '/v1/messages',
  'google-generative-ai': '/v1beta/models/MODEL:generateContent',
}

/**
 * The default headers serve all formats, as the server reads `x-api-key` whichever path is called.
 * Passing `{}` for them sends no key.
 */
function post(
  { url }: ModelServer,
  api: ModelApiType,
  { model = 'm', ...fields }: { model?: string; [field: string]: unknown },
  headers: Record<string, string> = { 'x-api-key': 'key', 'anthropic-version': '2023-06-01' },
): Promise<Response> {
  // This format names the model in the path instead: 'gemini-3.7-flash' gives
  // `/v1beta/models/gemini-3.7-flash:generateContent`.
  const named = api === 'google-generative-ai' ? {} : { model }
  const limit = api === 'anthropic-messages' ? { max_tokens: 100 } : {}
  // The caller's fields come last and win: a `max_tokens` of 64_001 replaces the 100.
  const body = JSON.stringify({ ...named, ...limit, ...fields })
  return fetch(url + paths[api].replace('MODEL', model), { method: 'POST', headers, body })
}

/*
 * Checks the address, headers and body that buildAiRequest makes for the four API formats, without
 * sending anything. One conversation with two system messages, an image message and an assistant
 * turn is the default input, so the expected bodies show how each format treats the same content.
 * Bodies are compared after a pass through JSON, where undefined fields vanish. Two tables cover
 * the thinking setting by model and the final address by base address.
 */
import { expect, test } from 'vitest'
import { type AiMessage, type AiRequest, buildAiRequest } from './ai-client-request.ts'

/**
 * One image carries its bytes and the other only an address, because the formats differ in which
 * of them they accept.
 */
const image: AiMessage = {
  role: 'user',
  content: [
    { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'iVBO' } },
    { type: 'image_url', image_url: { url: 'https://img.example/a.png' } },
    { type: 'text', text: 'What is it?' },
  ],
}
/**
 * The second system message shows which formats keep both in place and which take only the first.
 */
const messages: AiMessage[] = [
  { role: 'system', content: 'Be brief.' },
  image,
  { role: 'assistant', content: 'A cat.' },
  { role: 'system', content: 'Be polite.' },
]

/** The request as the service receives it. */
function build(request: Partial<AiRequest>) {
  // The base address ends in a slash on purpose: the expected addresses have none doubled.
  const { url, headers, body } = buildAiRequest({
    apiType: 'openai-completions',
    baseUrl: 'https://api.example/v1/',
    apiKey: 'key',
    modelId: 'gpt-5',
    messages,
    ...request,
  })
  return { url, headers, body: JSON.parse(JSON.stringify(body)) }
}

test('chat completions take the messages as they are', () => {
  // A limit of 0 means no limit and leaves no field, while a temperature of 0 is a real value and
  // is sent.
  expect(build({ modelId: 'qwen-plus', temperature: 0, maxTokens: 0, reasoningEffort: 'none' })).toEqual({
    url: 'https://api.example/v1/chat/completions',
    headers: {
      'Content-Type': 'application/json',
      'user-agent': expect.stringMatching(/^korvane\//),
      Authorization: 'Bearer key',
    },
    body: { model: 'qwen-plus', messages, temperature: 0, reasoning_effort: 'none' },
  })
})

test('the responses format has items and parts of its own', () => {
  const { url, headers, body } = build({
    apiType: 'openai-responses',
    modelId: 'gpt-4o',
    maxTokens: 90,
    reasoningEffort: 'low',
  })
  expect(url).toBe('https://api.example/v1/responses')
  expect(headers.Authorization).toBe('Bearer key')
  // Text of the assistant has the type output_text here, and text of the other roles input_text.
  const text = (role: string, content: string, type = 'input_text') => ({
    type: 'message',
    role,
    content: [{ type, text: content }],
  })
  expect(body).toEqual({
    model: 'gpt-4o',
    instructions: expect.any(String),
    input: [
      text('developer', 'Be brief.'),
      {
        type: 'message',
        role: 'user',
        content: [
          image.content[0],
          { type: 'input_image', image_url: 'https://img.example/a.png' },
          { type: 'input_text', text: 'What is it?' },
        ],
      },
      text('assistant', 'A cat.', 'output_text'),
      text('developer', 'Be polite.'),
    ],
    stream: false,
    max_output_tokens: 90,
    reasoning: { effort: 'low' },
  })
  // For this model the instructions are undefined, so the key is missing from the JSON.
  expect(build({ apiType: 'openai-responses', modelId: 'grok-4' }).body).not.toHaveProperty('instructions')
})

test('Anthropic takes one system message apart from the others', () => {
  // The effort leaves no trace in this body, and without a given limit the default of 4096 is
  // sent.
  const { headers, body } = build({ apiType: 'anthropic-messages', reasoningEffort: 'none' })
  expect(headers).toMatchObject({ 'x-api-key': 'key', 'anthropic-version': '2023-06-01' })
  expect(body).toEqual({
    model: 'gpt-5',
    messages: [image, { role: 'assistant', content: 'A cat.' }],
    system: 'Be brief.',
    max_tokens: 4096,
  })
})

test('Google takes the key in the address and only images that come with the request', () => {
  const { url, headers, body } = build({
    apiType: 'google-generative-ai',
    modelId: 'gemini-1.5-flash',
    maxTokens: 9,
  })
  expect(url).toBe('https://api.example/v1/models/gemini-1.5-flash:generateContent?key=key')
  expect(Object.keys(headers)).toEqual(['Content-Type', 'user-agent'])
  // The image given by address is dropped, since only base64 data becomes an inline_data part.
  expect(body).toEqual({
    contents: [
      {
        role: 'user',
        parts: [{ inline_data: { mime_type: 'image/png', data: 'iVBO' } }, { text: 'What is it?' }],
      },
      { role: 'model', parts: [{ text: 'A cat.' }] },
    ],
    systemInstruction: { parts: [{ text: 'Be brief.' }] },
    generationConfig: { maxOutputTokens: 9 },
  })
})

// Only the effort none asks for a thinkingConfig. With high, or with a model that has no known
// least setting, the field stays undefined.
test.each([
  ['gemini-2.5-pro', 'none', { thinkingBudget: 128 }],
  ['gemini-2.5-flash', 'none', { thinkingBudget: 0 }],
  ['Gemini-3.7-flash', 'none', { thinkingLevel: 'low' }],
  ['gemini-1.5-flash', 'none', undefined],
  ['gemini-2.5-pro', 'high', undefined],
])('%s with the effort %s thinks as little as it can', (modelId, reasoningEffort, thinkingConfig) => {
  const { body } = build({ apiType: 'google-generative-ai', modelId, reasoningEffort })
  expect(body.generationConfig.thinkingConfig).toEqual(thinkingConfig)
})

// The Anthropic base address may stop before /v1, at /v1 or at the full path; all three lead to
// the same address.
test.each([
  ['anthropic-messages', 'https://api.example/v1', 'https://api.example/v1/messages'],
  ['anthropic-messages', 'https://api.example/v1/messages', 'https://api.example/v1/messages'],
  ['anthropic-messages', 'https://api.example/', 'https://api.example/v1/messages'],
  ['anthropic-messages', '', 'https://api.anthropic.com/v1/messages'],
  ['openai-responses', '', 'https://api.openai.com/v1/responses'],
  ['openai-completions', '', 'https://api.openai.com/v1/chat/completions'],
  [
    'google-generative-ai',
    '',
    'https://generativelanguage.googleapis.com/v1beta/models/gpt-5:generateContent?key=key',
  ],
] as const)('%s at "%s" lies at %s', (apiType, baseUrl, url) => {
  expect(build({ apiType, baseUrl }).url).toBe(url)
})

/*
 * Checks `validateOpenAIRequest` from two sides: which field a refusal blames, and how accepted
 * messages are joined into one text.
 */
import { expect, test } from 'vitest'
import { validateOpenAIRequest } from './openai-request.ts'

test.each([
  ['another model name than text', { model: 1 }, 'model'],
  ['no messages', { messages: [] }, 'messages'],
  ['blank messages only', { messages: [{ role: 'user', content: ' ' }] }, 'messages'],
  ['several choices', { n: 2 }, 'n'],
  ['tools of the caller', { tools: [{}] }, 'tools'],
  ['another role', { messages: [{ role: 'tool', content: '' }] }, 'messages[0].role'],
  [
    'no content',
    {
      messages: [
        { role: 'user', content: 'a' },
        { role: 'assistant', content: null },
      ],
    },
    'messages[1].content',
  ],
  [
    'a picture',
    { messages: [{ role: 'user', content: [{ type: 'image_url' }] }] },
    'messages[0].content[0].type',
  ],
])('refuses chat completions with %s', (_, fields, param) => {
  // Each row overrides part of a valid body, so the refusal can come only from the field under
  // test.
  const body = { model: 'auto', messages: [{ role: 'user', content: 'Hi' }], ...fields }
  expect(() => validateOpenAIRequest(body)).toThrow(expect.objectContaining({ param }))
})

test('several messages become one text', () => {
  const parts = [
    { type: 'text', text: 'a' },
    { type: 'input_text', text: 'b' },
  ]
  // `n: 1` and an empty list of tools are sent along on purpose, as both have to be accepted.
  const ask = (...messages: object[]) =>
    validateOpenAIRequest({ model: 'auto', n: 1, tools: [], messages }).message
  // Parts of one message are joined without a separator, and a lone user message gets no heading.
  expect(ask({ role: 'user', content: parts })).toBe('ab')
  expect(ask({ role: 'system', content: 'Be kind' }, { role: 'user', content: 'Hi' })).toBe(
    '[OpenAI Chat Completions 消息]\n[SYSTEM]\nBe kind\n\n[USER]\nHi',
  )
})

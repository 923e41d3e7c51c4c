import { expect, test } from 'vitest'
import { startModelServer } from './model-server.ts'

// Streamed answers are checked by the agent loop's tests, which read them with the real clients.
test.each([
  {
    path: '/v1/chat/completions',
    answer: {
      choices: [{ message: { content: 'Hello', tool_calls: [{ id: 'a' }] }, finish_reason: 'tool_calls' }],
      usage: { prompt_tokens: 10, completion_tokens: 7, total_tokens: 17 },
    },
  },
  {
    path: '/v1/responses',
    answer: {
      output: [{ type: 'message', content: [{ type: 'output_text', text: 'Hello' }] }, { call_id: 'a' }],
      usage: { input_tokens: 10, output_tokens: 7, total_tokens: 17 },
    },
  },
  {
    path: '/v1/messages',
    answer: {
      content: [
        { type: 'text', text: 'Hello' },
        { type: 'tool_use', id: 'a' },
      ],
      usage: { input_tokens: 10, output_tokens: 7 },
    },
  },
  {
    path: '/v1beta/models/m:generateContent',
    answer: {
      candidates: [{ content: { parts: [{ text: 'Hello' }, { functionCall: { id: 'a' } }] } }],
      usageMetadata: { promptTokenCount: 10, candidatesTokenCount: 7, totalTokenCount: 17 },
    },
  },
])('$path answers in one piece', async ({ path, answer }) => {
  await using server = await startModelServer([
    ['Hel', 'lo', { toolCall: 'read', id: 'a' }, { usage: { output: 7 } }],
  ])
  const response = await fetch(server.url + path, { method: 'POST', body: JSON.stringify({ model: 'm' }) })
  expect(await response.json()).toMatchObject(answer)
  expect(server.requests).toMatchObject([{ model: 'm', streamed: false }])
})

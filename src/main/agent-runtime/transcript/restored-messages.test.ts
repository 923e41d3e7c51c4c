/*
 * Checks how one saved answer, with markers in its text and its steps stored beside it, becomes a
 * row of assistant and tool result messages. `restore` reduces that row to texts and ids, so that
 * one comparison covers grouping, order and white space. The last test looks at the full messages
 * instead.
 */
import { expect, test } from 'vitest'
import type { SessionMessage } from '#main/base/session-message.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import { convertSessionMessagesToAgentMessages } from './restored-messages.ts'

const step = (id: string, fields: Partial<ExecutionStep> = {}): ExecutionStep => ({
  id,
  toolName: 'read',
  params: { path: id },
  status: 'success',
  timestamp: 0,
  result: `${id} 的内容`,
  ...fields,
})

/**
 * The blank lines belong to the saved text. They vanish between two calls of one batch but stay
 * beside other text, hence the many line breaks in the expected values.
 */
const marker = (id: string) => `\n\n⟦korvane-tool:${id}⟧\n\n`

/** Texts as they are, calls and results by their ids. */
function restore(content: string, executionSteps?: ExecutionStep[], fields: Partial<SessionMessage> = {}) {
  // `fields` comes last, so that a test can turn the answer into a failed one.
  const saved: SessionMessage = { role: 'assistant', content, timestamp: 5, executionSteps, ...fields }
  return convertSessionMessagesToAgentMessages([saved], 'm').map((message) => {
    // A result becomes a string and an answer an array, which tells them apart in the expected
    // rows.
    if (message.role === 'toolResult') return `结果 ${message.toolCallId}`
    const parts = typeof message.content === 'string' ? [] : message.content
    return parts.map((part) => (part.type === 'toolCall' ? `调用 ${part.id}` : 'text' in part && part.text))
  })
}

test.each([
  {
    name: 'calls made together are one message',
    content: `开头${marker('a')}${marker('b')}结尾`,
    restored: [['开头\n\n', '调用 a', '调用 b'], '结果 a', '结果 b', ['\n\n结尾']],
  },
  {
    name: 'text between two calls parts them',
    content: `${marker('a')}然后${marker('b')}`,
    restored: [['\n\n', '调用 a'], '结果 a', ['\n\n然后\n\n', '调用 b'], '结果 b'],
  },
  {
    name: 'an unknown marker disappears; calls without a marker come last',
    content: `前⟦korvane-tool:x⟧后${marker('b')}`,
    restored: [['前后\n\n', '调用 b'], '结果 b', ['调用 a'], '结果 a'],
  },
  {
    name: 'a marker that appears twice stands for one call',
    content: `${marker('a')}又${marker('a')}${marker('b')}`,
    restored: [['\n\n', '调用 a'], '结果 a', ['\n\n又\n\n\n\n\n\n', '调用 b'], '结果 b'],
  },
  { name: 'without any marker the calls are lost', content: '只有文字', restored: [['只有文字']] },
])('$name', ({ content, restored }) => {
  // Both steps are there in every case, whichever markers the text has.
  expect(restore(content, [step('a'), step('b')])).toEqual(restored)
})

test('a failed answer is restored as text alone', () => {
  // The marker is cut out and the text on both sides joined, so two line breaks and two more make
  // four.
  expect(restore(`前${marker('a')}后`, [step('a')], { stopReason: 'error' })).toEqual([['前\n\n\n\n后']])
  expect(restore(`前${marker('a')}后`)).toEqual([['前\n\n\n\n后']])
})

test('messages carry what the agent loop reads', () => {
  const messages = convertSessionMessagesToAgentMessages(
    [
      { role: 'system', content: '提示', timestamp: 1 },
      { role: 'user', content: '问', timestamp: 2 },
      {
        role: 'assistant',
        content: marker('a') + marker('b'),
        timestamp: 3,
        executionSteps: [step('a', { error: '没有文件' }), step('b', { result: undefined })],
      },
      { role: 'assistant', content: '半', timestamp: 4, stopReason: 'error' },
    ],
    'm',
  )
  // Four saved messages give five: the system message is dropped, and the answer with two calls
  // brings two results. Step `b` has neither result nor error and gets the fixed sentence.
  expect(messages).toMatchObject([
    { role: 'user', content: [{ type: 'text', text: '问' }] },
    {
      model: 'm',
      stopReason: 'stop',
      timestamp: 3,
      content: [{}, { name: 'read', arguments: { path: 'a' } }, {}],
    },
    { toolName: 'read', isError: true, content: [{ text: '没有文件' }] },
    { isError: false, content: [{ text: '工具执行完成' }] },
    { stopReason: 'error' },
  ])
})

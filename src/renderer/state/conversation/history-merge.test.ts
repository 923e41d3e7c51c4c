/*
 * Checks how loaded history and live messages become one list. Messages are written as short lines
 * of role, round and text; helpers build messages from them and turn the result back into such
 * lines, so a table row shows its whole case. Loaded and live lines get different ids there, which
 * leaves round, text and time to pair them. The later tests set ids, times or the streaming mark
 * by hand where these decide.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { mergeHistoryWithLive } from './history-merge.ts'

const HOUR = 3_600_000

/** `user 3 text` is a message of round 3; `-` stands for no round. */
function read(line: string, fields: Partial<ChatMessage> = {}): ChatMessage {
  // All words after the second are joined again, so a text may hold blanks.
  const [role, round, ...words] = line.split(' ')
  const roundN = round === '-' ? undefined : Number(round)
  return {
    id: '',
    role: role as ChatMessage['role'],
    content: words.join(' '),
    timestamp: HOUR,
    roundN,
    ...fields,
  }
}
const load = (...lines: string[]) => lines.map((line, index) => read(line, { id: `${HOUR}-${index}` }))
const live = (...lines: string[]) => lines.map((line, index) => read(line, { id: `live-${index}` }))
const show = (messages: ChatMessage[]) =>
  messages.map(({ role, roundN = '-', content }) => `${role} ${roundN} ${content}`)

// A row holds a name, the loaded lines, the live ones and the result. In the second row the live
// reply without a round claims its line by text first. Only then does `answ` take the first free
// assistant line of round 1, and its shorter text stays because the loaded line doesn't stream.
test.each<[string, string[], string[], string[]]>([
  [
    'new messages follow the history',
    ['user 1 a', 'assistant 1 b'],
    ['user 2 c', 'assistant 2 d'],
    ['user 1 a', 'assistant 1 b', 'user 2 c', 'assistant 2 d'],
  ],
  [
    'each answer of a round stays its own',
    ['user 1 a', 'assistant 1 answer', 'assistant 1 [人工回复] reply', 'assistant 1 notice'],
    ['assistant 1 answ', 'assistant - [人工回复] reply'],
    ['user 1 a', 'assistant 1 answ', 'assistant 1 [人工回复] reply', 'assistant 1 notice'],
  ],
  ['a message without a round is known by its text', ['user 1 你好'], ['user - 你好'], ['user 1 你好']],
  ['but only once', ['user 1 继续'], ['user - 继续', 'user - 继续'], ['user 1 继续', 'user - 继续']],
  [
    'the last try at an answer replaces the first',
    ['user 1 a', 'assistant 1 whole'],
    ['user 1 a', 'assistant 1 wh', 'assistant 1 whole'],
    ['user 1 a', 'assistant 1 whole'],
  ],
  [
    'older rounds than the history’s stay in front',
    ['user 2 b', 'user 3 c'],
    ['user 1 a', 'user 2 b', 'system - failed'],
    ['user 1 a', 'user 2 b', 'user 3 c', 'system - failed'],
  ],
])('%s', (_, loaded, known, expected) => {
  expect(show(mergeHistoryWithLive(load(...loaded), live(...known)))).toEqual(expected)
})

test('the page knows its own messages better, the history their times and facts', () => {
  const [line] = load('user 1 [参考图1]: /i.png a')
  const [shown] = live('user 1 a')
  const steps = [{ id: 's', toolName: 'bash', status: 'success', timestamp: 1 } as const]
  const loaded = { ...line!, modelId: 'model', executionSteps: steps }
  const image = { id: 'i', path: '/i.png', name: 'i.png', size: 1 }
  // The texts differ, so the shared round 1 pairs the two. An undefined model and an empty step
  // list give way to the loaded values.
  const known = { ...shown!, timestamp: 2, modelId: undefined, executionSteps: [], uploadedImages: [image] }
  expect(mergeHistoryWithLive([loaded], [known])).toEqual([
    { ...known, timestamp: HOUR, modelId: 'model', executionSteps: steps },
  ])
})

test('a page opened in the midst of an answer gets its beginning, and keeps what came since', () => {
  const soFar = read('assistant 1 A long answer', { id: 'm', isStreaming: true })
  // The first text is shorter than the loaded one and yields to it; the second is longer and
  // stays.
  for (const content of ['answer', 'A long answer that goes on']) {
    const [merged] = mergeHistoryWithLive([soFar], [{ ...soFar, content }])
    expect(merged?.content).toMatch(/^A long answer/)
    expect(merged?.content.length).toBeGreaterThanOrEqual(content.length)
  }
})

test('a text that was said long before is another message; an answer that streams is never lost', () => {
  // The live text is dated an hour later, far beyond the 5000 ms allowed, and has no round to
  // match by.
  const old = read('user 1 继续', { timestamp: 0 })
  expect(mergeHistoryWithLive([old], live('user - 继续'))).toHaveLength(2)
  // The finished live answer claims the only loaded line. The second of round 1 would be dropped
  // as an earlier try if it didn't stream.
  const streaming = read('assistant 1 second try', { id: 'n', isStreaming: true })
  expect(
    mergeHistoryWithLive(load('assistant 1 first'), [...live('assistant 1 first'), streaming]),
  ).toHaveLength(2)
})

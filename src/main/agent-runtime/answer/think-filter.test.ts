import { expect, test } from 'vitest'
import { cpuTime } from '#test/support/cpu-time.ts'
import { ThinkFilter } from './think-filter.ts'

/** Filters the deltas of each turn, then ends the run. Thinking comes back in the order of its phases. */
function filter(turns: string[][], end: 'run' | 'tool call' = 'run') {
  const thinking: string[] = []
  const filter = new ThinkFilter({
    begin: () => thinking.push('(open)'),
    progress: (text) => thinking.splice(-1, 1, `${text}…`),
    complete: (text) => thinking.splice(-1, 1, text),
  })
  let answer = ''
  for (const deltas of turns) {
    answer += filter.beginTurn()
    for (const delta of deltas) answer += filter.processThinkingDelta(delta)
  }
  answer += filter.finishUnclosedThinking({ recoverFollowingLines: end === 'run' })
  return { answer, thinking }
}

test.each([
  ['a whole phase', ['<think>plan</think>Answer'], 'Answer', ['plan']],
  ['tags split over deltas', ['<thi', 'nk>x', '</th', 'ink>ok'], 'ok', ['x']],
  ['any case, inner blanks', ['\n<THINKING >x</ thinking>y'], '\ny', ['x']],
  ['phases in a row', ['<think>a</think>\n<think>b</think>c'], '\nc', ['a', 'b']],
  ['tags inside the answer', ['Hello <think>x</think>', '<think>y'], 'Hello <think>x</think><think>y', []],
  ['no tag after all', [' ', '<th', 'e'], ' <the', []],
  ['a held back end', ['\n<th'], '\n<th', []],
])('%s', (_case, deltas, answer, thinking) => {
  expect(filter([deltas])).toEqual({ answer, thinking })
})

test('only text that may still become a tag is held back', () => {
  const filter = new ThinkFilter({ begin() {}, progress() {}, complete() {} })
  expect(['<', 'a<', 'think>'].map((delta) => filter.processThinkingDelta(delta))).toEqual([
    '',
    '<a<',
    'think>',
  ])
})

test('a phase without an end does not swallow the answer', () => {
  const deltas = ['<think>plan\nThe ', 'answer\nis 4']
  expect(filter([deltas])).toEqual({ answer: 'The answer\nis 4', thinking: ['plan'] })
  expect(filter([deltas], 'tool call')).toEqual({ answer: '', thinking: ['plan\nThe answer\nis 4'] })
})

test('every turn may begin with thinking', () => {
  const turns = [['One', ' '], ['<think>x</think>Two'], ['\n'], ['<think>y</think>']]
  expect(filter(turns)).toEqual({ answer: 'One Two\n', thinking: ['x', 'y'] })
})

test.each([
  ['<think>', 'word '],
  ['<think>', '< '],
  ['', '  '],
])('%s%s: long texts take no longer by the piece', (start, piece) => {
  const filter = new ThinkFilter({ begin() {}, progress() {}, complete() {} })
  filter.processThinkingDelta(start)
  const begun = cpuTime()
  for (let count = 0; count < 50_000; count++) filter.processThinkingDelta(piece)
  expect(cpuTime() - begun).toBeLessThan(1000)
})

/*
 * Feeds pieces of chat tool calls through one separator per case and compares the index and id
 * that each piece carries afterwards.
 */
import { expect, test } from 'vitest'
import { createCallSeparator } from './call-ids.ts'

type Piece = [index?: number, id?: string, name?: string]

// In the third case, id `a` already belongs to place 0, so the call at place 1 becomes `a_1`.
test.each<[string, Piece[], string[]]>([
  ['as they should be', [[0, 'a', 'read'], [0], [1, 'b', 'read'], [1]], ['0 a', '0 a', '1 b', '1 b']],
  ['with one index for all', [[0, 'a', 'read'], [0], [0, 'b', 'read'], [0]], ['0 a', '0 a', '1 b', '1 b']],
  [
    'with one id for all',
    [
      [0, 'a', 'read'],
      [1, 'a', 'read'],
    ],
    ['0 a', '1 a_1'],
  ],
  [
    'with a new id in every piece',
    [
      [0, 'a', 'read'],
      [0, 'b'],
      [1, 'c', 'read'],
    ],
    ['0 a', '0 a', '1 c'],
  ],
  [
    'with names alone',
    [[undefined, '', 'read'], [], [undefined, '', 'list']],
    ['0 call_0', '0 call_0', '1 call_1'],
  ],
])('calls that come %s are told apart', (_, pieces, expected) => {
  const separate = createCallSeparator()
  const read = pieces.map(([index, id, name]) => {
    const call = { index, id, function: { name } }
    // The separator changes the piece itself, so `call` is read only after it.
    separate({ choices: [{ delta: { tool_calls: [call] } }] })
    return `${call.index} ${call.id}`
  })
  expect(read).toEqual(expected)
})

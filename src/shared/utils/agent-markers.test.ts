/*
 * Shows that markers go with the surplus line breaks around them, that foreign marks stay, and
 * that trimming is optional.
 */
import { expect, test } from 'vitest'
import { stripAgentMarkers } from './agent-markers.ts'

test('markers leave the text together with their blank lines', () => {
  expect(stripAgentMarkers('Done\n\n⟦korvane-tool:step_1⟧\n\nResult ⟦korvane-file:⟧⟦other:x⟧')).toBe(
    'Done\n\nResult ⟦other:x⟧',
  )
  expect(stripAgentMarkers('\n\n⟦korvane-file:edit:step=a:/w/a.txt⟧\n\n', { trim: false })).toBe('\n\n')
})

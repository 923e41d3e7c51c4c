/*
 * Checks that markers written into an answer text can be found and read back, including the older
 * form without a step id. The last two tests cover what could break the pattern: call ids that
 * contain its delimiters, and markers that were never closed.
 */
import { expect, test } from 'vitest'
import { cpuTime } from '#test/support/cpu-time.ts'
import {
  COMBINED_MARKER_SOURCE,
  formatFileChangeMarker,
  formatToolMarker,
  isMarkerStepId,
  parseFileChangeMarker,
} from './file-change-marker.ts'

test('file markers read back as written, also those of older versions', () => {
  expect(formatFileChangeMarker('edit', 'call_1', '/w/a.txt')).toBe(
    '⟦korvane-file:edit:step=call_1:/w/a.txt⟧',
  )
  // The colon after the drive letter must stay in the path: the step id ends at the first colon
  // behind it, and the path takes all that follows.
  const windowsPath = { action: 'write', stepId: 's1', filePath: 'C:\\w\\a.txt' } as const
  expect(parseFileChangeMarker(formatFileChangeMarker('write', 's1', windowsPath.filePath))).toEqual(
    windowsPath,
  )
  expect(parseFileChangeMarker('⟦korvane-file:edit:/w/a.txt⟧')).toEqual({
    action: 'edit',
    filePath: '/w/a.txt',
  })
  expect(parseFileChangeMarker('⟦korvane-file:delete:/w/a.txt⟧')).toBeNull()
  // Parsing wants the marker alone; text in front of it gives null.
  expect(parseFileChangeMarker('see ⟦korvane-file:edit:/w/a.txt⟧')).toBeNull()
})

test('both kinds of marker are found in one pass', () => {
  const text = `a ${formatToolMarker('t:1')} b ${formatFileChangeMarker('edit', 's', '/x')}`
  // Dropping the full match leaves the four groups: action, step id, path, and the tool marker's
  // step id.
  const found = [...text.matchAll(new RegExp(COMBINED_MARKER_SOURCE, 'g'))].map((match) => match.slice(1))
  expect(found).toEqual([
    [undefined, undefined, undefined, 't:1'],
    ['edit', 's', '/x', undefined],
  ])
})

test('a call id that a marker would cut short is no step id', () => {
  // With `functions.write:0` in a file marker, the step id would read back as `functions.write`
  // and the path would begin with `0:`.
  expect(['call_1', 'functions.write:0', 'a⟧b', ''].map(isMarkerStepId)).toEqual([true, false, false, false])
})

test('markers that were never closed hide no other one, and cost no time', () => {
  const start = cpuTime()
  // Each value has to stop at the next opening. Otherwise an unclosed marker would swallow the
  // valid one at the end, and each of the 30,000 openings would scan the rest of the text, which
  // makes the work quadratic.
  const text = '⟦korvane-tool:a '.repeat(30_000) + formatToolMarker('b')
  const found = [...text.matchAll(new RegExp(COMBINED_MARKER_SOURCE, 'g'))].map(([marker]) => marker)
  expect(found).toEqual([formatToolMarker('b')])
  expect(cpuTime() - start).toBeLessThan(1000)
})

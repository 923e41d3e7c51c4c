/*
 * Covers the three operations on stored steps: cutting long texts, patching file changes by
 * message and step id, and merging a late update with what is saved. Several checks use `toBe`,
 * because untouched lists, steps and messages must come back as the same objects.
 */
import { expect, test } from 'vitest'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'
import { applyHistoryFilePatches, compactHistorySteps, persistedHistorySteps } from './history-ui.ts'

const step = (id: string, fields: Partial<ExecutionStep> = {}): ExecutionStep => ({
  id,
  toolName: 'write',
  status: 'success',
  timestamp: 0,
  ...fields,
})
/**
 * The cast is enough here because the tested functions move these records around without reading
 * their fields.
 */
const change = (id: string) => ({ id, filePath: `/${id}` }) as FileChange

test('only step texts over 12000 characters are cut for the page', () => {
  const short = [step('a', { result: 'x'.repeat(12_000) }), step('b')]
  expect(compactHistorySteps(short)).toBe(short)
  const [first, second] = compactHistorySteps([short[0]!, step('c', { error: 'y'.repeat(12_001) })])!
  expect(first).toBe(short[0])
  // 12,000 characters is still allowed; at 12,001 the text is cut and the notice gives the
  // original length.
  expect(second!.error).toMatch(/^y{12000}\n…\n\[UI .* 12,001 字符\]$/)
  expect(second).not.toHaveProperty('result')
})

test('a patch replaces or clears the file changes of the steps that it names', () => {
  const old = { fileChange: change('old'), fileChanges: [change('old')] }
  const messages = [
    { id: 'm1', executionSteps: [step('a', old), step('b', old), step('c', old)] },
    { id: 'm2', executionSteps: [step('a', old)] },
  ]
  // Step `a` exists in both messages, so this also shows that step ids are matched within their
  // own message. An empty list clears a step, while an unnamed step keeps its changes.
  const patched = applyHistoryFilePatches(messages, [
    {
      id: 'm1',
      steps: [
        { id: 'a', fileChanges: [change('new')] },
        { id: 'b', fileChanges: [] },
      ],
    },
    { id: 'unknown', steps: [] },
  ])
  expect(patched[0]!.executionSteps).toEqual([
    step('a', { fileChange: change('new'), fileChanges: [change('new')] }),
    step('b'),
    step('c', old),
  ])
  expect(patched[1]).toBe(messages[1])
})

test('the saved file changes win over those of a late update', () => {
  const stale = { fileChange: change('stale'), fileChanges: [change('stale')] }
  const incoming = [step('a', { ...stale, result: 'done' }), step('b', stale), step('new', stale)]
  const saved = [step('a'), step('b', { fileChange: change('saved') })]
  // Saved step `a` has no file changes, so the stale ones go but the new result stays. Step `new`
  // isn't saved yet and keeps its own.
  expect(persistedHistorySteps(incoming, saved)).toEqual([
    step('a', { result: 'done' }),
    step('b', { fileChange: change('saved') }),
    step('new', stale),
  ])
  expect(persistedHistorySteps(undefined, saved)).toBeUndefined()
})

/*
 * Checks how snapshots are compared, how successive changes of one file are compacted, and how the
 * remaining records are collected and summarised. The helpers build records whose times are given
 * in minutes and whose ids name path and minute, so an expected id such as `/w/a.txt@10` tells
 * which change survived. The status and line counts of those records come from `compareSnapshots`
 * itself, which is why its own test stands first with literal numbers.
 */
import { expect, test } from 'vitest'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange, FileSnapshot } from '#types/file-change.ts'
import { compactFileChangesInMessages, compareSnapshots, getStepFileChanges } from './file-change.ts'
import { buildFileChangeSummaryMap, collectFileChanges, getFileChangeHistory } from './file-change-summary.ts'

const MINUTE = 60_000
const missing: FileSnapshot = { exists: false, size: 0 }
const binary: FileSnapshot = { exists: true, size: 9, modifiedAt: 0, limitation: 'binary' }

function file(content: string, modifiedMinute: number): FileSnapshot {
  // The length equals the size in bytes only because the tests use ASCII text.
  return { exists: true, size: content.length, modifiedAt: modifiedMinute * MINUTE, content }
}

function change(
  minute: number,
  before: FileSnapshot,
  after: FileSnapshot,
  filePath = '/w/a.txt',
): FileChange {
  // Two changes of one file need different minutes, or they would share an id and be taken for the
  // same record.
  const id = `${filePath}@${minute}`
  const createdAt = minute * MINUTE
  return {
    id,
    toolCallId: id,
    filePath,
    displayPath: filePath,
    before,
    after,
    createdAt,
    ...compareSnapshots(before, after),
  }
}

function step(id: string, ...fileChanges: FileChange[]): ExecutionStep {
  // Fills both the single field and the list, the first record standing in both.
  return { id, toolName: 'edit', status: 'success', timestamp: 0, fileChange: fileChanges[0], fileChanges }
}

test('the status and line counts of two snapshots', () => {
  expect(compareSnapshots(missing, file('a\nb\n', 0))).toEqual({
    status: 'added',
    additions: 2,
    deletions: 0,
  })
  expect(compareSnapshots(file('a\n', 0), missing)).toEqual({ status: 'deleted', additions: 0, deletions: 1 })
  expect(compareSnapshots(missing, missing)).toEqual({ status: 'modified', additions: 0, deletions: 0 })
  // A binary snapshot has no text, so there are no lines to count although the file changed.
  expect(compareSnapshots(file('a\n', 0), binary)).toEqual({ status: 'modified', additions: 0, deletions: 0 })
})

test.each<{ name: string; changes: FileChange[]; left: Partial<FileChange> }>([
  {
    name: 'edits 10 minutes apart become one change',
    changes: [change(0, file('a\n', 0), file('b\n', 0)), change(10, file('b\n', 0), file('b\nc\n', 10))],
    left: { id: '/w/a.txt@10', before: file('a\n', 0), status: 'modified', additions: 2, deletions: 1 },
  },
  {
    name: 'of edits 40 minutes apart only the later stays',
    changes: [change(0, file('a\n', 0), file('b\n', 0)), change(40, file('b\n', 0), file('b\nc\n', 40))],
    left: { id: '/w/a.txt@40', before: file('b\n', 0), additions: 1, deletions: 0 },
  },
  {
    name: 'an edit of a new file counts as adding it',
    changes: [change(0, missing, file('a\n', 0)), change(5, file('a\n', 0), file('b\nc\n', 5))],
    left: { id: '/w/a.txt@5', status: 'added', additions: 2, deletions: 0 },
  },
  {
    name: 'a file made anew begins afresh',
    changes: [change(0, file('a\n', 0), missing), change(1, missing, file('b\n', 1))],
    left: { id: '/w/a.txt@1', status: 'added', additions: 1, deletions: 0 },
  },
])('$name', ({ changes, left }) => {
  // Each change gets a step of its own, so compacting has to work across steps.
  const steps = changes.map((record, index) => step(`s${index}`, record))
  const [message] = compactFileChangesInMessages([{ executionSteps: steps }])
  const [first, last] = message!.executionSteps!
  // The earlier step stays but loses its records; `toEqual` treats a field that is undefined like
  // one that is absent.
  expect(first).toEqual({ id: 's0', toolName: 'edit', status: 'success', timestamp: 0 })
  expect(last!.fileChanges).toEqual([expect.objectContaining(left)])
  // Both fields must hold the same object, not two equal copies.
  expect(last!.fileChange).toBe(last!.fileChanges![0])
  // The steps passed in still have their own records, so compacting must not alter its input.
  expect(steps.map(getStepFileChanges)).toEqual(changes.map((record) => [record]))
})

test('a message list gives one record per file, oldest first', () => {
  const edited = change(3, file('a\n', 0), file('b\n', 3))
  const other = change(1, missing, file('x\n', 1), '/w/x.txt')
  // Leaves only the single field, so the record has to be found without the list.
  const { fileChanges: _, ...withFirstOnly } = step('s2', other)
  const compacted = [{}, { executionSteps: [step('s1', edited), withFirstOnly] }]
  // `other` comes from the later step but was made at minute 1, before `edited` at minute 3.
  expect(collectFileChanges(compacted)).toEqual([other, edited])

  // Gives `/w/a.txt` a second record: three records over two paths make the collecting function
  // compact them.
  const again = change(5, file('b\n', 3), file('a\nc\n', 5))
  const older = [...compacted, { executionSteps: [step('s3', again)] }]
  const changes = collectFileChanges(older)
  expect(changes.map(({ id }) => id)).toEqual(['/w/x.txt@1', '/w/a.txt@5'])
  expect(getFileChangeHistory([again, other, edited], '/w/a.txt')).toEqual([again])
  // `edited` comes last but is older, so it must not replace `again`. The counts are those of
  // `again` alone: b gives way to a and c, two lines added and one deleted.
  expect(buildFileChangeSummaryMap([again, other, edited])).toEqual(
    new Map([
      ['/w/a.txt', { first: again, latest: again, additions: 2, deletions: 1 }],
      ['/w/x.txt', { first: other, latest: other, additions: 1, deletions: 0 }],
    ]),
  )
})

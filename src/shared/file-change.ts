import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange, FileChangeStatus, FileSnapshot } from '#types/file-change.ts'
import { calculateFileDiffStats, type FileDiffStats } from './file-diff-stats.ts'

/** Changes of a file that was left alone for no longer than this belong together. */
export const FILE_CHANGE_WINDOW_MS = 30 * 60 * 1000

export interface MessageWithSteps {
  executionSteps?: ExecutionStep[]
}

export interface FileChangeLocation {
  change: FileChange
  messageIndex: number
  stepIndex: number
}

/** Absent for an existing file whose text wasn't captured. */
export function getSnapshotText(snapshot: FileSnapshot): string | undefined {
  return snapshot.exists ? snapshot.content : ''
}

/** What became of a file between two snapshots. */
export function compareSnapshots(
  before: FileSnapshot,
  after: FileSnapshot,
): FileDiffStats & { status: FileChangeStatus } {
  const beforeText = getSnapshotText(before)
  const afterText = getSnapshotText(after)
  const stats =
    beforeText === undefined || afterText === undefined
      ? { additions: 0, deletions: 0 }
      : calculateFileDiffStats(beforeText, afterText)
  if (before.exists === after.exists) return { status: 'modified', ...stats }
  return { status: after.exists ? 'added' : 'deleted', ...stats }
}

export function mergeFileChanges(first: FileChange, latest: FileChange): FileChange {
  return { ...latest, before: first.before, ...compareSnapshots(first.before, latest.after) }
}

export function getStepFileChanges(step: ExecutionStep): FileChange[] {
  if (step.fileChanges?.length) return step.fileChanges
  return step.fileChange ? [step.fileChange] : []
}

/** A copy of the step that has these file changes and no others. */
export function withFileChanges(step: ExecutionStep, fileChanges: FileChange[] = []): ExecutionStep {
  const { fileChange: _first, fileChanges: _all, ...rest } = step
  return fileChanges.length ? { ...rest, fileChange: fileChanges[0], fileChanges } : rest
}

/**
 * Leaves one cumulative record per file, on the step that changed it last: the changes since the file had last been
 * left alone for longer than the window. Older ones disappear.
 */
export function compactFileChangesInMessages<Message extends MessageWithSteps>(
  messages: Message[],
  windowMs = FILE_CHANGE_WINDOW_MS,
): Message[] {
  const locations = messages.flatMap((message, messageIndex) =>
    (message.executionSteps ?? []).flatMap((step, stepIndex) =>
      getStepFileChanges(step).map((change) => ({ change, messageIndex, stepIndex })),
    ),
  )
  const compacted = compactFileChangeLocations(locations, windowMs)
  return messages.map((message, messageIndex) => {
    if (!message.executionSteps) return { ...message }
    const changesOfSteps = compacted.get(messageIndex)
    const executionSteps = message.executionSteps.map((step, stepIndex) =>
      withFileChanges(step, changesOfSteps?.get(stepIndex)),
    )
    return { ...message, executionSteps }
  })
}

/** The same for changes taken out of their messages. Answers message index → step index → the step's records. */
export function compactFileChangeLocations(
  locations: FileChangeLocation[],
  windowMs = FILE_CHANGE_WINDOW_MS,
): Map<number, Map<number, FileChange[]>> {
  const windows = new Map<string, { first: FileChange; latest: FileChangeLocation }>()
  for (const location of locations.toSorted((a, b) => a.change.createdAt - b.change.createdAt)) {
    const { change } = location
    const open = windows.get(change.filePath)
    const untouchedSince = change.before.modifiedAt
    const continues = untouchedSince !== undefined && change.createdAt - untouchedSince <= windowMs
    windows.set(change.filePath, { first: open && continues ? open.first : change, latest: location })
  }

  const compacted = new Map<number, Map<number, FileChange[]>>()
  for (const { first, latest } of windows.values()) {
    const change = first === latest.change ? first : mergeFileChanges(first, latest.change)
    const changesOfSteps = compacted.get(latest.messageIndex) ?? new Map<number, FileChange[]>()
    compacted.set(latest.messageIndex, changesOfSteps)
    changesOfSteps.set(latest.stepIndex, [...(changesOfSteps.get(latest.stepIndex) ?? []), change])
  }
  return compacted
}

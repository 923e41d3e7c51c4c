/*
 * Gathers the file changes recorded in the steps of a conversation and reduces them to what a list
 * or summary needs. `collectFileChanges` yields sorted records, and the other functions take such
 * lists and narrow them to one path, one summary, or a map of summaries by path. Sorting works on
 * copies, so the caller's arrays keep their order, while the records themselves are shared and not
 * cloned.
 */
import type { FileChange } from '#types/file-change.ts'
import {
  compactFileChangesInMessages,
  compareSnapshots,
  getStepFileChanges,
  type MessageWithSteps,
} from './file-change.ts'

export interface FileChangeSummary {
  first: FileChange
  latest: FileChange
  additions: number
  deletions: number
}

/** Hands out the records themselves: they hold whole file texts. */
export function extractFileChangesFromMessages(messages: MessageWithSteps[]): FileChange[] {
  // Messages without steps add nothing.
  return messages.flatMap((message) => (message.executionSteps ?? []).flatMap(getStepFileChanges))
}

/** One record per file, oldest first. */
export function collectFileChanges(messages: MessageWithSteps[]): FileChange[] {
  let changes = extractFileChangesFromMessages(messages)
  const paths = new Set(changes.map((change) => change.filePath))
  // Histories saved by older versions hold every single change.
  if (paths.size < changes.length) {
    // Reached when some path occurs twice, for example three records over two files. Compacting
    // joins or drops the earlier ones, at the cost of comparing texts again.
    changes = extractFileChangesFromMessages(compactFileChangesInMessages(messages))
  }
  // A record met twice under one id is kept once, in its last occurrence.
  return sortByTime([...new Map(changes.map((change) => [change.id, change])).values()])
}

/** The current record of one file: a list of one, or empty. */
export function getFileChangeHistory(changes: FileChange[], filePath: string): FileChange[] {
  // `slice(-1)` gives an empty list when no record matches, where `at(-1)` would give undefined.
  return sortByTime(changes.filter((change) => change.filePath === filePath)).slice(-1)
}

/**
 * Spans the whole list, from the state before the oldest change to the state after the newest. It
 * doesn't look at paths, so the caller must pass the records of a single file. An empty list gives
 * undefined.
 */
export function summarizeFileChangeHistory(changes: FileChange[]): FileChangeSummary | undefined {
  const sorted = sortByTime(changes)
  const first = sorted[0]
  const latest = sorted.at(-1)
  if (!first || !latest) return undefined
  // A single record already has its counts. For several, adding them up would count lines that a
  // later edit took back: from a to b and back to a is no change overall.
  const { additions, deletions } = first === latest ? latest : compareSnapshots(first.before, latest.after)
  return { first, latest, additions, deletions }
}

/** For many lookups by path. */
export function buildFileChangeSummaryMap(changes: FileChange[]): Map<string, FileChangeSummary> {
  const summaries = new Map<string, FileChangeSummary>()
  for (const change of changes) {
    const known = summaries.get(change.filePath)
    // Keeps the newer record whatever the order of the input; at equal times the later one in the
    // list wins.
    if (known && known.latest.createdAt > change.createdAt) continue
    const { additions, deletions } = change
    summaries.set(change.filePath, { first: change, latest: change, additions, deletions })
  }
  return summaries
}

/**
 * The sort is stable, so records of the same time keep their order in the list.
 */
function sortByTime(changes: FileChange[]): FileChange[] {
  return changes.toSorted((a, b) => a.createdAt - b.createdAt)
}

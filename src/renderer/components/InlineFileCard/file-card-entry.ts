import { getStepFileChanges } from '#shared/file-change.ts'
import type { FileChangeMarker } from '#shared/file-change-marker.ts'
import { buildFileChangeSummaryMap, type FileChangeSummary } from '#shared/file-change-summary.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'

export interface FileCardEntry extends FileChangeMarker {
  resolvedFilePath: string
  /** The change that the marker's step made to the file. */
  fileChange?: FileChange
  /** What became of the file in the whole conversation. */
  changeSummary?: FileChangeSummary
}

/** One entry per file: in the place of its first marker, with what the last one tells. */
export function resolveFileCards(
  files: FileChangeMarker[],
  stepLookup: Map<string, ExecutionStep>,
  fileChanges: FileChange[],
): FileCardEntry[] {
  const summaries = getSummaries(fileChanges)
  const lastMarkers = [...new Map(files.map((file) => [file.filePath, file])).values()]
  const entries = lastMarkers.map((file) => {
    const step = file.stepId === undefined ? undefined : stepLookup.get(file.stepId)
    const changes = step ? getStepFileChanges(step) : []
    // A command may name the file in another way than its change does.
    const fileChange =
      changes.find((change) => change.filePath === file.filePath) ??
      (changes.length === 1 ? changes[0] : undefined)
    const resolvedFilePath = fileChange?.filePath ?? file.filePath
    return { ...file, resolvedFilePath, fileChange, changeSummary: summaries.get(resolvedFilePath) }
  })
  return [...new Map(entries.map((entry) => [entry.resolvedFilePath, entry])).values()]
}

const summariesOfLists = new WeakMap<FileChange[], Map<string, FileChangeSummary>>()

/** All cards of a conversation ask for those of the same list. */
function getSummaries(fileChanges: FileChange[]): Map<string, FileChangeSummary> {
  const known = summariesOfLists.get(fileChanges)
  if (known) return known
  const summaries = buildFileChangeSummaryMap(fileChanges)
  summariesOfLists.set(fileChanges, summaries)
  return summaries
}

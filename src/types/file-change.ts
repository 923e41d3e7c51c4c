/** Why a file's text was not captured: over 1 MiB, a NUL byte, over 5000 lines, or a failed read. */
export type FileSnapshotLimitation = 'too-large' | 'binary' | 'too-many-lines' | 'read-error'

/** The state of one path at one moment. */
export interface FileSnapshot {
  exists: boolean
  /** Bytes; 0 when the path named nothing. */
  size: number
  /** Milliseconds since the epoch, possibly with a fraction. */
  modifiedAt?: number
  lineCount?: number
  content?: string
  limitation?: FileSnapshotLimitation
  /** The failure text of a `read-error`. */
  error?: string
}

export type FileChangeStatus = 'added' | 'deleted' | 'modified'

/** One change of one file by one tool call, or several such changes merged into one. */
export interface FileChange {
  id: string
  toolCallId: string
  /** The absolute path: changes of one file are found by it. */
  filePath: string
  /** The path as the tool call named it. */
  displayPath: string
  status: FileChangeStatus
  before: FileSnapshot
  after: FileSnapshot
  /** Counted in lines; 0 unless the texts of both snapshots are known. */
  additions: number
  deletions: number
  createdAt: number
}

/** New file changes for some steps of one saved message. An empty list clears a step's changes. */
export interface HistoryFilePatch {
  /** The message's id. */
  id: string
  steps: { id: string; fileChanges: FileChange[] }[]
}

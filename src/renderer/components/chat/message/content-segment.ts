export interface FileMarkerItem {
  action: 'write' | 'edit'
  /** Absent in older markers. */
  stepId?: string
  filePath: string
}

/** One piece of an answer's text, cut at the markers in it. */
export type ContentSegment =
  | { type: 'text'; text: string }
  | { type: 'file-group'; files: FileMarkerItem[] }
  | { type: 'tool-group'; toolStepIds: string[] }

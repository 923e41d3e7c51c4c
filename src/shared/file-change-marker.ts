/** A marker that was never closed ends where the next one begins: none is searched for through the whole text. */
const MARKER_VALUE = '((?:(?!⟦korvane-)[^⟧])+)'

/**
 * An answer text points at its steps and files by markers, from which the page makes cards. These are the sources of
 * the patterns that find them. Groups of this one: action, step id (absent in markers of older versions), path.
 */
export const FILE_MARKER_SOURCE = `⟦korvane-file:(write|edit):(?:step=([^:⟧]+):)?${MARKER_VALUE}⟧`
/** Group: step id. */
export const TOOL_MARKER_SOURCE = `⟦korvane-tool:${MARKER_VALUE}⟧`
/** Groups: those of the file marker, then that of the tool marker. */
export const COMBINED_MARKER_SOURCE = `${FILE_MARKER_SOURCE}|${TOOL_MARKER_SOURCE}`

export type FileMarkerAction = 'write' | 'edit'

export interface FileChangeMarker {
  action: FileMarkerAction
  stepId?: string
  filePath: string
}

/** Whether markers with this step id read back as they were written. Providers choose their call ids freely. */
export function isMarkerStepId(stepId: string): boolean {
  return /^[^:⟧]+$/.test(stepId)
}

export function formatToolMarker(stepId: string): string {
  return `⟦korvane-tool:${stepId}⟧`
}

export function formatFileChangeMarker(action: FileMarkerAction, stepId: string, filePath: string): string {
  return `⟦korvane-file:${action}:step=${stepId}:${filePath}⟧`
}

export function parseFileChangeMarker(marker: string): FileChangeMarker | null {
  const match = new RegExp(`^${FILE_MARKER_SOURCE}$`).exec(marker)
  if (!match) return null
  const [, action, stepId, filePath] = match
  return { action: action as FileMarkerAction, stepId, filePath: filePath! }
}

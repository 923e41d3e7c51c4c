import type { FileChange } from './file-change.ts'

export type ExecutionStepStatus = 'running' | 'success' | 'error'

/** One tool call or one thinking phase of a user message's run. */
export interface ExecutionStep {
  /** The model's tool call id, or a fresh `step-` id. The answer text's tool markers name it. */
  id: string
  /** `thinking` for a thinking phase. */
  toolName: string
  /** Only on steps of older versions: the page finds the label by the tool's name. */
  toolLabel?: string
  params?: Record<string, unknown>
  status: ExecutionStepStatus
  timestamp: number
  /** Milliseconds since `timestamp` at the last change of `status`. */
  duration?: number
  /** The text of the tool's result so far, or the thinking text. */
  result?: string
  /** The result text of a failed call. */
  error?: string
  /** The first of `fileChanges`. */
  fileChange?: FileChange
  /** One cumulative record per file, on the step that changed it last. */
  fileChanges?: FileChange[]
}

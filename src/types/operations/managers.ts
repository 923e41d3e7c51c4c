import type { NoInput, Operation, Result } from './operation.ts'

/** What is asked of a manager: `action` decides which other fields it reads. */
export interface ManagerRequest {
  action: string
  [field: string]: unknown
}

type Fields = Record<string, unknown>

export interface ManagerOperations {
  'skill-manager': Operation<ManagerRequest, Result<Fields>>
  /** A failure's text stands in `message`. */
  'scheduled-task': Operation<ManagerRequest, { success: boolean; message?: string } & Fields>
  'environment-check': Operation<{ action: string }, Result<{ data?: unknown; message?: string }>>
  'system-prompt:invalidate': Operation<NoInput, undefined>
}

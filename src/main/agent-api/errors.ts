import { getSafeErrorMessage } from '#shared/utils/errors.ts'

/** Callers tell failures apart by these codes; each has one HTTP status for ever. */
export const ERROR_STATUS_MAP = {
  UNAUTHORIZED: 401,
  MESSAGE_REQUIRED: 400,
  CALLBACK_URL_REQUIRED: 400,
  CALLBACK_URL_INVALID: 400,
  CALLBACK_README_REQUIRED: 400,
  AGENT_NOT_FOUND: 404,
  WORK_PROMPT_FORBIDDEN: 403,
  WORKSPACE_INVALID: 400,
  AGENT_DELETE_FORBIDDEN: 403,
  AGENT_GROUP_NOT_FOUND: 404,
  AGENT_GROUP_DELETE_FORBIDDEN: 403,
  AGENT_RESOLVE_FAILED: 500,
  TIMEOUT: 504,
  AGENT_ERROR: 500,
  INTERNAL_ERROR: 500,
  TOOL_NOT_ALLOWED: 403,
  TOOL_ARGUMENTS_INVALID: 400,
  TOOL_UNAVAILABLE: 404,
  TOOL_TIMEOUT: 504,
  TOOL_EXECUTION_FAILED: 500,
} as const

export type ErrorCode = keyof typeof ERROR_STATUS_MAP

/** What a caller is told of a failure. */
export class AgentApiError extends Error {
  override readonly name = 'AgentApiError'
  readonly code: ErrorCode

  constructor(code: ErrorCode, message: string) {
    super(message)
    this.code = code
  }
}

export function toAgentApiError(error: unknown, code: ErrorCode): AgentApiError {
  return error instanceof AgentApiError ? error : new AgentApiError(code, describeFailure(error))
}

/** Failures of the file system name the file, which is nobody else's business. */
function describeFailure(error: unknown): string {
  const { path, dest } = Object(error) as NodeJS.ErrnoException & { dest?: string }
  return [path, dest]
    .filter((place) => typeof place === 'string' && place !== '')
    .reduce<string>((text, place) => text.replaceAll(`'${place}'`, '…'), getSafeErrorMessage(error))
}

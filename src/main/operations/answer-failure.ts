import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger, type Logger } from '#shared/utils/logger.ts'
import type { Failure } from '#types/operations/operation.ts'
import type { HandlerContext } from './group.ts'

interface FailureOptions<Fields> {
  /** Says in the log what failed. Without it, only the caller gets to know. */
  logText?: string
  logger?: Logger
  /** Come along with the failure. */
  fields?: Fields
}

/** Wraps a body so that its failure becomes its answer, as a text for the user, instead of failing the call. */
export function answerFailure<Input, Answer, Fields extends object = object>(
  body: (input: Input, context: HandlerContext) => Answer | Promise<Answer>,
  { logText, logger = createLogger('IPC'), fields }: FailureOptions<Fields> = {},
): (input: Input, context: HandlerContext) => Promise<Answer | (Failure & Fields)> {
  return async (input, context) => {
    try {
      return await body(input, context)
    } catch (error) {
      const text = getErrorMessage(error)
      if (logText) logger.error(logText, text)
      return { success: false, error: text, ...(fields as Fields) }
    }
  }
}

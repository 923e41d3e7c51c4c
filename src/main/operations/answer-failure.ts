import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Failure } from '#types/operations/operation.ts'
import type { HandlerContext } from './group.ts'

const logger = createLogger('IPC')

/**
 * Wraps a body so that its failure becomes its answer instead of failing the call: a text for the user, beside the
 * given fields. The log gets it too when `logText` says what failed.
 */
export function answerFailure<Input, Answer, Fields extends object = object>(
  body: (input: Input, context: HandlerContext) => Answer | Promise<Answer>,
  { logText, fields }: { logText?: string; fields?: Fields } = {},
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

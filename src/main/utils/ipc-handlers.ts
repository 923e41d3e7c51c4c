import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Failure } from '#types/operations/operation.ts'

export interface SuccessResponse<T> {
  success: true
  data: T
  message?: string
}

/** Every handler takes one request object. The page sends what it likes: `input` is untrusted. */
export type RequestHandler<T = unknown> = (input: unknown) => T | Promise<T>

const logger = createLogger('IPC Error')

export function createSuccessResponse<T>(data: T, message?: string): SuccessResponse<T> {
  return { success: true, data, message }
}

export function createErrorResponse(error: unknown): Failure {
  return { success: false, error: getErrorMessage(error) }
}

/** The page gets the handler's answer in `data`, and a failure as an answer instead of a rejected call. */
export function wrapIpcHandler<T>(handler: RequestHandler<T>) {
  return async (input: unknown): Promise<SuccessResponse<T> | Failure> => {
    try {
      return { success: true, data: await handler(input) }
    } catch (error) {
      logger.error(getErrorMessage(error))
      return createErrorResponse(error)
    }
  }
}

export function registerIpcHandler(
  shell: Pick<DesktopShell, 'handle'>,
  channel: string,
  handler: RequestHandler,
): void {
  shell.handle(channel, wrapIpcHandler(handler))
}

export function registerIpcHandlers(
  shell: Pick<DesktopShell, 'handle'>,
  handlers: Record<string, RequestHandler>,
): void {
  for (const [channel, handler] of Object.entries(handlers)) registerIpcHandler(shell, channel, handler)
}

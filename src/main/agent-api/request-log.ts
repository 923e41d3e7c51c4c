import { randomBytes } from 'node:crypto'
import type { Request, Response } from 'express'
import { createLogger } from '#shared/utils/logger.ts'
import { type AgentApiError, ERROR_STATUS_MAP } from './errors.ts'

/** What the log and the answers say of a request. */
export interface RequestLogContext {
  reqId: string
  method: string
  urlPath: string
  /** Only where callers are not all on this machine. */
  clientIp?: string
}

export function genRequestId(): string {
  return `req_${randomBytes(4).toString('hex')}`
}

/** As far as the proxy before the service can be believed: for the log only. */
export function getClientIp(request: Pick<Request, 'headers' | 'socket'>): string {
  const forwarded = [request.headers['x-forwarded-for']].flat().join(',').split(',')[0]?.trim()
  return forwarded || request.socket.remoteAddress || '-'
}

/** Refusals are normal answers of the service, so they aren't errors in the log. */
export function log({ reqId, method, urlPath, clientIp }: RequestLogContext, message: string): void {
  const component = ['AgentAPI', reqId, ...(clientIp ? [clientIp] : [])].join('][')
  createLogger(component).info(`${method} ${urlPath} - ${message}`)
}

export function sendError(
  response: Pick<Response, 'status'>,
  context: RequestLogContext,
  { code, message }: AgentApiError,
): void {
  const status = ERROR_STATUS_MAP[code]
  log(context, `❌ ${status} ${code} - ${message}`)
  response.status(status).json({ success: false, errorCode: code, error: message, requestId: context.reqId })
}

import type { Request, RequestHandler, Response } from 'express'
import { AgentApiError, type ErrorCode, toAgentApiError } from './errors.ts'
import { sendOpenAIError } from './messages/openai.ts'
import { genRequestId, log, type RequestLogContext, sendError } from './request-log.ts'
import { isCurrentToken } from './token.ts'

type Handle = (request: Request, context: RequestLogContext, response: Response) => unknown

/** Comes before all that follows here. */
export function identifyRequests(getClientIp?: (request: Request) => string): RequestHandler {
  return (request, response, next) => {
    response.locals.identity = { reqId: genRequestId(), clientIp: getClientIp?.(request) }
    next()
  }
}

/** For a handler that writes its answer itself, or fails before it. Without a code of its own, a failure gets this one. */
export function respond(failure: ErrorCode, handle: Handle): RequestHandler {
  return async (request, response) => {
    const context = describeRequest(request, response)
    try {
      await handle(request, context, response)
    } catch (error) {
      sendError(response, context, toAgentApiError(error, failure))
    }
  }
}

/** For a handler that answers the fields of its answer, or fails. */
export function respondWithFields(
  failure: ErrorCode,
  handle: (request: Request, context: RequestLogContext) => object | Promise<object>,
): RequestHandler {
  return respond(failure, async (request, context, response) => {
    const fields = await handle(request, context)
    response.json({ success: true, requestId: context.reqId, ...fields })
  })
}

/** Lets nobody pass who doesn't know the current token. */
export const requireToken: RequestHandler = (request, response, next) => {
  const context = describeRequest(request, response)
  const [, token = ''] = /^Bearer (.+)$/s.exec(request.headers.authorization ?? '') ?? []
  if (isCurrentToken(token)) {
    next()
  } else if (context.urlPath === '/v1/chat/completions') {
    log(context, '❌ 401 invalid_api_key')
    const options = { type: 'authentication_error', code: 'invalid_api_key' }
    sendOpenAIError(response, 401, 'Invalid token', options)
  } else {
    sendError(response, context, new AgentApiError('UNAUTHORIZED', 'Invalid token'))
  }
}

function describeRequest(request: Request, response: Response): RequestLogContext {
  const urlPath = request.baseUrl + (request.route?.path ?? request.path)
  const context: RequestLogContext = { ...response.locals.identity, method: request.method, urlPath }
  response.set('X-Request-Id', context.reqId)
  return context
}

import express, { type Request, type RequestHandler, type Response, type Router } from 'express'
import { APP_VERSION } from '#shared/constants/app-info.ts'
import {
  handleCreateAgentApiTab,
  handleDeleteAgent,
  handleDeleteAgentGroup,
  handleStopAgent,
  handleWorkPromptRequest,
  listAgents,
} from './agents.ts'
import { handleDirectToolCall, handleDirectToolList } from './direct-tools.ts'
import { AgentApiError, type ErrorCode, toAgentApiError } from './errors.ts'
import { handleDownloadTabHistory } from './history.ts'
import type { AgentApiHost } from './host.ts'
import { handleAgentApiMessage } from './message.ts'
import { handleNativeMessageStream } from './message-stream.ts'
import { listModels } from './models.ts'
import { handleOpenAIChatCompletion, sendOpenAIError } from './openai.ts'
import { genRequestId, log, type RequestLogContext, sendError } from './request-log.ts'
import { isCurrentToken } from './token.ts'

type Handle = (request: Request, context: RequestLogContext, response: Response) => unknown

/** All routes of the Agent API, to be mounted at `/v1` behind a parser of JSON bodies. */
export function createAgentApiRouter(host: AgentApiHost): Router {
  const { service, tools } = host
  const router = express.Router()

  /** A route whose handler answers the fields of its answer, or fails. */
  const serve = (failure: ErrorCode, handle: Handle) =>
    respond(failure, async (request, context, response) => {
      const fields = Object(await handle(request, context, response))
      response.json({ success: true, requestId: context.reqId, ...fields })
    })
  /** A route whose handler writes its answer itself. */
  const respond =
    (failure: ErrorCode, handle: Handle): RequestHandler =>
    async (request, response) => {
      const context = describeRequest(host, request, response)
      try {
        await handle(request, context, response)
      } catch (error) {
        sendError(response, context, toAgentApiError(error, failure))
      }
    }

  router.get('/favicon.ico', (_request, response) => {
    response.status(204).end()
  })
  router.use(requireToken(host))

  router.post(
    '/message',
    respond('AGENT_ERROR', async ({ body }, context, response) => {
      if (body?.stream === true) return handleNativeMessageStream(body, response, context, host)
      const fields = await handleAgentApiMessage(body, context, host)
      response.json({ success: true, requestId: context.reqId, ...fields })
    }),
  )
  router.post(
    '/chat/completions',
    respond('AGENT_ERROR', ({ body }, context, response) =>
      handleOpenAIChatCompletion(body, response, context, host),
    ),
  )
  router.get(
    '/agent',
    serve('INTERNAL_ERROR', (_request, context) => listAgents(service, context)),
  )
  router.get(
    '/agent/:agentId/history',
    respond('INTERNAL_ERROR', ({ params }, context, response) =>
      handleDownloadTabHistory(`${params.agentId}`, context, response, service),
    ),
  )
  router.get(
    '/models',
    serve('INTERNAL_ERROR', (_request, context) => listModels(context)),
  )
  router.post(
    '/stop',
    serve('AGENT_ERROR', ({ body }, context) => handleStopAgent(body, context, service)),
  )
  router.delete(
    '/agent/:agentId',
    serve('INTERNAL_ERROR', ({ params }, context) =>
      handleDeleteAgent(`${params.agentId}`, context, service),
    ),
  )
  router.delete(
    '/agent-groups/:groupId',
    serve('INTERNAL_ERROR', ({ params }, context) =>
      handleDeleteAgentGroup(`${params.groupId}`, context, service),
    ),
  )
  router.post(
    '/agent/new',
    serve('INTERNAL_ERROR', ({ body }, context) => handleCreateAgentApiTab(body, context, service)),
  )
  router.post(
    '/agent/work-prompt',
    serve('INTERNAL_ERROR', ({ body }, context) => handleWorkPromptRequest(body, context, service)),
  )
  router.get(
    '/tools',
    serve('TOOL_EXECUTION_FAILED', () => handleDirectToolList(tools)),
  )
  router.post(
    '/tools/call',
    serve('TOOL_EXECUTION_FAILED', ({ body }) => handleDirectToolCall(body, tools)),
  )
  router.get(
    '/status',
    serve('INTERNAL_ERROR', (_request, context) => {
      log(context, '✅')
      return {
        version: APP_VERSION,
        mainAgentId: 'default',
        agentCount: service.getAllTabs().length,
        uptime: Math.floor(process.uptime()),
      }
    }),
  )
  return router
}

/** Lets nobody pass who doesn't know the current token. */
export function requireToken(host: Pick<AgentApiHost, 'getClientIp'>): RequestHandler {
  return (request, response, next) => {
    const context = describeRequest(host, request, response)
    const [, token = ''] = /^Bearer (.+)$/s.exec(request.headers.authorization ?? '') ?? []
    if (isCurrentToken(token)) {
      next()
    } else if (context.urlPath === '/v1/chat/completions') {
      log(context, '❌ 401 invalid_api_key')
      sendOpenAIError(response, 401, 'Invalid token', {
        type: 'authentication_error',
        code: 'invalid_api_key',
      })
    } else {
      sendError(response, context, new AgentApiError('UNAUTHORIZED', 'Invalid token'))
    }
  }
}

/** The id stays the same for all who ask during the request. */
function describeRequest(
  host: Pick<AgentApiHost, 'getClientIp'>,
  request: Request,
  response: Response,
): RequestLogContext {
  response.locals.requestId ??= genRequestId()
  const reqId: string = response.locals.requestId
  response.set('X-Request-Id', reqId)
  const urlPath = request.baseUrl + (request.route?.path ?? request.path)
  return { reqId, method: request.method, urlPath, clientIp: host.getClientIp?.(request) }
}

/*
 * Ties the paths of the Agent API to their handlers. A request first gets its identity, then
 * passes the token check unless it asks for the reference, the demo page or the icon, and then
 * reaches one handler. Wrappers from `respond.ts` turn failures into error answers and, for most
 * routes, write the successful ones too. Express goes through the entries in order, so their
 * places matter.
 */
import express, { type Router } from 'express'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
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
import { handleDownloadTabHistory } from './history.ts'
import type { AgentApiHost } from './host.ts'
import { handleAgentApiMessage } from './messages/message.ts'
import { handleNativeMessageStream } from './messages/message-stream.ts'
import { handleOpenAIChatCompletion } from './messages/openai.ts'
import { listModels } from './models.ts'
import { serveDemo, serveReadme } from './pages.ts'
import { log } from './request-log.ts'
import { identifyRequests, requireToken, respond, respondWithFields } from './respond.ts'

/** All routes of the Agent API, to be mounted at `/v1` behind a parser of JSON bodies. */
export function createAgentApiRouter(host: AgentApiHost): Router {
  const { service, tools } = host
  const router = express.Router()
  // Must stay first: `describeRequest`, which the token check and the wrapped handlers call, reads
  // the request id that is stored here.
  router.use(identifyRequests(host.getClientIp))
  router.get('/readme', serveReadme(host))
  router.get('/demo', serveDemo(host))
  router.get('/favicon.ico', (_request, response) => {
    response.status(204).end()
  })
  // Guards what is registered below it, and unknown paths as well. A route moved above this line
  // would be open to everybody.
  router.use(requireToken)

  router.post(
    '/message',
    respond('AGENT_ERROR', async ({ body }, context, response) => {
      // Only the boolean `true` starts a stream; the string `"true"` gets the ordinary answer. The
      // stream writes its response itself, so this route uses `respond` and builds the usual
      // fields by hand for the other case.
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
    respondWithFields('INTERNAL_ERROR', (_request, context) => listAgents(service, context)),
  )
  // Uses `respond`, since the answer is a file to download and not JSON fields.
  router.get(
    '/agent/:agentId/history',
    respond('INTERNAL_ERROR', ({ params }, context, response) =>
      handleDownloadTabHistory(`${params.agentId}`, context, response, service),
    ),
  )
  router.get(
    '/models',
    respondWithFields('INTERNAL_ERROR', (_request, context) => listModels(context)),
  )
  router.post(
    '/stop',
    respondWithFields('AGENT_ERROR', ({ body }, context) => handleStopAgent(body, context, service)),
  )
  // Express has decoded the parameter by now: `agent/%20` arrives as a single blank, not as three
  // characters.
  router.delete(
    '/agent/:agentId',
    respondWithFields('INTERNAL_ERROR', ({ params }, context) =>
      handleDeleteAgent(`${params.agentId}`, context, service),
    ),
  )
  router.delete(
    '/agent-groups/:groupId',
    respondWithFields('INTERNAL_ERROR', ({ params }, context) =>
      handleDeleteAgentGroup(`${params.groupId}`, context, service),
    ),
  )
  // Can't be mistaken for an agent called `new`, as the routes with `:agentId` take no POST.
  router.post(
    '/agent/new',
    respondWithFields('INTERNAL_ERROR', ({ body }, context) =>
      handleCreateAgentApiTab(body, context, service),
    ),
  )
  router.post(
    '/agent/work-prompt',
    respondWithFields('INTERNAL_ERROR', ({ body }, context) =>
      handleWorkPromptRequest(body, context, service),
    ),
  )
  router.get(
    '/tools',
    respondWithFields('TOOL_EXECUTION_FAILED', () => handleDirectToolList(tools)),
  )
  // The code given here is for failures that bring none of their own, so refused tools and
  // timeouts keep theirs.
  router.post(
    '/tools/call',
    respondWithFields('TOOL_EXECUTION_FAILED', ({ body }) => handleDirectToolCall(body, tools)),
  )
  router.get(
    '/status',
    respondWithFields('INTERNAL_ERROR', (_request, context) => {
      // Counts the agents at the time of the call. The uptime is that of the whole process in full
      // seconds: 59.9 gives 59.
      log(context, '✅')
      return {
        version: APP_VERSION,
        mainAgentId: MAIN_TAB_ID,
        agentCount: service.getAllTabs().length,
        uptime: Math.floor(process.uptime()),
      }
    }),
  )
  return router
}

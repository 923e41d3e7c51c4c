/*
 * Takes a message from an API request to an agent and, where wanted, waits for the reply. Each
 * path finds or creates the agent, adds the attachments and goes through `dispatch`, which gives
 * messages for the same agent their turn, to `handOver`, which calls the gateway. Replies don't
 * come back from that call but through a handler registered under the request's id, so the handler
 * has to be in place before the message is sent.
 */
import {
  findAgent,
  findOrCreateAgent,
  isApiCreated,
  type TargetAgent,
} from '#main/agent-api/created-agents.ts'
import { AgentApiError } from '#main/agent-api/errors.ts'
import type { AgentApiHost } from '#main/agent-api/host.ts'
import { log, type RequestLogContext } from '#main/agent-api/request-log.ts'
import { inTurn } from '#main/base/in-turn.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { stripAgentMarkers } from '#shared/utils/agent-markers.ts'
import { type AppliedAgentOptions, applyAgentApiTabOptions } from './agent-options.ts'
import { readCallback } from './callback.ts'
import { addAttachments, extractOutputFiles } from './message-files.ts'
import { type MessageRequest, readMessageRequest } from './message-request.ts'
import { collectReply, createTimeoutError, readTimeout } from './reply.ts'
import type { RequestEventHandler } from './request-stream.ts'

/** Answers the reply, or, for a caller who doesn't wait, that the message was handed over. */
export async function handleAgentApiMessage(
  body: unknown,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<object> {
  const startedAt = Date.now()
  const request = readMessageRequest(body)
  logRequest(request, context, request.waitReply ? 'sync' : 'async')
  // Read before `resolveAgent`, which may create an agent: if the callback is rejected here, no
  // agent is left behind. It stays undefined for a caller who waits, which selects the second path
  // below.
  const callback = request.waitReply ? undefined : readCallback(request, host.allowedCallbackSchemes)
  const agent = await resolveAgent(host, request)
  const message = addAttachments(request.message, request.files)
  if (callback !== undefined) {
    const agentOptions = await dispatch(host, agent, request, () =>
      handOver(host, context, agent, message + callback, message),
    )
    log(context, `✅ queued agentId=${agent.id} agentName=${agent.title} created=${agent.created}`)
    return { ...describeAgent(agent, agentOptions, request), status: 'queued' }
  }

  const { reply, agentOptions } = await waitForReply(host, context, agent, request, message)
  // Markers go first, so that neither the reply nor the search for files sees them.
  const text = stripAgentMarkers(reply.content)
  const outputFiles = extractOutputFiles(text)
  const durationMs = Date.now() - startedAt
  log(context, `✅ done agentId=${agent.id} replyLen=${text.length} durationMs=${durationMs}`)
  return {
    ...describeAgent(agent, agentOptions, request),
    messageId: reply.messageId,
    reply: text,
    status: 'done',
    durationMs,
    outputFiles: outputFiles.length > 0 ? outputFiles : undefined,
  }
}

/**
 * For callers who follow the answer piece by piece. Ends when the gateway has taken the message, which is after the run
 * for an idle agent.
 */
export async function sendFollowedMessage(
  request: MessageRequest,
  context: RequestLogContext,
  host: AgentApiHost,
  handle: RequestEventHandler,
  onRegistered: (agent: TargetAgent) => void = () => {},
): Promise<{ agent: TargetAgent; agentOptions: AppliedAgentOptions | undefined }> {
  logRequest(request, context, 'sse-internal')
  const agent = await resolveAgent(host, request)
  const message = addAttachments(request.message, request.files)
  // Has to precede `dispatch`: for an idle agent the whole run happens inside it, and a handler
  // registered later would miss the events.
  host.streams.registerRequestHandler(agent.id, context.reqId, handle)
  onRegistered(agent)
  try {
    const agentOptions = await dispatch(host, agent, request, () =>
      handOver(host, context, agent, message, message),
    )
    log(context, `✅ queued agentId=${agent.id} agentName=${agent.title} created=${agent.created}`)
    return { agent, agentOptions }
  } catch (error) {
    // Only a failure removes the handler here. After success it stays, since a queued message may
    // still be answered, and the caller cancels the request when done.
    host.streams.cancelRequest(context.reqId)
    throw error
  }
}

function logRequest(request: MessageRequest, context: RequestLogContext, mode: string): void {
  const { agentId = '-', agentName = '-', message } = request
  log(context, `mode=${mode} agentId=${agentId} agentName=${agentName} msgLen=${message.length}`)
}

async function resolveAgent({ service }: AgentApiHost, request: MessageRequest): Promise<TargetAgent> {
  const { agentName, agentId, groupName } = request
  // A name wins over an id, and an unknown name creates an agent. `main` is no such name: it falls
  // through to the id, or to the main tab if there is none.
  if (agentName && agentName !== 'main') return findOrCreateAgent(service, agentName, groupName)
  const agent = findAgent(service, 'id', agentId || MAIN_TAB_ID)
  if (agent) return agent
  throw agentId
    ? new AgentApiError('AGENT_NOT_FOUND', `未找到 agentId: ${agentId}`)
    : new AgentApiError('AGENT_RESOLVE_FAILED', '主智能体不存在（系统异常）')
}

/** One at a time for each agent, so that every message runs with the options that came with it. */
function dispatch(
  host: AgentApiHost,
  agent: TargetAgent,
  { options }: MessageRequest,
  send: () => Promise<void>,
): Promise<AppliedAgentOptions | undefined> {
  // The turn lasts until `send` settles, so the options of the next message can't be applied while
  // this one is still being handed over.
  return inTurn(`agent-api:${agent.id}`, async () => {
    const applied = applyAgentApiTabOptions(host.service, agent.id, options)
    await send()
    return applied
  })
}

async function handOver(
  { service, streams }: AgentApiHost,
  { reqId }: RequestLogContext,
  agent: TargetAgent,
  content: string,
  displayContent: string,
): Promise<void> {
  // The gateway reports a refusal through `onRefused`, not by rejecting, so the reason is kept and
  // thrown once the call has returned.
  let refusal: string | undefined
  await service.handleSendMessage(agent.id, content, undefined, displayContent, {
    mcpSource: 'agent-api',
    onRefused: (reason) => {
      refusal = reason
    },
    // Ties the answer's id to this request, so that answers to other messages in the same session
    // can be told apart.
    onAnswer: (answerId) => streams.bindAnswer(reqId, answerId),
  })
  if (refusal !== undefined) throw new AgentApiError('AGENT_ERROR', refusal)
}

async function waitForReply(
  host: AgentApiHost,
  context: RequestLogContext,
  agent: TargetAgent,
  request: MessageRequest,
  message: string,
) {
  // `take` receives the events of the run and settles `promise`; `fail` ends the wait from
  // outside.
  const { promise, take, fail } = collectReply()
  const limit = readTimeout(request.timeout)
  let timer: NodeJS.Timeout | undefined
  try {
    const dispatched = dispatch(host, agent, request, async () => {
      // Started within the agent's turn, so time spent behind earlier API messages doesn't count
      // against the limit.
      timer = setTimeout(() => fail(createTimeoutError(limit)), limit)
      host.streams.registerRequestHandler(agent.id, context.reqId, take)
      await handOver(host, context, agent, message, message)
    })
    // Whoever has waited long enough doesn't wait for the end of the run.
    const [reply, agentOptions] = await Promise.all([promise, dispatched])
    return { reply, agentOptions }
  } finally {
    // `timer` is still undefined if the dispatch failed before its turn came, which `clearTimeout`
    // accepts.
    clearTimeout(timer)
    host.streams.cancelRequest(context.reqId)
  }
}

function describeAgent(
  agent: TargetAgent,
  agentOptions: AppliedAgentOptions | undefined,
  { metadata }: MessageRequest,
) {
  // `created` is true only for the request that made the agent; the second check recognises it in
  // later requests.
  const apiCreated = agent.created || isApiCreated(agent.id)
  return {
    agentId: agent.id,
    agentName: agent.title,
    created: agent.created,
    apiCreated,
    createdBy: apiCreated ? 'agent-api' : 'korvane',
    agentOptions,
    ...agent.group,
    metadata: metadata || undefined,
  }
}

import type { Response } from 'express'
import { type AgentApiError, toAgentApiError } from '#main/agent-api/errors.ts'
import type { AgentApiHost } from '#main/agent-api/host.ts'
import type { RequestLogContext } from '#main/agent-api/request-log.ts'
import { EventStream } from './event-stream.ts'
import { sendFollowedMessage } from './message.ts'
import { readMessageRequest } from './message-request.ts'
import { createTimeoutError, describeAgentError, readTimeout } from './reply.ts'

/** Answers with everything that happens in the message's run. */
export async function handleNativeMessageStream(
  body: unknown,
  response: Response,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<void> {
  const { reqId: requestId } = context
  const request = readMessageRequest(body)
  const limit = readTimeout(request.timeout, 1000)
  const stop = () => {
    clearTimeout(timer)
    host.streams.cancelRequest(requestId)
  }
  const stream = new EventStream(response, stop)
  const fail = ({ code, message }: Pick<AgentApiError, 'code' | 'message'>) => {
    stop()
    stream.end({ type: 'message:error', requestId, errorCode: code, error: message })
  }
  const timer = setTimeout(() => fail(createTimeoutError(limit)), limit)

  try {
    await sendFollowedMessage(
      request,
      context,
      host,
      (event) => {
        if (event.type === 'message:error') {
          fail({ code: 'AGENT_ERROR', message: describeAgentError(event) })
          return
        }
        // Each update holds all steps so far, as the end does: in a long run, those that wait would fill the memory.
        if (event.type === 'execution-step:update' && stream.isBehind) return
        stream.send({ ...event, requestId, streamRequestId: requestId })
        if (event.type === 'message:stream' && event.done) {
          stop()
          stream.end()
        }
      },
      ({ id: agentId, title: agentName }) =>
        stream.send({
          type: 'message:start',
          success: true,
          requestId,
          agentId,
          agentName,
          status: 'streaming',
        }),
    )
  } catch (error) {
    fail(toAgentApiError(error, 'AGENT_ERROR'))
  }
}

/*
 * Parses a message request, opens an event stream and lets `sendFollowedMessage` feed it. Events
 * of the run go out with the request's id added, until a failure, the last piece of the answer or
 * the time limit closes the stream.
 */
import type { Response } from 'express'
import { toAgentApiError } from '#main/agent-api/errors.ts'
import type { AgentApiHost } from '#main/agent-api/host.ts'
import type { RequestLogContext } from '#main/agent-api/request-log.ts'
import { EventStream } from './event-stream.ts'
import { sendFollowedMessage } from './message.ts'
import { readMessageRequest } from './message-request.ts'
import { readTimeout } from './reply.ts'

/** Answers with everything that happens in the message's run. */
export async function handleNativeMessageStream(
  body: unknown,
  response: Response,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<void> {
  const { reqId: requestId } = context
  // Must come before the stream opens: a request without a message throws here, while the caller
  // can still answer with an error status.
  const request = readMessageRequest(body)
  const stream = new EventStream(response, {
    limit: readTimeout(request.timeout, 1000),
    describeFailure: ({ code, message }) => ({
      type: 'message:error',
      requestId,
      errorCode: code,
      error: message,
    }),
    // Runs once however the stream ends, so the handler that `sendFollowedMessage` registered
    // doesn't outlive the client.
    onEnd: () => host.streams.cancelRequest(requestId),
  })
  try {
    await sendFollowedMessage(
      request,
      context,
      host,
      (event) => {
        if (event.type === 'message:error') {
          stream.fail(event.failure)
          return
        }
        // Each update holds all steps so far, as the end does: in a long run, those that wait would fill the memory.
        if (event.type === 'execution-step:update' && stream.isBehind) return
        stream.send({ ...event, requestId, streamRequestId: requestId })
        if (event.type === 'message:stream' && event.done) stream.end()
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
    // Covers what throws before or instead of a run, such as an unknown agent or a refusal. If the
    // stream has already ended, this has no effect.
    stream.fail(toAgentApiError(error, 'AGENT_ERROR'))
  }
}

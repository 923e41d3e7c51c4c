/*
 * Translates between chat completions and the agent's own message format. The body is validated,
 * turned into a native request and sent with `sendFollowedMessage`; the result goes back either as
 * one JSON object or as a stream of chunks. Both ways drop the registered handler when the
 * connection closes. Until a stream opens, errors are sent with an HTTP status; after that they
 * can only be events.
 */
import type { Response } from 'express'
import { ERROR_STATUS_MAP, type ErrorCode, toAgentApiError } from '#main/agent-api/errors.ts'
import type { AgentApiHost } from '#main/agent-api/host.ts'
import { log, type RequestLogContext } from '#main/agent-api/request-log.ts'
import { EventStream } from './event-stream.ts'
import { sendFollowedMessage } from './message.ts'
import { extractOutputFiles } from './message-files.ts'
import { type MessageRequest, readMessageRequest } from './message-request.ts'
import { type OpenAIRequest, OpenAIRequestError, validateOpenAIRequest } from './openai-request.ts'
import { collectReply, createTimeoutError, readTimeout } from './reply.ts'

/** Lets clients of OpenAI's chat completions drive an agent. They see its text, not its tools. */
export async function handleOpenAIChatCompletion(
  body: unknown,
  response: Response,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<void> {
  let request: OpenAIRequest
  try {
    request = validateOpenAIRequest(body)
  } catch (error) {
    // Only faults of the request are answered here; anything else is left to the caller.
    if (!(error instanceof OpenAIRequestError)) throw error
    log(context, `❌ 400 invalid_request_error - ${error.message}`)
    sendOpenAIError(response, 400, error.message, { param: error.param })
    return
  }
  const { model, stream, messageCount } = request
  log(context, `OpenAI mode=${stream ? 'sse' : 'json'} model=${model} messages=${messageCount}`)
  if (stream) await handleStream(request, response, context, host)
  else await handleNonStream(request, response, context, host)
}

export function sendOpenAIError(
  response: Response,
  status: number,
  message: string,
  options: { type?: string; param?: string | null; code?: string } = {},
): void {
  // Unless the caller names a type, the status decides it: 400 gives `invalid_request_error`, 500
  // gives `server_error`.
  const {
    type = status < 500 ? 'invalid_request_error' : 'server_error',
    param = null,
    code = null,
  } = options
  response.status(status).json({ error: { message, type, param, code } })
}

function toNativeRequest({ model, message, korvane }: OpenAIRequest): MessageRequest {
  const modelName = model.toLowerCase() === 'auto' ? undefined : model
  // `message` and `modelName` come after the spread, so fields of the same name in `korvane` can't
  // replace them. `auto`, in any case, leaves the agent's model as it is.
  return readMessageRequest({ ...korvane, message, modelName })
}

function createCompletionId({ reqId }: RequestLogContext): string {
  // Keeps the rest of the id, so a completion can be matched with the log: `req_7` becomes
  // `chatcmpl_7`.
  return reqId.replace(/^req_/, 'chatcmpl_')
}

function getSeconds(): number {
  return Math.floor(Date.now() / 1000)
}

async function handleNonStream(
  request: OpenAIRequest,
  response: Response,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<void> {
  const { promise, take, fail } = collectReply()
  const limit = readTimeout(request.korvane.timeout, 1000)
  let timer: NodeJS.Timeout | undefined
  // Fires after a finished answer as well as when the client leaves early, so this one place
  // cleans up for both.
  response.once('close', () => {
    clearTimeout(timer)
    host.streams.cancelRequest(context.reqId)
  })
  let sent: Awaited<ReturnType<typeof sendFollowedMessage>>
  try {
    sent = await sendFollowedMessage(toNativeRequest(request), context, host, take)
  } catch (error) {
    // Errors up to this point keep their code as it is, such as `AGENT_NOT_FOUND`.
    const { code, message } = toAgentApiError(error, 'AGENT_ERROR')
    sendFailure(response, context, code, message)
    return
  }
  // Whoever left gets no answer, and nothing waits for it.
  if (response.closed) return
  // Limits only the wait that remains once the gateway has taken the message.
  timer = setTimeout(() => fail(createTimeoutError(limit)), limit)
  try {
    const { content, messageId, totalDuration } = await promise
    const { agent, agentOptions } = sent
    const outputFiles = extractOutputFiles(content)
    response.json({
      id: createCompletionId(context),
      object: 'chat.completion',
      created: getSeconds(),
      model: agentOptions?.model?.selectedName ?? request.model,
      choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' }],
      korvane: {
        requestId: context.reqId,
        agentId: agent.id,
        agentName: agent.title,
        messageId,
        durationMs: totalDuration,
        outputFiles: outputFiles.length > 0 ? outputFiles : undefined,
      },
    })
  } catch (error) {
    const { code, message } = toAgentApiError(error, 'AGENT_ERROR')
    // Failures while waiting carry the code in lower case, so `TIMEOUT` reaches the client as
    // `timeout`, while the status is still looked up by the original code.
    sendFailure(response, context, code, message, code.toLowerCase())
  }
}

function sendFailure(
  response: Response,
  context: RequestLogContext,
  errorCode: ErrorCode,
  message: string,
  code: string = errorCode,
): void {
  log(context, `❌ OpenAI handler - ${message}`)
  sendOpenAIError(response, ERROR_STATUS_MAP[errorCode], message, { code })
}

async function handleStream(
  request: OpenAIRequest,
  response: Response,
  context: RequestLogContext,
  host: AgentApiHost,
): Promise<void> {
  // Opening the stream sends status 200, so all later failures, those of `toNativeRequest`
  // included, have to go through `stream.fail`.
  const stream = new EventStream(response, {
    limit: readTimeout(request.korvane.timeout, 1000),
    describeFailure: ({ message }) => ({
      error: { message, type: 'server_error', param: null, code: 'AGENT_ERROR' },
    }),
    onEnd: () => host.streams.cancelRequest(context.reqId),
  })
  const facts = { id: createCompletionId(context), object: 'chat.completion.chunk', created: getSeconds() }
  // Chunks read this when they are made: they bear the requested name until `sendFollowedMessage`
  // returns, then the name of the model that was selected.
  let { model } = request
  const createChunk = (delta: object, finishReason: 'stop' | null = null) => ({
    ...facts,
    model,
    choices: [{ index: 0, delta, finish_reason: finishReason }],
  })

  // Sent before the agent is asked, so the role comes first even if the message has to wait its
  // turn.
  stream.send(createChunk({ role: 'assistant' }))
  try {
    const { agentOptions } = await sendFollowedMessage(toNativeRequest(request), context, host, (event) => {
      if (event.type === 'message:error') stream.fail(event.failure)
      // Steps and other events of the run are left out, since the chunk format used here has room
      // for text only.
      if (event.type !== 'message:stream') return
      // One event can hold both text and the end, so the two are checked separately and the text
      // goes first.
      if (event.content) stream.send(createChunk({ content: event.content }))
      if (event.done) stream.end(createChunk({}, 'stop'))
    })
    model = agentOptions?.model?.selectedName ?? model
  } catch (error) {
    const failure = toAgentApiError(error, 'AGENT_ERROR')
    log(context, `❌ OpenAI handler - ${failure.message}`)
    stream.fail(failure)
  }
}

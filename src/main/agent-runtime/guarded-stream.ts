/*
 * Wraps a model request so that its events pass through a check on their way to the reader. The
 * returned function hands out an output stream at once, while forwardEvents copies the source's
 * events into it in the background. A breach, a rejected request or an exception while reading
 * takes the same way out: the request is aborted and one error event closes the output. The fetch
 * wrapper remembers the latest response, from which the failure text is later worked out.
 */
import type {
  AssistantMessage,
  AssistantMessageEvent,
  AssistantMessageEventStream,
  RuntimeModel,
  StreamFunction,
} from '#main/agent-loop/contract.ts'
import { createAssistantMessageEventStream, streamModel } from '#main/agent-loop/model-stream.ts'
import { createNoUsage } from '#main/agent-loop/no-usage.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { replaceHalfCharacters } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { maskSecret } from '#shared/utils/redact-secrets.ts'
import { createLoggedFetch } from './api-error-log.ts'
import { omitRefusedFields } from './optional-fields.ts'
import { ToolCallArgumentGuard } from './tools/tool-guard.ts'

const logger = createLogger('ToolCallArgumentGuard')

/**
 * Model requests that end as soon as the arguments of a tool call in the answer grow out of bounds. What goes wrong is
 * told without the key.
 */
export function createStreamFn(requestModel: StreamFunction = streamModel): StreamFunction {
  return (model, context, options) => {
    const cancellation = new AbortController()
    // Either side can end the request: the caller through its own signal, or forwardEvents through
    // the cancellation.
    const signal = options?.signal
      ? AbortSignal.any([options.signal, cancellation.signal])
      : cancellation.signal
    const output = createAssistantMessageEventStream()
    const { apiKey = '' } = options ?? {}
    const send = omitRefusedFields(model, createLoggedFetch(apiKey))
    // Stays undefined when no response arrives, for example when the connection fails;
    // describeFailure then uses the text as it is.
    let response: Response | undefined
    const request = async () =>
      requestModel(model, context, {
        ...options,
        signal,
        // Signal and fetch follow the spread, so they replace any that the options hold. Only a
        // string body is rewritten; other kinds are sent unchanged.
        fetch: async (input, init) => {
          const body = typeof init?.body === 'string' ? replaceHalfCharacters(init.body) : init?.body
          response = await send(input, { ...init, body })
          return response
        },
      })
    const describeFailure = (text: string) => {
      const isWebPage = response?.headers.get('content-type')?.startsWith('text/html')
      // The login page of a network, or a changed address.
      if (response?.ok && isWebPage) return '模型服务返回了网页，而不是回答'
      // Google's client tells the body alone.
      const failure = response?.ok === false && text.startsWith('{') ? `${response.status}: ${text}` : text
      // Masking comes last so that it covers the text with the status in front: with status 400,
      // '{"message":"No"}' has become '400: {"message":"No"}'.
      return maskSecret(failure, apiKey)
    }
    // Not awaited, so that the reader gets the stream before the first event arrives.
    void forwardEvents(request, output, model, cancellation, describeFailure)
    return output
  }
}

async function forwardEvents(
  request: () => Promise<AssistantMessageEventStream>,
  output: AssistantMessageEventStream,
  model: RuntimeModel,
  cancellation: AbortController,
  describeFailure: (text: string) => string,
): Promise<void> {
  const guard = new ToolCallArgumentGuard()
  let message: AssistantMessage | undefined
  try {
    // The request is awaited inside the try, so one that never yields a stream is reported like
    // one that breaks off.
    for await (const event of await request()) {
      // Noted before the check: if the guard objects, the failure message is built from this
      // event's message.
      message = getMessage(event)
      checkArguments(guard, event)
      // Changes the message inside the event, so the masked text is what gets pushed.
      if (message.errorMessage) message.errorMessage = describeFailure(message.errorMessage)
      output.push(event)
      if (event.type === 'done' || event.type === 'error') break
    }
  } catch (thrown) {
    const error = new Error(describeFailure(getErrorMessage(thrown)))
    logger.error(error.message)
    // Without this the model would go on sending an answer that nobody reads any more.
    cancellation.abort(error)
    output.push({ type: 'error', reason: 'error', error: createFailedMessage(error, model, message) })
  }
}

function getMessage(event: AssistantMessageEvent): AssistantMessage {
  if (event.type === 'done') return event.message
  return event.type === 'error' ? event.error : event.partial
}

function checkArguments(guard: ToolCallArgumentGuard, event: AssistantMessageEvent): void {
  if (event.type === 'toolcall_start') {
    const part = event.partial.content[event.contentIndex]
    // The content index identifies a call from start to end, so deltas of several calls are kept
    // apart. The name serves the guard's error text.
    guard.start(event.contentIndex, part?.type === 'toolCall' ? part.name : '')
  } else if (event.type === 'toolcall_delta') {
    const breach = guard.append(event.contentIndex, event.delta)
    // The guard returns its breach instead of throwing; thrown here, it lands in the catch of
    // forwardEvents.
    if (breach) throw breach
  } else if (event.type === 'toolcall_end') {
    guard.end(event.contentIndex)
  }
}

/** What had arrived, but for the tool calls: the agent loop must not run half of one. */
function createFailedMessage(
  error: Error,
  model: RuntimeModel,
  message: AssistantMessage | undefined,
): AssistantMessage {
  // Used only if no event came before the failure. Otherwise the message keeps its own fields,
  // usage included, and is copied rather than changed.
  const usage = createNoUsage()
  const { api, provider, id } = model
  return {
    ...(message ?? { role: 'assistant', api, provider, model: id, usage, timestamp: Date.now() }),
    content: message?.content.filter((part) => part.type !== 'toolCall') ?? [],
    stopReason: 'error',
    errorMessage: error.message,
  }
}

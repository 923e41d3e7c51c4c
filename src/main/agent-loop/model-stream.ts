import { anthropicMessagesApi } from '@earendil-works/pi-ai/api/anthropic-messages.lazy'
import { googleGenerativeAIApi } from '@earendil-works/pi-ai/api/google-generative-ai.lazy'
import { openAICompletionsApi } from '@earendil-works/pi-ai/api/openai-completions.lazy'
import { openAIResponsesApi } from '@earendil-works/pi-ai/api/openai-responses.lazy'
import { AnswerConnection } from './answer-connection.ts'
import { createCallSeparator } from './call-ids.ts'
import type { RuntimeModel, StreamFunction } from './contract.ts'

export { createAssistantMessageEventStream } from '@earendil-works/pi-ai/utils/event-stream'
export { normalizeContext } from '@earendil-works/pi-ai/utils/transcript'

// Each client is loaded by its first request.
const modelClients = {
  'openai-completions': openAICompletionsApi(),
  'openai-responses': openAIResponsesApi(),
  'anthropic-messages': anthropicMessagesApi(),
  'google-generative-ai': googleGenerativeAIApi(),
}

/** Makes one model request, trying again up to five times while the service is busy or out of reach. */
export const streamModel: StreamFunction = (model, context, options) => {
  const connection = new AnswerConnection(options?.fetch)
  const separateCalls = createCallSeparator()
  return modelClients[model.api].streamSimple(toClientModel(model), context, {
    ...options,
    fetch: connection.fetch,
    onProviderStreamEvent: (event) => {
      separateCalls(event)
      connection.noteEvent(isLastEvent(event as ProviderEvent))
    },
    maxRetries: 5,
    cacheRetention: 'short',
    // The transcript is trimmed and rewritten between requests, so each one carries all of it.
    disableContinuation: true,
  })
}

interface ProviderEvent {
  type?: string
  /** Google's events have no types. */
  candidates?: { finishReason?: string }[]
}

const LAST_EVENT_TYPES = ['message_stop', 'response.completed', 'response.incomplete', 'response.failed']

/** Chat completions end with a line that their client knows. */
function isLastEvent({ type = '', candidates }: ProviderEvent): boolean {
  return LAST_EVENT_TYPES.includes(type) || Boolean(candidates?.[0]?.finishReason)
}

function toClientModel(model: RuntimeModel): RuntimeModel {
  let baseUrl = model.baseUrl.replace(/\/+$/, '')
  // This client appends the version itself.
  if (model.api === 'anthropic-messages') baseUrl = baseUrl.replace(/\/v1(\/messages)?$/, '')

  // Two spellings of the user agent would be sent as two values.
  const { 'user-agent': userAgent, ...headers } = model.headers
  return { ...model, baseUrl, headers: userAgent ? { ...headers, 'User-Agent': userAgent } : headers }
}

/*
 * Turns one AI request in a common form into the address, headers and body of a POST for one of
 * the supported API formats. buildAiRequest first adjusts the base address, temperature and token
 * limit to what is known of the model; buildForFormat then picks the address, the place of the key
 * and the body builder. Fields without a value are set to undefined and disappear when the body is
 * turned into JSON. After a refusal, findRefusedParameter names the field that the sender can
 * leave out of the next try.
 */
import {
  ANTHROPIC_ORIGIN,
  GOOGLE_GENERATIVE_LANGUAGE_ORIGIN,
  OPENAI_ORIGIN,
} from '#shared/config/endpoints.ts'
import { KORVANE_USER_AGENT } from '#shared/constants/app-info.ts'
import { findModelFact } from '#shared/model-catalogue/model-facts.ts'
import { getGptResponsesInstructions } from '#shared/model-catalogue/openai-responses-instructions.ts'
import type { ModelApiType } from '#types/config.ts'

export interface AiMessage {
  role: 'system' | 'user' | 'assistant'
  content: string | AiContentPart[]
}

/** An image comes as an address in the form of OpenAI, or as a source in the form of Anthropic. */
export type AiContentPart =
  | { type: 'text'; text: string }
  | { type: 'image_url'; image_url: { url: string } }
  | {
      type: 'image'
      source: { type: 'base64'; media_type: string; data: string } | { type: 'url'; url: string }
    }

export interface AiRequest {
  apiType: ModelApiType
  /** Empty for the public address of the format's maker. */
  baseUrl: string
  apiKey: string
  modelId: string
  messages: AiMessage[]
  /**
   * Zero is a real value here and is sent.
   */
  temperature?: number
  /**
   * Zero counts as not given.
   */
  maxTokens?: number
  /**
   * Anthropic bodies ignore it, and Google bodies react only to none.
   */
  reasoningEffort?: string
}

export interface AiHttpRequest {
  url: string
  headers: Record<string, string>
  body: object
}

const ANTHROPIC_DEFAULT_MAX_TOKENS = 4096

/** Models whose thinking counts among the output would spend a short limit on it alone. */
const THINKING_ROOM = 4096

/** The POST request for one whole answer. An unknown format counts as chat completions. */
export function buildAiRequest(request: AiRequest): AiHttpRequest {
  const { modelId, temperature, maxTokens } = request
  // The changed fields come after the spread so that they win. For a model with a completionLimit
  // a limit of 64 becomes 4160, while 0 or undefined stays as it is.
  const { url, headers, body } = buildForFormat({
    ...request,
    baseUrl: request.baseUrl.replace(/\/$/, ''),
    temperature: findModelFact(modelId, 'fixedTemperature') ? undefined : temperature,
    maxTokens: maxTokens && findModelFact(modelId, 'completionLimit') ? maxTokens + THINKING_ROOM : maxTokens,
  })
  return {
    url,
    headers: { 'Content-Type': 'application/json', 'user-agent': KORVANE_USER_AGENT, ...headers },
    body,
  }
}

/**
 * Holds the spellings of all formats. The first one that was sent and is named in the refusal is
 * chosen.
 */
const OPTIONAL_PARAMETERS = [
  'temperature',
  'max_tokens',
  'max_completion_tokens',
  'max_output_tokens',
  'maxOutputTokens',
  'reasoning_effort',
  'reasoning',
]

/** The parameter that a refused request can do without. */
export function findRefusedParameter(
  json: string,
  refusal: string,
  apiType: ModelApiType,
): string | undefined {
  // Both tests are needed: a refusal of max_tokens may recommend max_completion_tokens, which was
  // not sent. The word boundaries keep reasoning from matching inside reasoning_effort, as an
  // underscore counts as part of a word.
  const name = OPTIONAL_PARAMETERS.find(
    (parameter) => json.includes(`"${parameter}":`) && new RegExp(`\\b${parameter}\\b`).test(refusal),
  )
  // There it is required.
  return name === 'max_tokens' && apiType === 'anthropic-messages' ? undefined : name
}

function buildForFormat(request: AiRequest): AiHttpRequest {
  const { apiKey, modelId, messages, temperature, maxTokens, reasoningEffort } = request
  switch (request.apiType) {
    case 'google-generative-ai': {
      const baseUrl = request.baseUrl || `${GOOGLE_GENERATIVE_LANGUAGE_ORIGIN}/v1beta`
      // The key is part of this address, not a header, so a text that quotes the address must be
      // masked.
      const url = `${baseUrl}/models/${modelId}:generateContent?key=${apiKey}`
      return { url, headers: {}, body: buildGoogleBody(request) }
    }
    case 'anthropic-messages': {
      const headers = { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' }
      return { url: getAnthropicUrl(request.baseUrl), headers, body: buildAnthropicBody(request) }
    }
    case 'openai-responses':
      return {
        url: `${request.baseUrl || `${OPENAI_ORIGIN}/v1`}/responses`,
        headers: { Authorization: `Bearer ${apiKey}` },
        body: buildOpenAIResponsesRequestBody(messages, modelId, temperature, maxTokens, reasoningEffort),
      }
    default:
      // The limit goes out under one of two names; for max_completion_tokens the thinking room has
      // already been added.
      return {
        url: `${request.baseUrl || `${OPENAI_ORIGIN}/v1`}/chat/completions`,
        headers: { Authorization: `Bearer ${apiKey}` },
        body: {
          model: modelId,
          messages,
          temperature,
          [findModelFact(modelId, 'completionLimit') ? 'max_completion_tokens' : 'max_tokens']:
            maxTokens || undefined,
          reasoning_effort: reasoningEffort || undefined,
        },
      }
  }
}

function buildGoogleBody({ modelId, messages, temperature, maxTokens, reasoningEffort }: AiRequest) {
  const system = findSystemText(messages)
  return {
    contents: withoutSystemMessages(messages).map(({ role, content }) => ({
      role: role === 'assistant' ? 'model' : 'user',
      parts: typeof content === 'string' ? [{ text: content }] : content.flatMap(toGoogleParts),
    })),
    systemInstruction: system === undefined ? undefined : { parts: [{ text: system }] },
    generationConfig: {
      temperature,
      maxOutputTokens: maxTokens || undefined,
      thinkingConfig: reasoningEffort === 'none' ? findModelFact(modelId, 'leastThinking') : undefined,
    },
  }
}

/**
 * Returns a list so that flatMap can drop a part: an image given only by its address yields
 * nothing.
 */
function toGoogleParts(part: AiContentPart): object[] {
  if (part.type === 'text') return [{ text: part.text }]
  if (part.type !== 'image' || part.source.type !== 'base64') return []
  return [{ inline_data: { mime_type: part.source.media_type, data: part.source.data } }]
}

/**
 * An address ending in /v1/messages is kept, one ending in /v1 gets /messages, and any other gets
 * /v1/messages. An empty one starts from the public origin.
 */
function getAnthropicUrl(baseUrl: string): string {
  if (baseUrl.endsWith('/v1/messages')) return baseUrl
  return baseUrl.endsWith('/v1') ? `${baseUrl}/messages` : `${baseUrl || ANTHROPIC_ORIGIN}/v1/messages`
}

/**
 * The limit is always sent: without one it is 4096, and 200,000 for a model whose maxTokens fact
 * is 64,000 becomes 64,000.
 */
function buildAnthropicBody({ modelId, messages, temperature, maxTokens }: AiRequest) {
  return {
    model: modelId,
    messages: withoutSystemMessages(messages),
    system: findSystemText(messages),
    temperature,
    // Here too long a limit is refused, not cut.
    max_tokens: Math.min(
      maxTokens || ANTHROPIC_DEFAULT_MAX_TOKENS,
      findModelFact(modelId, 'maxTokens') ?? Number.POSITIVE_INFINITY,
    ),
  }
}

const RESPONSES_ROLES = { system: 'developer', user: 'user', assistant: 'assistant' }

/**
 * System messages keep their place in the input, under the role developer. A plain string is
 * wrapped as one text part, so that both kinds of content go through toResponsesPart.
 */
export function buildOpenAIResponsesRequestBody(
  messages: AiMessage[],
  modelId: string,
  temperature?: number,
  maxTokens?: number,
  reasoningEffort?: string,
) {
  return {
    model: modelId,
    instructions: getGptResponsesInstructions(modelId),
    input: messages.map(({ role, content }) => ({
      type: 'message',
      role: RESPONSES_ROLES[role],
      content: (typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content).map(
        (part) => toResponsesPart(part, role),
      ),
    })),
    temperature,
    stream: false,
    max_output_tokens: maxTokens || undefined,
    reasoning: reasoningEffort ? { effort: reasoningEffort } : undefined,
  }
}

/**
 * The type of a text depends on who wrote it. An image with a source passes unchanged.
 */
function toResponsesPart(part: AiContentPart, role: AiMessage['role']): object {
  if (part.type === 'text')
    return { type: role === 'assistant' ? 'output_text' : 'input_text', text: part.text }
  if (part.type === 'image_url') return { type: 'input_image', image_url: part.image_url.url }
  return part
}

/**
 * Removes every system message, including those after the first, which findSystemText does not
 * take.
 */
function withoutSystemMessages(messages: AiMessage[]): AiMessage[] {
  return messages.filter(({ role }) => role !== 'system')
}

/** The formats with a field for it take one system message. */
function findSystemText(messages: AiMessage[]): string | undefined {
  // A string, or undefined when there is no system message, is returned as it is; of a list only
  // the text parts are joined.
  const content = messages.find(({ role }) => role === 'system')?.content
  if (typeof content !== 'object') return content
  return content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n')
}

/**
 * A list of parts counts with the length of its JSON, so field names and base64 data add to the
 * sum.
 */
export function countCharacters(messages: AiMessage[]): number {
  return messages.reduce(
    (sum, { content }) => sum + (typeof content === 'string' ? content : JSON.stringify(content)).length,
    0,
  )
}

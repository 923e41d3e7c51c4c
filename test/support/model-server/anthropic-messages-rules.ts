/*
 * Checks a Messages API request and yields a fault for each rule it finds broken, going from key
 * and headers through parameters and tool names to the messages themselves. The exported generator
 * delegates to smaller ones, which share no state and work from their arguments alone. Everything
 * is lazy, so a caller that takes just the first fault stops the later checks from running. The
 * missing key is the one fault here that carries its own status; the rest leave it unset.
 */
import { ANTHROPIC_MODELS } from '@earendil-works/pi-ai/providers/anthropic.models'
import type { Fault, ModelRequest } from './model-service.ts'

interface MessagesBody {
  messages?: { role: string; content: string | ContentBlock[] }[]
  tools?: { name: string }[]
  max_tokens?: number
  temperature?: number
  thinking?: { type: string; budget_tokens?: number }
}

interface ContentBlock {
  type: string
  text?: string
  id?: string
  name?: string
  tool_use_id?: string
  signature?: string
}

interface KnownModel {
  id: string
  maxTokens: number
  compat?: { supportsTemperature?: boolean; forceAdaptiveThinking?: boolean }
}

const PARAMETERS = new Set([
  'model',
  'messages',
  'system',
  'stream',
  'max_tokens',
  'temperature',
  'tools',
  'tool_choice',
  'thinking',
  'output_config',
  // The hosted gateway's own.
  'provider',
])

const NAME = /^[a-zA-Z0-9_-]{1,64}$/
const ID = /^[a-zA-Z0-9_-]+$/

export function* findMessagesFaults(request: ModelRequest): Generator<Fault> {
  // The rest object keeps the body without its messages and tools, which is what the parameter
  // checks need.
  const { messages = [], tools = [], ...parameters } = request.body as MessagesBody
  if (!request.key) yield { status: 401, message: 'x-api-key header is required' }
  if (!request.headers['anthropic-version']) {
    yield { message: 'anthropic-version: header is required' }
  }
  // Walks the full body rather than the rest object, so `messages` and `tools` have to be in the
  // set as well.
  for (const name of Object.keys(request.body)) {
    if (PARAMETERS.has(name)) continue
    yield { message: `${name}: Extra inputs are not permitted` }
  }
  yield* findUnsupportedParameters(request.model, parameters)
  for (const [index, { name }] of tools.entries()) {
    if (!NAME.test(name)) yield createPatternFault(`tools.${index}.custom.name`, NAME)
  }

  if (messages.length === 0) {
    yield { message: 'messages: at least one message is required' }
  } else if (messages[0]?.role !== 'user') {
    yield { message: 'messages: first message must use the "user" role' }
  }
  for (const [index, { content }] of messages.entries()) yield* findContentFaults(content, index)
  // String contents become empty lists instead of being dropped. That keeps list positions equal
  // to message indexes, which the fault texts quote and the neighbour lookups rely on.
  yield* findPairingFaults(messages.map(({ content }) => (typeof content === 'string' ? [] : content)))
}

const createPatternFault = (place: string, { source }: RegExp): Fault => ({
  message: `${place}: String should match pattern '${source}'`,
})

function* findUnsupportedParameters(
  modelId: string,
  { max_tokens: limit, temperature, thinking }: MessagesBody,
): Generator<Fault> {
  const refuse = (message: string): Fault => ({ message })
  if (limit === undefined) yield refuse('max_tokens: Field required')
  // A missing budget counts as 0, so thinking that is enabled without one fails the 1024 minimum
  // below.
  const { budget_tokens: budget = 0 } = thinking ?? {}
  if (thinking?.type === 'enabled' && budget < 1024) {
    yield refuse('thinking.enabled.budget_tokens: Input should be greater than or equal to 1024')
  }
  // The limit must exceed the budget, not just equal it: a budget of 2048 with a limit of 2048 is
  // refused. A missing limit counts as 0 and so fails here too, besides its own fault above.
  if (thinking?.type === 'enabled' && budget >= (limit ?? 0)) {
    yield refuse('`max_tokens` must be greater than `thinking.budget_tokens`.')
  }
  // Adaptive thinking counts as enabled here, because any type but `disabled` passes the last
  // test.
  if (temperature !== undefined && temperature !== 1 && thinking && thinking.type !== 'disabled') {
    yield refuse('`temperature` may only be set to 1 when thinking is enabled.')
  }

  const model = Object.values<KnownModel>(ANTHROPIC_MODELS).find(({ id }) => id === modelId)
  // The remaining rules need the model's data, so an id that the catalogue doesn't hold skips them
  // without a fault.
  if (!model) return
  if (limit !== undefined && limit > model.maxTokens) {
    const bound = `which is the maximum allowed number of output tokens for ${modelId}`
    yield refuse(`max_tokens: ${limit} > ${model.maxTokens}, ${bound}`)
  }
  if (temperature !== undefined && model.compat?.supportsTemperature === false) {
    yield refuse('`temperature` is deprecated for this model.')
  }
  if (thinking?.type === 'adaptive' && !model.compat?.forceAdaptiveThinking) {
    yield refuse('adaptive thinking is not supported on this model')
  }
}

function* findContentFaults(content: string | ContentBlock[], index: number): Generator<Fault> {
  const place = `messages.${index}`
  // `length` covers both forms, an empty string and an empty block list.
  if (content.length === 0) {
    const message = `${place}: all messages must have non-empty content except for the optional final assistant message`
    yield { message }
  }
  if (typeof content === 'string') return
  // A missing id or name becomes an empty string, which both patterns reject because they need at
  // least one character.
  for (const [position, { type, text, id = '', name = '', signature }] of content.entries()) {
    if (type === 'text' && !text?.trim()) {
      yield { message: 'messages: text content blocks must contain non-whitespace text' }
    }
    // The answers built in `anthropic-messages.ts` sign their thinking with this same word, so a
    // thinking block sent back with its signature passes. Changing it in one place requires
    // changing it in the other.
    if (type === 'thinking' && signature !== 'signed') {
      yield {
        message: `${place}.content.${position}: Invalid \`signature\` in \`thinking\` block`,
      }
    }
    if (type !== 'tool_use') continue
    const call = `${place}.content.${position}.tool_use`
    if (!NAME.test(name)) yield createPatternFault(`${call}.name`, NAME)
    if (!ID.test(id)) yield createPatternFault(`${call}.id`, ID)
  }
}

function* findPairingFaults(messages: ContentBlock[][]): Generator<Fault> {
  // Ids are remembered across the whole conversation, whereas calls and results are matched
  // between neighbouring messages.
  const seen = new Set<string>()
  for (const [index, content] of messages.entries()) {
    // The default covers the first message, whose predecessor at index -1 is undefined.
    const listCalls = (blocks: ContentBlock[] = []) =>
      blocks.flatMap(({ type, id = '' }) => (type === 'tool_use' ? [id] : []))
    const calls = listCalls(content)
    // After the last message there is nothing, so the list is empty and calls made in that message
    // are reported as unanswered.
    const results = (messages[index + 1] ?? []).map(({ tool_use_id: id }) => id)
    // With calls `a` and `b` and a result for `a` alone, `b` is left, and one fault lists all such
    // ids of the message.
    const missing = calls.filter((id) => !results.includes(id))
    if (missing.length > 0) {
      const message = `messages.${index}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${missing.join(', ')}. Each \`tool_use\` block must have a corresponding \`tool_result\` block in the next message.`
      yield { message }
    }
    // A result counts just for calls in the message directly before it; one that arrives a message
    // later is unexpected, even if its id is known.
    const previousCalls = listCalls(messages[index - 1])
    for (const [position, { type, id = '', tool_use_id: callId = '' }] of content.entries()) {
      const place = `messages.${index}.content.${position}`
      if (type === 'tool_use') {
        if (seen.has(id)) yield { message: `${place}: \`tool_use\` ids must be unique` }
        seen.add(id)
      }
      if (type !== 'tool_result' || previousCalls.includes(callId)) continue
      const message = `${place}: unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${callId}. Each \`tool_result\` block must have a corresponding \`tool_use\` block in the previous message.`
      yield { message }
    }
  }
}

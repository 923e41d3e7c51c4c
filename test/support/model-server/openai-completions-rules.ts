/*
 * Checks a Chat Completions request and yields a fault for each rule it finds broken: key, unknown
 * parameters, parameters the model doesn't take, tool names, then the messages in order. Key,
 * name, length and parameter checks come from the shared OpenAI rules. The message loop keeps a
 * set of call ids that still await results: assistant calls fill it, tool messages empty it, and
 * whatever remains when another message or the end arrives is reported.
 */
import type { Fault, ModelRequest } from './model-service.ts'
import {
  findKeyFaults,
  findLengthFaults,
  findNameFaults,
  findUnknownParameters,
  PLAIN_MODEL,
  REASONING_MODEL,
} from './openai-rules.ts'

interface ChatBody {
  messages?: ChatMessage[]
  tools?: { function: { name: string } }[]
  stream?: boolean
  stream_options?: object
  temperature?: number
}

interface ChatMessage {
  role: string
  content?: unknown
  tool_calls?: { id: string; function: { name: string } }[]
  tool_call_id?: string
}

const PARAMETERS = new Set([
  'model',
  'messages',
  'stream',
  'stream_options',
  'store',
  'max_tokens',
  'max_completion_tokens',
  'temperature',
  'tools',
  'tool_choice',
  'reasoning_effort',
  'prompt_cache_key',
  // The hosted gateway's own.
  'provider',
])

export function* findChatFaults(request: ModelRequest): Generator<Fault> {
  const body = request.body as ChatBody
  const { messages = [], tools = [] } = body
  yield* findKeyFaults(request)
  yield* findUnknownParameters(request.body, PARAMETERS)
  yield* findUnsupportedParameters(request.model, body)
  for (const [index, tool] of tools.entries()) {
    yield* findNameFaults(tool.function.name, `tools[${index}].function.name`)
  }

  if (messages.length === 0) {
    const message =
      "Invalid 'messages': empty array. Expected an array with minimum length 1, but got an empty array instead."
    yield { message, param: 'messages', code: 'empty_array' }
  }
  /** The ids of the calls whose results must follow now. */
  let pending = new Set<string>()
  for (const [index, message] of messages.entries()) {
    if (message.role === 'tool') {
      // `delete` returns false for an id that isn't waiting. That covers an unknown id, a missing
      // one and a second result for the same call.
      if (!pending.delete(message.tool_call_id ?? '')) yield createStrayResultFault(index)
      continue
    }
    // Any message that isn't a tool result ends the wait, so leftovers are reported before this
    // message is looked at. The fresh set then keeps them from being reported again later.
    yield* findMissingResults(pending)
    pending = new Set()
    const calls = message.tool_calls ?? []
    for (const [position, { id, function: call }] of calls.entries()) {
      const param = `messages[${index}].tool_calls[${position}]`
      yield* findNameFaults(call.name, `${param}.function.name`)
      yield* findLengthFaults(id, 40, `${param}.id`)
      // The set was emptied for this message, so ids need to be unique within one message; a later
      // message may use the same id again.
      if (pending.has(id)) {
        const fault = `Duplicate value for 'tool_call_id' of '${id}' in message[${index}].`
        yield { message: fault, param: 'messages' }
      }
      pending.add(id)
    }
    // The loose comparison catches null and undefined alike, while an empty string passes. A
    // message with tool calls may leave its content out.
    if (message.content == null && calls.length === 0) {
      const param = `messages[${index}].content`
      yield { message: `Invalid value for 'content': expected a string, got null.`, param }
    }
  }
  // Catches a conversation that ends while calls are still waiting, which the loop can't notice.
  yield* findMissingResults(pending)
}

function* findUnsupportedParameters(model: string, body: ChatBody): Generator<Fault> {
  if (body.stream_options && !body.stream) {
    const message = "The 'stream_options' parameter is only allowed when 'stream' is enabled."
    yield { message, param: 'stream_options' }
  }
  if (PLAIN_MODEL.test(model) && 'reasoning_effort' in body) {
    yield { message: 'Unrecognized request argument supplied: reasoning_effort' }
  }
  // The stricter rules below apply to models that match one of the two patterns; for other names
  // the check ends here.
  if (!PLAIN_MODEL.test(model) && !REASONING_MODEL.test(model)) return
  // Searching the serialised body finds the key at any depth. Quotes inside string values are
  // escaped in JSON, so a text that merely mentions the key doesn't match. The fault names a fixed
  // place, wherever the key was found.
  if (JSON.stringify(body).includes('"cache_control":')) {
    const param = 'messages[0].content[0].cache_control'
    yield { message: `Unknown parameter: '${param}'.`, param, code: 'unknown_parameter' }
  }
  if (!REASONING_MODEL.test(model)) return
  if ('max_tokens' in body) {
    const message =
      "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead."
    yield { message, param: 'max_tokens', code: 'unsupported_parameter' }
  }
  // An absent temperature counts as the default of 1 and passes, as does an explicit 1.
  const { temperature = 1 } = body
  if (temperature !== 1) {
    const message = `Unsupported value: 'temperature' does not support ${temperature} with this model. Only the default (1) value is supported.`
    yield { message, param: 'temperature', code: 'unsupported_value' }
  }
}

function createStrayResultFault(index: number): Fault {
  const message =
    "Invalid parameter: messages with role 'tool' must be a response to a preceeding message with 'tool_calls'."
  return { message, param: `messages.[${index}].role` }
}

function* findMissingResults(pending: Set<string>): Generator<Fault> {
  if (pending.size === 0) return
  const message = `An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'. The following tool_call_ids did not have response messages: ${[...pending].join(', ')}`
  yield { message, param: 'messages' }
}

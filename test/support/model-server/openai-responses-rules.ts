/*
 * Checks a Responses API request and yields a fault for each rule it finds broken. It goes from
 * the key and parameters to each input item on its own, and then to rules across items: calls need
 * outputs, ids must not repeat, and reasoning items belong with the item that follows them. Key,
 * name, length and parameter checks come from the shared OpenAI rules. The generators share no
 * state, and their order decides which fault is seen first.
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

interface ResponsesBody {
  input?: InputItem[]
  tools?: { name: string }[]
  store?: boolean
  max_output_tokens?: number
}

interface InputItem {
  type?: string
  id?: string
  role?: string
  content?: string | { type: string }[]
  call_id?: string
  name?: string
  encrypted_content?: string
}

const PARAMETERS = new Set([
  'model',
  'input',
  'instructions',
  'stream',
  'store',
  'include',
  'max_output_tokens',
  'temperature',
  'tools',
  'tool_choice',
  'reasoning',
  'prompt_cache_key',
  // The hosted gateway's own.
  'provider',
])

/**
 * An item type outside this table gets an empty prefix, which any id satisfies.
 */
const ID_PREFIXES: Record<string, string> = { message: 'msg', function_call: 'fc', reasoning: 'rs' }

const ASSISTANT_CONTENT = ['output_text', 'refusal']
const OTHER_CONTENT = ['input_text', 'input_image', 'input_file', ...ASSISTANT_CONTENT]

export function* findResponsesFaults(request: ModelRequest): Generator<Fault> {
  const { input = [], tools = [], ...parameters } = request.body as ResponsesBody
  yield* findKeyFaults(request)
  yield* findUnknownParameters(request.body, PARAMETERS)
  yield* findUnsupportedParameters(request.model, parameters)
  for (const [index, { name }] of tools.entries()) yield* findNameFaults(name, `tools[${index}].name`)
  if (input.length === 0) {
    const message =
      'One of "input" or "previous_response_id" or \'prompt\' or \'conversation_id\' must be provided.'
    yield { message, param: 'input', code: 'missing_required_parameter' }
  }
  for (const [index, item] of input.entries()) yield* findItemFaults(item, `input[${index}]`)
  yield* findPairingFaults(input)
  // Storage is the default: a request counts as unstored just when `store` is explicitly false.
  yield* findReasoningFaults(input, parameters.store !== false)
}

function* findUnsupportedParameters(model: string, parameters: ResponsesBody): Generator<Fault> {
  // Presence alone is tested, so even the default temperature is refused for these models.
  if ('temperature' in parameters && REASONING_MODEL.test(model)) {
    const message = "Unsupported parameter: 'temperature' is not supported with this model."
    yield { message, param: 'temperature' }
  }
  if (PLAIN_MODEL.test(model)) {
    if ('reasoning' in parameters) {
      const message = "Unsupported parameter: 'reasoning.effort' is not supported with this model."
      yield { message, param: 'reasoning.effort', code: 'unsupported_parameter' }
    }
    if ('include' in parameters) {
      yield { message: 'Encrypted content is not supported with this model.', param: 'include' }
    }
  }
  // A missing limit takes the smallest accepted value and so passes.
  const { max_output_tokens: limit = 16 } = parameters
  if (limit < 16) {
    const message = `Invalid 'max_output_tokens': integer below minimum value. Expected a value >= 16, but got ${limit} instead.`
    yield { message, param: 'max_output_tokens', code: 'integer_below_min_value' }
  }
}

function* findItemFaults(item: InputItem, param: string): Generator<Fault> {
  // Items may leave out their type and are then treated as messages, whose ids must begin with
  // `msg`.
  const { type = 'message', id, role, content, call_id: callId } = item
  if (type === 'function_call') yield* findNameFaults(item.name, `${param}.name`)
  if (callId !== undefined) yield* findLengthFaults(callId, 64, `${param}.call_id`)
  if (id !== undefined) {
    yield* findLengthFaults(id, 64, `${param}.id`)
    const prefix = ID_PREFIXES[type] ?? ''
    if (!id.startsWith(prefix)) {
      const message = `Invalid '${param}.id': '${id}'. Expected an ID that begins with '${prefix}'.`
      yield { message, param: `${param}.id`, code: 'invalid_value' }
    }
  }
  if (!Array.isArray(content)) return
  // Any role but assistant, a missing one included, gets the wider list, which also holds the
  // assistant's own types.
  const supported = role === 'assistant' ? ASSISTANT_CONTENT : OTHER_CONTENT
  for (const [position, part] of content.entries()) {
    if (supported.includes(part.type)) continue
    const names = supported.map((name) => `'${name}'`)
    // Joins the names as prose; for an assistant this gives `'output_text' and 'refusal'`.
    const list = `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
    const message = `Invalid value: '${part.type}'. Supported values are: ${list}.`
    yield { message, param: `${param}.content[${position}]`, code: 'invalid_value' }
  }
}

/**
 * Matches calls and outputs by `call_id` across the whole input, without regard to their order or
 * distance. An item without a `call_id` takes part under an empty string.
 */
function* findPairingFaults(input: InputItem[]): Generator<Fault> {
  const listIds = (type: string) => input.flatMap((item) => (item.type === type ? [item.call_id ?? ''] : []))
  const calls = listIds('function_call')
  const results = listIds('function_call_output')
  // Calls are compared by `call_id` and then all items by `id`, so a call repeated with both the
  // same yields two faults.
  const doubled = [...findDoubled(calls), ...findDoubled(input.map(({ id }) => id))]
  for (const id of doubled) {
    const message = `Duplicate item found with id ${id}. Remove duplicate items from your input and try again.`
    yield { message, param: 'input' }
  }
  for (const id of calls) {
    if (results.includes(id)) continue
    yield { message: `No tool output found for function call ${id}.`, param: 'input' }
  }
  for (const id of results) {
    if (calls.includes(id)) continue
    const message = `No tool call found for function call output with call_id ${id}.`
    yield { message, param: 'input' }
  }
}

/**
 * Keeps each occurrence after the first: `a, b, a, a` gives `a, a`, and so two faults. Missing and
 * empty ids are skipped, so items without an id don't count as copies of each other.
 */
const findDoubled = (ids: (string | undefined)[]) => ids.filter((id, index) => id && ids.indexOf(id) < index)

function* findReasoningFaults(input: InputItem[], isStored: boolean): Generator<Fault> {
  for (const [index, { type, id = '', encrypted_content: encrypted }] of input.entries()) {
    if (type === 'reasoning') {
      // Without storage the service can't look the item up, so it must bring its encrypted content
      // along. This is the one fault here that sets a 404.
      if (!isStored && !encrypted) {
        const message = `Item with id '${id}' not found. Items are not persisted when \`store\` is set to false. Try again with \`store\` set to true, or remove this item from your input.`
        yield { status: 404, message, param: 'input' }
      }
      // The following item's id must end with the reasoning item's id, as `msg_rs_1_0` does after
      // `rs_1_0`. A reasoning item at the end of the input, or before an item without an id,
      // fails.
      if (!input[index + 1]?.id?.endsWith(id)) {
        const message = `Item '${id}' of type 'reasoning' was provided without its required following item.`
        yield { message, param: 'input' }
      }
      continue
    }
    // The reverse check: an id such as `fc_rs_3_0` names `rs_3_0`, which must be the id of some
    // earlier item. Ids without such an ending ask for no reasoning item and pass.
    const reasoningId = /rs_\d+_\d+$/.exec(id)?.[0]
    if (!reasoningId || input.slice(0, index).some((item) => item.id === reasoningId)) continue
    const message = `Item '${id}' of type '${type}' was provided without its required 'reasoning' item: '${reasoningId}'.`
    yield { message, param: 'input' }
  }
}

/*
 * Plays the answering side of the OpenAI Responses format, turning answer parts either into one
 * response object or into a stream of numbered events. Both ways build their output through an
 * `OutputItems`, whose list gives every item its place and id. When streaming, an item is created
 * afresh for each event and added to the list only after its last one, so its id and index hold
 * still in between. The closing event then carries the whole list together with the outcome.
 */
import {
  type AnswerHead,
  type AnswerOutcome,
  type AnswerPart,
  type ModelService,
  splitArguments,
} from './model-service.ts'
import { findResponsesFaults } from './openai-responses-rules.ts'
import { describeOpenAIError } from './openai-rules.ts'

type OutputItem = { id: string; type: string; [field: string]: unknown }

/**
 * What follows an answer's thinking can't go back without it, and the service knows that from the ids alone: here
 * each names its reasoning item.
 */
class OutputItems {
  readonly list: OutputItem[] = []
  readonly #head: AnswerHead
  /**
   * Empty until a reasoning item is added, then the id of the latest one; nothing clears it, so
   * later messages and calls go on naming that item.
   */
  #reasoningId = ''

  constructor(head: AnswerHead) {
    this.#head = head
  }

  /**
   * Changes nothing, so repeated calls before the next `add` give the same id. In answer 3,
   * thinking that comes first becomes `rs_3_0`; once that is added, a text becomes
   * `msg_3_1_rs_3_0`.
   */
  create(part: AnswerPart): OutputItem {
    const place = `${this.#head.number}_${this.list.length}`
    const origin = this.#reasoningId && `_${this.#reasoningId}`
    if (part.type === 'thinking') {
      // Wrapping and flattening lets `include` be absent, a single value or a list.
      const isEncrypted = [this.#head.request.body.include].flat().includes('reasoning.encrypted_content')
      const summary = [{ type: 'summary_text', text: part.text }]
      // When undefined, the field vanishes from the JSON instead of appearing as null.
      const encrypted_content = isEncrypted ? `sealed-${place}` : undefined
      return { id: `rs_${place}`, type: 'reasoning', summary, encrypted_content }
    }
    if (part.type === 'toolCall') {
      const call = { call_id: part.id, name: part.name, arguments: JSON.stringify(part.arguments) }
      return { id: `fc_${place}${origin}`, type: 'function_call', ...call, status: 'completed' }
    }
    const content = [{ type: 'output_text', text: part.text, annotations: [], logprobs: [] }]
    return { id: `msg_${place}${origin}`, type: 'message', role: 'assistant', content, status: 'completed' }
  }

  /**
   * Moves the place on by one, so it must come after the last event about the item: an id or index
   * worked out later would belong to the next item.
   */
  add(item: OutputItem): void {
    this.list.push(item)
    if (item.type === 'reasoning') this.#reasoningId = item.id
  }
}

/**
 * Without an outcome the response counts as in progress and has no usage. With one it is
 * completed, or incomplete if the answer stopped for its length.
 */
function responseObject({ request, number }: AnswerHead, output: object[], outcome?: AnswerOutcome) {
  const { body, model } = request
  const isCut = outcome?.stopReason === 'length'
  return {
    id: `resp_${number}`,
    object: 'response',
    created_at: 1_700_000_000,
    status: isCut ? 'incomplete' : outcome ? 'completed' : 'in_progress',
    error: null,
    incomplete_details: isCut ? { reason: 'max_output_tokens' } : null,
    instructions: body.instructions ?? null,
    metadata: {},
    model,
    output,
    parallel_tool_calls: true,
    temperature: body.temperature ?? 1,
    tool_choice: 'auto',
    tools: body.tools ?? [],
    top_p: 1,
    usage: outcome ? usageOf(outcome) : null,
  }
}

function usageOf({ usage }: AnswerOutcome) {
  // The input total includes cached tokens, which the details list again: input 10, cache read 5,
  // cache write 2 and output 4 give 17 input and 21 total tokens.
  const inputTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    input_tokens: inputTokens,
    output_tokens: usage.output,
    total_tokens: inputTokens + usage.output,
    input_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
    output_tokens_details: { reasoning_tokens: 0 },
  }
}

async function* streamItems(items: OutputItems, parts: AsyncIterable<AnswerPart>): AsyncGenerator<object> {
  // Chunks of one kind belong to one output item, which ends when another kind begins.
  let open: { type: 'text' | 'thinking'; text: string } | undefined
  for await (const part of parts) {
    // A tool call always differs from the open kind, so it closes a running text first and takes
    // the next index.
    if (open && open.type !== part.type) {
      yield* endText(items, open)
      open = undefined
    }
    if (part.type === 'toolCall') {
      yield* streamCall(items, part)
      continue
    }
    if (!open) {
      // Begins with no text, so that the opening events show an empty part and the first chunk
      // arrives as a delta like the others.
      open = { type: part.type, text: '' }
      yield* beginText(items, open)
    }
    open.text += part.text
    yield { ...placeOf(items, open), type: `${eventNames[open.type].text}.delta`, delta: part.text }
  }
  if (open) yield* endText(items, open)
}

const eventNames = {
  text: { part: 'response.content_part', text: 'response.output_text' },
  thinking: { part: 'response.reasoning_summary_part', text: 'response.reasoning_summary_text' },
}

/**
 * Works out the id from the current list length, so it is right only while the part's item has not
 * been added yet.
 */
function placeOf(items: OutputItems, part: AnswerPart) {
  const place = { item_id: items.create(part).id, output_index: items.list.length }
  return part.type === 'thinking'
    ? { ...place, summary_index: 0 }
    : { ...place, content_index: 0, logprobs: [] }
}

/** The one part of an item with text. */
const contentOf = (item: OutputItem) => ((item.content ?? item.summary) as object[])[0]

function* beginText(items: OutputItems, part: AnswerPart & { type: 'text' | 'thinking' }): Generator<object> {
  const item = items.create(part)
  // The added item has no parts yet; the event after it brings in the first, still empty one.
  const empty = part.type === 'text' ? { content: [], status: 'in_progress' } : { summary: [] }
  const output_index = items.list.length
  yield { type: 'response.output_item.added', output_index, item: { ...item, ...empty } }
  yield { ...placeOf(items, part), type: `${eventNames[part.type].part}.added`, part: contentOf(item) }
}

/**
 * Here `part.text` holds all chunks joined, so the item created now is the full one that the final
 * response lists.
 */
function* endText(items: OutputItems, part: AnswerPart & { type: 'text' | 'thinking' }): Generator<object> {
  const item = items.create(part)
  const place = placeOf(items, part)
  yield { ...place, type: `${eventNames[part.type].text}.done`, text: part.text }
  yield { ...place, type: `${eventNames[part.type].part}.done`, part: contentOf(item) }
  yield { type: 'response.output_item.done', output_index: items.list.length, item }
  items.add(item)
}

function* streamCall(items: OutputItems, part: AnswerPart & { type: 'toolCall' }): Generator<object> {
  const item = items.create(part)
  const output_index = items.list.length
  const place = { item_id: item.id, output_index }
  // Arguments start out blank because the deltas deliver them piece by piece; the two closing
  // events repeat them whole.
  const started = { ...item, arguments: '', status: 'in_progress' }
  yield { type: 'response.output_item.added', output_index, item: started }
  for (const delta of splitArguments(part.arguments)) {
    yield { type: 'response.function_call_arguments.delta', ...place, delta }
  }
  yield {
    type: 'response.function_call_arguments.done',
    ...place,
    name: item.name,
    arguments: item.arguments,
  }
  yield { type: 'response.output_item.done', output_index, item }
  items.add(item)
}

async function* streamResponse(
  head: AnswerHead,
  parts: AsyncIterable<AnswerPart>,
  outcome: AnswerOutcome,
): AsyncGenerator<object> {
  const items = new OutputItems(head)
  yield { type: 'response.created', response: responseObject(head, []) }
  yield { type: 'response.in_progress', response: responseObject(head, []) }
  yield* streamItems(items, parts)
  // The outcome is read only after the parts have run out.
  const type = outcome.stopReason === 'length' ? 'response.incomplete' : 'response.completed'
  yield { type, response: responseObject(head, items.list, outcome) }
}

export const openAIResponses: ModelService = {
  findFaults: findResponsesFaults,
  describeError: describeOpenAIError,

  describeStreamError: ({ message, code = 'server_error' }, sequence_number) => ({
    type: 'error',
    sequence_number,
    code,
    message,
    param: null,
  }),

  async *stream(head, parts, outcome) {
    let sequence_number = 0
    for await (const event of streamResponse(head, parts, outcome)) {
      // Numbers run from 0 without gaps within one stream, and are set last so that they apply to
      // every kind of event.
      yield { ...event, sequence_number: sequence_number++ }
    }
  },

  whole(head, parts, outcome) {
    const items = new OutputItems(head)
    // Each part becomes an item of its own here; neighbours of one kind are not joined as they are
    // in a stream.
    for (const part of parts) items.add(items.create(part))
    return responseObject(head, items.list, outcome)
  },
}

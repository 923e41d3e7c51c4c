/*
 * Turns an answer made of text, thinking and tool call parts into Messages API output, either as a
 * sequence of events or as one message object. Both forms use the same helper for the message
 * envelope, so id, model and usage agree between them. The stream sorts consecutive parts into
 * numbered content blocks, each opened, filled by deltas and closed before the next one starts.
 * Request checks come from the rules module.
 */
import { findMessagesFaults } from './anthropic-messages-rules.ts'
import {
  type AnswerHead,
  type AnswerOutcome,
  type AnswerPart,
  type ModelService,
  type ServiceError,
  splitArguments,
} from './model-service.ts'

const stopReasons = { stop: 'end_turn', length: 'max_tokens', toolCalls: 'tool_use' }

const errorTypes: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  403: 'permission_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

/**
 * A status outside the table, such as 500, is reported as `api_error`.
 */
const describeError = ({ status, message }: ServiceError) => ({
  type: 'error',
  error: { type: errorTypes[status] ?? 'api_error', message },
  request_id: 'req_1',
})

function contentBlock(part: AnswerPart) {
  if (part.type === 'text') return { type: 'text', text: part.text }
  if (part.type === 'thinking') return { type: 'thinking', thinking: part.text, signature: 'signed' }
  return { type: 'tool_use', id: part.id, name: part.name, input: part.arguments }
}

/**
 * The block as it looks when a stream opens it, before deltas fill it. A tool call already shows
 * its id and name here, because the deltas carry nothing but its input.
 */
function emptyBlock(part: AnswerPart) {
  if (part.type === 'toolCall') return contentBlock({ ...part, arguments: {} })
  return part.type === 'text' ? { type: 'text', text: '' } : { type: 'thinking', thinking: '', signature: '' }
}

const usageOf = ({ usage }: AnswerOutcome) => ({
  input_tokens: usage.input,
  output_tokens: usage.output,
  cache_read_input_tokens: usage.cacheRead,
  cache_creation_input_tokens: usage.cacheWrite,
})

function messageObject(
  { request, number }: AnswerHead,
  content: object[],
  outcome: AnswerOutcome,
  stop_reason: string | null,
) {
  return {
    id: `msg_${number}`,
    type: 'message',
    role: 'assistant',
    model: request.model,
    content,
    stop_reason,
    stop_sequence: null,
    usage: usageOf(outcome),
  }
}

function* createDeltas(part: AnswerPart): Generator<object> {
  if (part.type === 'text') yield { type: 'text_delta', text: part.text }
  else if (part.type === 'thinking') yield { type: 'thinking_delta', thinking: part.text }
  else {
    // The input follows as JSON text in two halves: `{"a":1}` has 7 characters and is cut after
    // the fourth, giving `{"a"` and `:1}`. Neither half parses alone.
    yield { type: 'input_json_delta', partial_json: '' }
    for (const piece of splitArguments(part.arguments))
      yield { type: 'input_json_delta', partial_json: piece }
  }
}

export const anthropicMessages: ModelService = {
  findFaults: findMessagesFaults,
  describeError,
  describeStreamError: describeError,

  async *stream(head, parts, outcome) {
    // Raised before each block opens, so the first block gets index 0.
    let index = -1
    // Chunks of one kind belong to one content block, which ends when another kind begins.
    let openType: string | undefined
    // Reads `index` and `openType` as they are when it runs, so it must be called before either
    // changes. With no open block it yields nothing.
    function* closeBlock() {
      if (openType === 'thinking') {
        const delta = { type: 'signature_delta', signature: 'signed' }
        yield { type: 'content_block_delta', index, delta }
      }
      if (openType) yield { type: 'content_block_stop', index }
    }

    yield { type: 'message_start', message: messageObject(head, [], outcome, null) }
    yield { type: 'ping' }
    for await (const part of parts) {
      // A tool call opens a new block even right after another one, since each has its own id and
      // name. Text, text, call, call therefore gives blocks 0, 1 and 2.
      if (part.type !== openType || part.type === 'toolCall') {
        yield* closeBlock()
        index++
        openType = part.type
        yield { type: 'content_block_start', index, content_block: emptyBlock(part) }
      }
      for (const delta of createDeltas(part)) yield { type: 'content_block_delta', index, delta }
    }
    // The loop closes a block when the next one begins, which leaves the last one to be closed
    // here.
    yield* closeBlock()
    // `message_start` carried a null stop reason; the real one is sent here, once all blocks are
    // closed.
    const delta = { stop_reason: stopReasons[outcome.stopReason], stop_sequence: null }
    yield { type: 'message_delta', delta, usage: usageOf(outcome) }
    yield { type: 'message_stop' }
  },

  whole: (head, parts, outcome) =>
    messageObject(head, parts.map(contentBlock), outcome, stopReasons[outcome.stopReason]),
}

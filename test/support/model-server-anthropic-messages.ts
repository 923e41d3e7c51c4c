/*
 * Builds answers of the Anthropic Messages format from neutral parts, as stream events or as one
 * message. Both ways share contentBlock and messageObject, so a streamed block opens in the same
 * shape that a whole one has. The stream runs from message_start through start, delta and stop of
 * each block to message_delta, which brings the stop reason, and message_stop.
 */
import type { AnswerFormat, AnswerOutcome, AnswerPart } from './model-server-script.ts'

const stopReasons = { stop: 'end_turn', length: 'max_tokens', toolCalls: 'tool_use' }

function contentBlock(part: AnswerPart) {
  if (part.type === 'text') return { type: 'text', text: part.text }
  if (part.type === 'thinking') return { type: 'thinking', thinking: part.text, signature: 'signed' }
  return { type: 'tool_use', id: part.id, name: part.name, input: part.arguments }
}

const usageOf = ({ usage }: AnswerOutcome) => ({
  input_tokens: usage.input,
  output_tokens: usage.output,
  cache_read_input_tokens: usage.cacheRead,
  cache_creation_input_tokens: usage.cacheWrite,
})

/**
 * The opening event passes null for `stop_reason`, as the answer is still running then.
 */
function messageObject(model: string, content: object[], outcome: AnswerOutcome, stop_reason: string | null) {
  return {
    id: 'msg_1',
    type: 'message',
    role: 'assistant',
    model,
    content,
    stop_reason,
    stop_sequence: null,
    usage: usageOf(outcome),
  }
}

export const anthropicMessagesFormat: AnswerFormat = {
  async *stream(model, parts, outcome) {
    let index = -1
    // Chunks of one kind belong to one content block, which ends when another kind begins.
    let openType: string | undefined
    yield { type: 'message_start', message: messageObject(model, [], outcome, null) }
    for await (const part of parts) {
      // A tool call opens a block of its own even right behind another one. Text, text, call, call
      // gives the indexes 0, 0, 1, 2.
      if (part.type !== openType || part.type === 'toolCall') {
        if (openType) yield { type: 'content_block_stop', index }
        index++
        openType = part.type
        // Clients append the deltas to the text of the start event, so it starts empty; otherwise
        // the first chunk would appear twice.
        const empty = part.type === 'toolCall' ? { ...part, arguments: {} } : { ...part, text: '' }
        yield { type: 'content_block_start', index, content_block: contentBlock(empty) }
      }
      let delta: object
      if (part.type === 'text') delta = { type: 'text_delta', text: part.text }
      else if (part.type === 'thinking') delta = { type: 'thinking_delta', thinking: part.text }
      else delta = { type: 'input_json_delta', partial_json: JSON.stringify(part.arguments) }
      yield { type: 'content_block_delta', index, delta }
    }
    if (openType) yield { type: 'content_block_stop', index }
    const delta = { stop_reason: stopReasons[outcome.stopReason], stop_sequence: null }
    yield { type: 'message_delta', delta, usage: usageOf(outcome) }
    yield { type: 'message_stop' }
  },

  whole: (model, parts, outcome) =>
    messageObject(model, parts.map(contentBlock), outcome, stopReasons[outcome.stopReason]),
}

/*
 * Builds answers of the OpenAI Responses format. While streaming, finished items collect in
 * `output`, whose length doubles as the index of the item in progress, and the closing event
 * repeats the whole list in a full response. At most one text or thinking item is open at a time,
 * and it must be finished before another item begins. A whole answer maps its parts straight to
 * items.
 */
import type { AnswerFormat, AnswerOutcome, AnswerPart } from './model-server-script.ts'

/**
 * The index goes into the item's own id, while `call_id` keeps the id of the part, which a tool
 * result refers to. A call at index 2 with the id `a` becomes `fc_2` with the call_id `a`.
 */
function outputItem(part: AnswerPart, index: number) {
  if (part.type === 'toolCall') {
    return {
      type: 'function_call',
      id: `fc_${index}`,
      call_id: part.id,
      name: part.name,
      arguments: JSON.stringify(part.arguments),
      status: 'completed',
    }
  }
  if (part.type === 'thinking') {
    return { type: 'reasoning', id: `rs_${index}`, summary: [{ type: 'summary_text', text: part.text }] }
  }
  const content = [{ type: 'output_text', text: part.text, annotations: [] }]
  return { type: 'message', id: `msg_${index}`, role: 'assistant', status: 'completed', content }
}

function responseObject(model: string, output: object[], { usage, stopReason }: AnswerOutcome) {
  const inputTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    id: 'resp_1',
    object: 'response',
    created_at: 0,
    model,
    output,
    status: stopReason === 'length' ? 'incomplete' : 'completed',
    incomplete_details: stopReason === 'length' ? { reason: 'max_output_tokens' } : null,
    usage: {
      input_tokens: inputTokens,
      output_tokens: usage.output,
      total_tokens: inputTokens + usage.output,
      input_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
    },
  }
}

export const openAIResponsesFormat: AnswerFormat = {
  async *stream(model, parts, outcome) {
    const output: object[] = []
    // Chunks of one kind belong to one output item, which ends when another kind begins.
    let open: { type: 'text' | 'thinking'; text: string } | undefined
    const finish = (part: AnswerPart) => {
      // Read before the push, which moves the length on to the next item.
      const output_index = output.length
      const item = outputItem(part, output_index)
      output.push(item)
      return { type: 'response.output_item.done', output_index, item }
    }

    yield { type: 'response.created', response: { id: 'resp_1', model, status: 'in_progress', output: [] } }
    for await (const part of parts) {
      if (open && open.type !== part.type) {
        yield finish(open)
        open = undefined
      }
      // Read after an open item has been finished: once thinking at 0 is closed, the text behind
      // it gets 1.
      const output_index = output.length
      if (part.type === 'toolCall') {
        // The item is announced with empty arguments; they follow in the delta and once more,
        // complete, from finish().
        const item = { ...outputItem(part, output_index), arguments: '', status: 'in_progress' }
        yield { type: 'response.output_item.added', output_index, item }
        const delta = JSON.stringify(part.arguments)
        yield { type: 'response.function_call_arguments.delta', output_index, delta }
        yield finish(part)
        continue
      }
      if (!open) {
        open = { type: part.type, text: '' }
        const empty = part.type === 'text' ? { content: [] } : { summary: [] }
        const item = { ...outputItem(open, output_index), ...empty }
        yield { type: 'response.output_item.added', output_index, item }
      }
      // The full text is gathered here because finish() sends it again in the done event.
      open.text += part.text
      const type =
        part.type === 'text' ? 'response.output_text.delta' : 'response.reasoning_summary_text.delta'
      yield { type, output_index, delta: part.text }
    }
    if (open) yield finish(open)
    const type = outcome.stopReason === 'length' ? 'response.incomplete' : 'response.completed'
    yield { type, response: responseObject(model, output, outcome) }
  },

  whole: (model, parts, outcome) => responseObject(model, parts.map(outputItem), outcome),
}

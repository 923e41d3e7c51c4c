/*
 * Builds answers of the OpenAI Chat Completions format. A stream yields the role first, then one
 * chunk per piece of text or thinking and two per tool call, then the finish reason and last the
 * usage. A whole answer joins the pieces by kind, so the order between text, thinking and calls is
 * lost there.
 */
import type { AnswerFormat, AnswerOutcome, AnswerPart } from './model-server-script.ts'

const finishReasons = { stop: 'stop', length: 'length', toolCalls: 'tool_calls' }

function usageOf({ usage }: AnswerOutcome) {
  // The prompt total includes the cached tokens: 10 + 4 + 1 gives 15, and the details name the 4
  // and the 1 again.
  const promptTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    prompt_tokens: promptTokens,
    completion_tokens: usage.output,
    total_tokens: promptTokens + usage.output,
    prompt_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
  }
}

const textOf = (parts: AnswerPart[], type: 'text' | 'thinking') =>
  parts.map((part) => (part.type === type ? part.text : '')).join('')

export const openAICompletionsFormat: AnswerFormat = {
  async *stream(model, parts, outcome) {
    const head = { id: 'chatcmpl-1', object: 'chat.completion.chunk', created: 0, model }
    const chunk = (delta: object, finish_reason: string | null = null) => ({
      ...head,
      choices: [{ index: 0, delta, finish_reason }],
    })

    yield chunk({ role: 'assistant', content: '' })
    let toolCallCount = 0
    for await (const part of parts) {
      if (part.type === 'text') yield chunk({ content: part.text })
      else if (part.type === 'thinking') yield chunk({ reasoning_content: part.text })
      else {
        // Clients match the fragments of a call by this index, so both chunks carry the same one,
        // while id and name come in the first alone.
        const index = toolCallCount++
        const call = { index, id: part.id, type: 'function', function: { name: part.name, arguments: '' } }
        yield chunk({ tool_calls: [call] })
        yield chunk({ tool_calls: [{ index, function: { arguments: JSON.stringify(part.arguments) } }] })
      }
    }
    yield chunk({}, finishReasons[outcome.stopReason])
    // Usage comes in a chunk of its own whose list of choices is empty.
    yield { ...head, choices: [], usage: usageOf(outcome) }
  },

  whole(model, parts, outcome) {
    const toolCalls = parts.flatMap((part) =>
      part.type === 'toolCall'
        ? [
            {
              id: part.id,
              type: 'function',
              function: { name: part.name, arguments: JSON.stringify(part.arguments) },
            },
          ]
        : [],
    )
    // JSON.stringify drops undefined fields, so an answer without thinking or calls has no such
    // keys.
    const message = {
      role: 'assistant',
      content: textOf(parts, 'text'),
      reasoning_content: textOf(parts, 'thinking') || undefined,
      tool_calls: toolCalls.length > 0 ? toolCalls : undefined,
    }
    return {
      id: 'chatcmpl-1',
      object: 'chat.completion',
      created: 0,
      model,
      choices: [{ index: 0, message, finish_reason: finishReasons[outcome.stopReason] }],
      usage: usageOf(outcome),
    }
  },
}

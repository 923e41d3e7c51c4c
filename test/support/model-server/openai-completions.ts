/*
 * Turns an answer's parts into Chat Completions output, either as a series of chunks or as one
 * completion object. Both forms share the same head fields, finish reasons and usage count, so
 * they describe the same answer. The stream starts with the assistant role, sends the parts as
 * deltas, then a finish reason and, on request, a usage chunk. Request checks and error bodies
 * come from the rules modules.
 */
import {
  type AnswerHead,
  type AnswerOutcome,
  type AnswerPart,
  type ModelService,
  splitArguments,
} from './model-service.ts'
import { findChatFaults } from './openai-completions-rules.ts'
import { describeOpenAIError } from './openai-rules.ts'

const finishReasons = { stop: 'stop', length: 'length', toolCalls: 'tool_calls' }

/**
 * Cached tokens are part of the prompt count and appear again in the details: 10 input, 5 read and
 * 2 written give 17 prompt tokens.
 */
function usageOf({ usage }: AnswerOutcome) {
  const promptTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    prompt_tokens: promptTokens,
    completion_tokens: usage.output,
    total_tokens: promptTokens + usage.output,
    prompt_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
  }
}

/**
 * Parts of other types add an empty string, so the wanted texts are joined in their original
 * order.
 */
const textOf = (parts: AnswerPart[], type: 'text' | 'thinking') =>
  parts.map((part) => (part.type === type ? part.text : '')).join('')

const createHead = ({ request, number }: AnswerHead, object: string) => ({
  id: `chatcmpl-${number}`,
  object,
  created: 1_700_000_000,
  model: request.model,
})

export const openAICompletions: ModelService = {
  findFaults: findChatFaults,
  describeError: describeOpenAIError,
  describeStreamError: describeOpenAIError,

  async *stream(answer, parts, outcome) {
    const head = createHead(answer, 'chat.completion.chunk')
    const options = answer.request.body.stream_options as { include_usage?: boolean } | undefined
    // When the client asks for usage, ordinary chunks carry a null and the last one the numbers.
    // Otherwise the field is absent altogether.
    const noUsage = options?.include_usage ? { usage: null } : {}
    const chunk = (delta: object, finish_reason: string | null = null) => ({
      ...head,
      choices: [{ index: 0, delta, logprobs: null, finish_reason }],
      ...noUsage,
    })

    yield chunk({ role: 'assistant', content: '', refusal: null })
    let toolCallCount = 0
    for await (const part of parts) {
      if (part.type === 'text') yield chunk({ content: part.text })
      else if (part.type === 'thinking') yield chunk({ reasoning_content: part.text })
      else {
        // Counts tool calls alone, not all parts. The argument pieces that follow carry just this
        // index, so it is what ties them to the id and name sent first.
        const index = toolCallCount++
        const call = { index, id: part.id, type: 'function', function: { name: part.name, arguments: '' } }
        yield chunk({ tool_calls: [call] })
        for (const piece of splitArguments(part.arguments)) {
          yield chunk({ tool_calls: [{ index, function: { arguments: piece } }] })
        }
      }
    }
    yield chunk({}, finishReasons[outcome.stopReason])
    // The usage chunk comes after the finish reason and has no choices, so clients must not expect
    // a first choice in every chunk.
    if (options?.include_usage) yield { ...head, choices: [], usage: usageOf(outcome) }
  },

  whole(answer, parts, outcome) {
    const toolCalls = parts.flatMap((part) => {
      if (part.type !== 'toolCall') return []
      // Arguments travel as a JSON string here, not as an object.
      const call = { name: part.name, arguments: JSON.stringify(part.arguments) }
      return [{ id: part.id, type: 'function', function: call }]
    })
    // An answer without text has null content. Undefined fields vanish when the object is
    // serialised as JSON, so reasoning and tool calls appear just when there are some.
    const message = {
      role: 'assistant',
      content: textOf(parts, 'text') || null,
      refusal: null,
      reasoning_content: textOf(parts, 'thinking') || undefined,
      tool_calls: toolCalls.length > 0 ? toolCalls : undefined,
    }
    const finish_reason = finishReasons[outcome.stopReason]
    return {
      ...createHead(answer, 'chat.completion'),
      choices: [{ index: 0, message, logprobs: null, finish_reason }],
      usage: usageOf(outcome),
    }
  },
}

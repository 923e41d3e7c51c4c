/*
 * Turns an answer's parts into Gemini-style response objects, with request checks taken from the
 * rules module. Streamed chunks and the whole answer have the same shape and come from one
 * builder, which a flag tells whether this object is the last. Each part is streamed as a chunk of
 * its own, followed by a closing chunk with the finish reason and final token counts.
 */
import { findGoogleFaults } from './google-generative-ai-rules.ts'
import type { AnswerHead, AnswerOutcome, AnswerPart, ModelService, ServiceError } from './model-service.ts'

const errorNames: Record<number, string> = {
  400: 'INVALID_ARGUMENT',
  401: 'UNAUTHENTICATED',
  403: 'PERMISSION_DENIED',
  404: 'NOT_FOUND',
  429: 'RESOURCE_EXHAUSTED',
  503: 'UNAVAILABLE',
}

const describeError = ({ status, message }: ServiceError) => ({
  error: { code: status, message, status: errorNames[status] ?? 'INTERNAL' },
})

function contentPart(part: AnswerPart) {
  if (part.type === 'text') return { text: part.text }
  if (part.type === 'thinking') return { text: part.text, thought: true }
  const functionCall = { id: part.id, name: part.name, args: part.arguments }
  return { functionCall, thoughtSignature: 'c2lnbmVk' }
}

function responseObject(
  { request, number }: AnswerHead,
  parts: AnswerPart[],
  { usage, stopReason }: AnswerOutcome,
  isLast = true,
) {
  // This service counts no cache writes of its own.
  const promptTokenCount = usage.input + usage.cacheRead + usage.cacheWrite
  // Output tokens are held back until the last object. With 10 input, 5 cached and 7 output
  // tokens, earlier chunks report a total of 15 and the last one 22.
  const output = isLast ? usage.output : 0
  // An answer that ends in tool calls also finishes with `STOP`; clients have to look for the
  // function call parts.
  const finishReason = stopReason === 'length' ? 'MAX_TOKENS' : 'STOP'
  return {
    candidates: [
      {
        content: { parts: parts.map(contentPart), role: 'model' },
        ...(isLast && { finishReason }),
        index: 0,
      },
    ],
    usageMetadata: {
      promptTokenCount,
      candidatesTokenCount: output,
      cachedContentTokenCount: usage.cacheRead,
      totalTokenCount: promptTokenCount + output,
    },
    modelVersion: request.model,
    responseId: `response-${number}`,
  }
}

export const googleGenerativeAI: ModelService = {
  findFaults: findGoogleFaults,
  describeError,
  describeStreamError: describeError,

  async *stream(head, parts, outcome) {
    for await (const part of parts) yield responseObject(head, [part], outcome, false)
    // The closing chunk has no parts, so even an empty answer yields one object with a finish
    // reason.
    yield responseObject(head, [], outcome)
  },

  whole: (head, parts, outcome) => responseObject(head, parts, outcome),
}

/*
 * Builds answers of the Google Generative AI format. A stream yields one response per part without
 * an outcome, then a last one with no parts that carries the finish reason and the usage; a whole
 * answer holds all of it at once.
 */
import type { AnswerFormat, AnswerOutcome, AnswerPart } from './model-server-script.ts'

function contentPart(part: AnswerPart) {
  if (part.type === 'text') return { text: part.text }
  if (part.type === 'thinking') return { text: part.text, thought: true }
  return { functionCall: { id: part.id, name: part.name, args: part.arguments } }
}

function responseObject(model: string, parts: AnswerPart[], outcome?: AnswerOutcome) {
  const candidate = { index: 0, content: { role: 'model', parts: parts.map(contentPart) } }
  if (!outcome) return { responseId: 'response-1', modelVersion: model, candidates: [candidate] }

  const { usage, stopReason } = outcome
  // This service counts no cache writes of its own.
  const promptTokenCount = usage.input + usage.cacheRead + usage.cacheWrite
  // With input 10, cacheRead 4, cacheWrite 1 and output 5, the prompt counts 15 and the total 20;
  // the 4 cached tokens are contained in the 15.
  return {
    responseId: 'response-1',
    modelVersion: model,
    candidates: [{ ...candidate, finishReason: stopReason === 'length' ? 'MAX_TOKENS' : 'STOP' }],
    usageMetadata: {
      promptTokenCount,
      candidatesTokenCount: usage.output,
      cachedContentTokenCount: usage.cacheRead,
      totalTokenCount: promptTokenCount + usage.output,
    },
  }
}

export const googleGenerativeAIFormat: AnswerFormat = {
  async *stream(model, parts, outcome) {
    for await (const part of parts) yield responseObject(model, [part])
    yield responseObject(model, [], outcome)
  },

  whole: responseObject,
}

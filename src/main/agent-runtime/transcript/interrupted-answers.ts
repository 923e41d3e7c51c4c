import type { AssistantMessage, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { stripThinkTags } from '#shared/utils/think-tags.ts'

/**
 * Lets the model read what it had said when an answer was cut off. The model client leaves such answers out of a
 * request, and a model that is asked to go on would begin again.
 */
export function keepInterruptedTexts(messages: TranscriptMessage[]): TranscriptMessage[] {
  return messages.map((message) => {
    if (message.role !== 'assistant' || !isInterrupted(message)) return message
    const text = message.content.map((part) => (part.type === 'text' ? part.text : '')).join('')
    return stripThinkTags(text)
      ? { ...message, content: [{ type: 'text', text }], stopReason: 'stop' }
      : message
  })
}

export function isInterrupted({ stopReason }: AssistantMessage): boolean {
  return stopReason === 'error' || stopReason === 'aborted'
}

import { compactHistorySteps } from '#shared/history-ui.ts'
import type { SessionMessage } from '#types/session-message.ts'
import type { UIMessage } from '#types/ui-message.ts'

/** Questions and answers as the page shows them. */
export function convertToUIMessages(messages: SessionMessage[]): UIMessage[] {
  return messages.map((message, index) => ({
    id: `${message.timestamp}-${index}`,
    role: message.role === 'user' ? 'user' : 'assistant',
    content: cutSystemSuffixes(message.content),
    timestamp: message.timestamp,
    roundN: message.roundN,
    executionSteps: compactHistorySteps(message.executionSteps),
    totalDuration: message.totalDuration,
    sentAt: message.sentAt,
    modelId: message.modelId,
    cacheHitRate: message.cacheHitRate,
  }))
}

/** Older versions stored what the host had added to a text for the model. */
function cutSystemSuffixes(content: string): string {
  const [text = ''] = content.split('\n\n[系统指令]', 1)
  const hint = text.endsWith(']') ? text.indexOf('\n\n[系统提示:') : -1
  return hint < 0 ? text : text.slice(0, hint)
}

import type { SessionMessage } from '#main/base/session-message.ts'
import { compactHistorySteps } from '#shared/history-ui.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'
import type { UIMessage } from '#types/ui-message.ts'

/** Questions and answers as the page shows them. */
export function convertToUIMessages(messages: SessionMessage[]): UIMessage[] {
  const ids = new Set<string>()
  return messages.map((message, index) => ({
    id: chooseId(message, index, ids),
    role: message.role === 'user' ? 'user' : 'assistant',
    // Older versions stored what the host had added for the model.
    content: removeAppendedNotices(message.content),
    timestamp: message.timestamp,
    roundN: message.roundN,
    executionSteps: compactHistorySteps(message.executionSteps),
    totalDuration: message.totalDuration,
    sentAt: message.sentAt,
    modelId: message.modelId,
    cacheHitRate: message.cacheHitRate,
  }))
}

/** The id under which the page has seen the message already. A repeated question has the first one's. */
function chooseId({ id, timestamp }: SessionMessage, index: number, taken: Set<string>): string {
  const chosen = id && !taken.has(id) ? id : `${timestamp}-${index}`
  taken.add(chosen)
  return chosen
}

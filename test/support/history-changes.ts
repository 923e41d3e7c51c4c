import type { SessionStore } from '#main/session/session-store.ts'

export type HistoryChange =
  | { kind: 'question' | 'answer' | 'answer-with-file'; tabId: string; content: string }
  | { kind: 'delete'; tabId: string; roundN: number }
  | { kind: 'clear'; tabId: string }
  | { kind: 'copy'; tabId: string; source: string }

export interface HistoryLine {
  content: string
  roundN?: number
}

/** By tab id. */
export type Histories = Record<string, HistoryLine[]>

export async function makeChange(store: SessionStore, change: HistoryChange): Promise<unknown> {
  const { tabId } = change
  const timestamp = Date.now()
  switch (change.kind) {
    case 'question':
      return store.appendMessage(tabId, { role: 'user', content: change.content, timestamp })
    case 'answer':
      return store.appendMessage(tabId, { role: 'assistant', content: change.content, timestamp })
    case 'answer-with-file':
      return store.appendAssistantMessageWithCompaction(tabId, {
        role: 'assistant',
        content: change.content,
        timestamp,
      })
    case 'delete':
      return store.deleteRound(tabId, change.roundN)
    case 'clear':
      return store.clearSession(tabId)
    case 'copy':
      return store.copySession(change.source, tabId)
  }
}

/** What the histories should be afterwards. */
export function predictChange(histories: Histories, change: HistoryChange): Histories {
  const { tabId } = change
  const lines = histories[tabId] ?? []
  const highest = Math.max(0, ...lines.map(({ roundN = 0 }) => roundN))
  switch (change.kind) {
    case 'question':
      return { ...histories, [tabId]: [...lines, { content: change.content, roundN: highest + 1 }] }
    case 'answer':
    case 'answer-with-file':
      return { ...histories, [tabId]: [...lines, { content: change.content, roundN: highest || 1 }] }
    case 'delete':
      return { ...histories, [tabId]: lines.filter(({ roundN }) => roundN !== change.roundN) }
    case 'clear':
      return { ...histories, [tabId]: [] }
    case 'copy':
      return { ...histories, [tabId]: histories[change.source] ?? [] }
  }
}

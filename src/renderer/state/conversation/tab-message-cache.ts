import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { toAgentTabSummary } from '#shared/agent-tab-summary.ts'
import type { AgentTab as HostTab } from '#types/agent-tab.ts'

export interface CachedConversation {
  readonly messages: ChatMessage[]
  /** The whole history is among the messages, or there is none. */
  readonly loaded: boolean
  /** Grows with every use. */
  readonly lastAccess: number
}

/** The conversations that the page holds, by tab. */
export class TabMessageCache {
  readonly #entries = new Map<string, CachedConversation>()
  readonly #maxInactiveEntries: number
  #clock = 0

  constructor(maxInactiveEntries = 2) {
    this.#maxInactiveEntries = maxInactiveEntries
  }

  get size(): number {
    return this.#entries.size
  }

  get(tabId: string, touch = true): CachedConversation | undefined {
    if (touch) this.touch(tabId)
    return this.#entries.get(tabId)
  }

  isLoaded(tabId: string): boolean {
    return this.#entries.get(tabId)?.loaded === true
  }

  replace(tabId: string, messages: ChatMessage[], loaded = true, touch = true): void {
    const lastAccess = touch ? ++this.#clock : (this.#entries.get(tabId)?.lastAccess ?? 0)
    this.#entries.set(tabId, { messages, loaded, lastAccess })
  }

  update(
    tabId: string,
    change: (messages: ChatMessage[]) => ChatMessage[],
    { loaded = this.isLoaded(tabId), touch = true }: { loaded?: boolean; touch?: boolean } = {},
  ): ChatMessage[] {
    const messages = change(this.#entries.get(tabId)?.messages ?? [])
    this.replace(tabId, messages, loaded, touch)
    return messages
  }

  touch(tabId: string): void {
    const entry = this.#entries.get(tabId)
    if (entry) this.#entries.set(tabId, { ...entry, lastAccess: ++this.#clock })
  }

  delete(tabId: string): void {
    this.#entries.delete(tabId)
  }

  clear(): void {
    this.#entries.clear()
  }

  /** Keeps the active tab, the protected ones and those used last. Answers the ids of the others. */
  prune(activeTabId: string, protectedIds: Iterable<string> = []): string[] {
    const kept = new Set([activeTabId, ...protectedIds])
    const inactive = [...this.#entries]
      .filter(([tabId]) => !kept.has(tabId))
      .sort(([, a], [, b]) => b.lastAccess - a.lastAccess)
    for (const [tabId] of inactive.slice(0, this.#maxInactiveEntries)) kept.add(tabId)
    const pruned = [...this.#entries.keys()].filter((tabId) => !kept.has(tabId))
    for (const tabId of pruned) this.#entries.delete(tabId)
    return pruned
  }
}

/** The host's tabs as the page holds them. Conversations that came along go into the cache. */
export function seedTabMessageCache(summaries: HostTab[], cache: TabMessageCache): AgentTab[] {
  return summaries.map((summary) => {
    const { id, messages, messagesLoaded } = summary
    if (messagesLoaded || messages?.length) cache.replace(id, messages, true, false)
    return toAgentTabSummary(summary)
  })
}

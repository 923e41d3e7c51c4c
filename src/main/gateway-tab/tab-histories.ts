import type { TabManagerHost } from '#main/gateway/contract.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { UIMessage } from '#types/ui-message.ts'

const MAX_INACTIVE_HISTORY_CACHE = 2
const START_DELAY = 500
const INACTIVE_TAB_DELAY = 1000

/** Loads conversations for the page, and keeps those of a few tabs in memory. */
export class TabHistories {
  readonly #host: TabManagerHost
  readonly #tabs: ReadonlyMap<string, AgentTab>
  /** The tabs whose conversation is in memory, the least recently loaded one first. */
  readonly #accessOrder = new Set<string>()

  constructor(host: TabManagerHost, tabs: ReadonlyMap<string, AgentTab>) {
    this.#host = host
    this.#tabs = tabs
  }

  async loadDefaultTabHistory(): Promise<void> {
    await sleep(START_DELAY)
    await this.#load(MAIN_TAB_ID, false)
  }

  async loadTabHistory(tabId: string, isActiveTab = false, forceRefresh = false): Promise<UIMessage[]> {
    if (!isActiveTab) await sleep(INACTIVE_TAB_DELAY)
    return this.#load(tabId, forceRefresh)
  }

  /** The page gets an answer in any case, so that it leaves its loading state. */
  async #load(tabId: string, forceRefresh: boolean): Promise<UIMessage[]> {
    const saved = await this.#host.getSessionManager().loadUIMessages(tabId)
    this.#keep(tabId, saved)
    const running = this.#host.getRunningAnswer(tabId)
    const messages = running ? [...saved, running] : saved
    this.#host.pageEvents.send('tab:history-loaded', { tabId, messages, forceRefresh })
    return messages
  }

  /** The page shows its welcome view when the main tab has no history. */
  async checkAndSendWelcomeMessage(): Promise<void> {
    await sleep(START_DELAY)
    const messages = await this.#host.getSessionManager().loadUIMessages(MAIN_TAB_ID)
    if (messages.length > 0) return
    this.#host.pageEvents.send('tab:history-loaded', { tabId: MAIN_TAB_ID, messages, forceRefresh: false })
  }

  #keep(tabId: string, messages: UIMessage[]): void {
    const tab = this.#tabs.get(tabId)
    // Closed while its history was being read.
    if (!tab) return
    tab.messages = messages
    tab.messagesLoaded = true
    tab.userMessageCount = messages.filter((message) => message.role === 'user').length
    this.#accessOrder.delete(tabId)
    this.#accessOrder.add(tabId)
    this.#prune(tabId)
  }

  #prune(activeTabId: string): void {
    let inactive = 0
    for (const tabId of [...this.#accessOrder].reverse()) {
      const tab = this.#tabs.get(tabId)
      if (tab && (tabId === activeTabId || tab.isLoading || ++inactive <= MAX_INACTIVE_HISTORY_CACHE))
        continue
      this.#accessOrder.delete(tabId)
      if (!tab) continue
      tab.messages = []
      tab.messagesLoaded = false
    }
  }
}

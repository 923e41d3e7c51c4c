import type { TabManagerHost } from '#main/gateway/contract.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { UIMessage } from '#types/ui-message.ts'

const logger = createLogger('TabManager')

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

  /** The page gets an answer in any case, so that it leaves its loading state. */
  async loadDefaultTabHistory(): Promise<void> {
    await sleep(START_DELAY)
    if (!(await this.#load(MAIN_TAB_ID, false))) this.sendEmptyHistoryLoaded(MAIN_TAB_ID)
  }

  /** Nothing when the history store isn't open or the conversation can't be loaded. */
  async loadTabHistory(
    tabId: string,
    isActiveTab = false,
    forceRefresh = false,
  ): Promise<UIMessage[] | undefined> {
    if (!isActiveTab && this.#host.getSessionManager()) await sleep(INACTIVE_TAB_DELAY)
    return this.#load(tabId, forceRefresh)
  }

  async #load(tabId: string, forceRefresh: boolean): Promise<UIMessage[] | undefined> {
    const sessions = this.#host.getSessionManager()
    if (!sessions) {
      logger.warn('SessionManager 未初始化，跳过加载历史消息')
      return undefined
    }
    try {
      const saved = await sessions.loadUIMessages(tabId)
      this.#keep(tabId, saved)
      const running = this.#host.getRunningAnswer(tabId)
      const messages = running ? [...saved, running] : saved
      this.#host.pageEvents.send('tab:history-loaded', { tabId, messages, forceRefresh })
      return messages
    } catch (error) {
      logger.error(`❌ 加载 Tab 历史消息失败: ${tabId}`, getErrorMessage(error))
      return undefined
    }
  }

  /** The page shows its welcome view when the main tab has no history. */
  async checkAndSendWelcomeMessage(): Promise<void> {
    await sleep(START_DELAY)
    const messages = await this.#host.getSessionManager()?.loadUIMessages(MAIN_TAB_ID)
    if (!messages?.length) this.sendEmptyHistoryLoaded(MAIN_TAB_ID)
  }

  sendEmptyHistoryLoaded(tabId: string): void {
    this.#host.pageEvents.send('tab:history-loaded', { tabId, messages: [], forceRefresh: false })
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

import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { countUserMessages } from '#renderer/state/conversation/message-list.ts'
import { seedTabMessageCache, TabMessageCache } from '#renderer/state/conversation/tab-message-cache.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { Listeners } from '#shared/utils/listeners.ts'
import type { AgentTab as HostTab } from '#types/agent-tab.ts'

const ACTIVE_TAB_STORAGE_KEY = 'korvane-active-tab'

/** What the page shows. Every change makes a new record; what stays the same keeps its object. */
export interface WorkbenchState {
  readonly tabs: AgentTab[]
  /** Not among the tabs until the host has told of them. */
  readonly activeTabId: string
  /** The conversation of the active tab. */
  readonly messages: ChatMessage[]
  readonly isHistoryLoaded: boolean
  /** The user has just emptied their conversations, and needs no welcome. */
  readonly clearedTabIds: ReadonlySet<string>
  readonly isModelConfigured: boolean
  readonly pendingPairingCount: number
}

export function getActiveTab({ tabs, activeTabId }: WorkbenchState): AgentTab | undefined {
  return tabs.find(({ id }) => id === activeTabId)
}

interface MessageChange {
  /** From now on the conversation holds the tab's whole history. */
  loaded?: boolean
  /** Counts as a use of the tab, unless it says otherwise. */
  touch?: boolean
  /** False leaves what is shown until the next change, unless nothing is. */
  show?: boolean
}

/** Holds the tabs and their conversations. Whoever learns something new changes it here. */
export class WorkbenchStore {
  readonly #conversations = new TabMessageCache()
  readonly #listeners = new Listeners()
  #state: WorkbenchState = {
    tabs: [],
    activeTabId: localStorage.getItem(ACTIVE_TAB_STORAGE_KEY) || MAIN_TAB_ID,
    messages: [],
    isHistoryLoaded: false,
    clearedTabIds: new Set(),
    isModelConfigured: true,
    pendingPairingCount: 0,
  }

  readonly getState = (): WorkbenchState => this.#state
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  change(changes: Partial<Omit<WorkbenchState, 'isHistoryLoaded'>>): void {
    const { tabs, activeTabId, ...rest } = { ...this.#state, ...changes }
    if (tabs !== this.#state.tabs || activeTabId !== this.#state.activeTabId) {
      const generating = tabs.filter(({ isLoading }) => isLoading).map(({ id }) => id)
      this.#conversations.prune(activeTabId, generating)
    }
    const isHistoryLoaded = this.#conversations.isLoaded(activeTabId)
    const state: WorkbenchState = { ...rest, tabs, activeTabId, isHistoryLoaded }
    if (Object.entries(state).every(([field, value]) => Reflect.get(this.#state, field) === value)) return
    this.#state = state
    this.#listeners.call()
  }

  findTab(tabId: string): AgentTab | undefined {
    return this.#state.tabs.find(({ id }) => id === tabId)
  }

  setTabs(summaries: HostTab[]): void {
    const known = new Map(this.#state.tabs.map((tab) => [tab.id, tab]))
    const tabs = seedTabMessageCache(summaries, this.#conversations)
    // The host may not have heard yet of a message that is on its way.
    this.change({
      tabs: tabs.map((tab) => (known.get(tab.id)?.isLoading ? { ...tab, isLoading: true } : tab)),
    })
  }

  addTab(summary: HostTab): void {
    if (this.findTab(summary.id)) return
    this.change({ tabs: [...this.#state.tabs, ...seedTabMessageCache([summary], this.#conversations)] })
  }

  changeTabs(change: (tab: AgentTab) => AgentTab): void {
    const { tabs } = this.#state
    const changed = tabs.map(change)
    if (changed.some((tab, index) => tab !== tabs[index])) this.change({ tabs: changed })
  }

  changeTab(tabId: string, change: (tab: AgentTab) => Partial<AgentTab>): void {
    this.changeTabs((tab) => (tab.id === tabId ? { ...tab, ...change(tab) } : tab))
  }

  removeTab(tabId: string): void {
    this.#conversations.delete(tabId)
    this.change({ tabs: this.#state.tabs.filter(({ id }) => id !== tabId) })
  }

  /** The tab is shown again when the page comes back. */
  activate(activeTabId: string): void {
    localStorage.setItem(ACTIVE_TAB_STORAGE_KEY, activeTabId)
    this.change({ activeTabId, messages: this.#conversations.get(activeTabId)?.messages ?? [] })
  }

  isHistoryLoaded(tabId: string): boolean {
    return this.#conversations.isLoaded(tabId)
  }

  changeMessages(
    tabId: string,
    change: (messages: ChatMessage[]) => ChatMessage[],
    { show = true, ...options }: MessageChange = {},
  ): ChatMessage[] {
    const messages = this.#conversations.update(tabId, change, options)
    const isShown = tabId === this.#state.activeTabId && (show || this.#state.messages.length === 0)
    this.change(isShown ? { messages } : {})
    return messages
  }

  setCleared(tabId: string, isCleared: boolean): void {
    const { clearedTabIds } = this.#state
    if (clearedTabIds.has(tabId) === isCleared) return
    const others = [...clearedTabIds].filter((id) => id !== tabId)
    this.change({ clearedTabIds: new Set(isCleared ? [...others, tabId] : others) })
  }

  /** After a change that the host has made to the tab's history, too. */
  replaceMessages(tabId: string, change: (messages: ChatMessage[]) => ChatMessage[]): void {
    if (this.isHistoryLoaded(tabId)) {
      const messages = this.changeMessages(tabId, change)
      this.changeTab(tabId, () => ({ userMessageCount: countUserMessages(messages) }))
      return
    }
    // The whole history is read again when the tab is next shown.
    this.#conversations.delete(tabId)
    this.changeTab(tabId, ({ userMessageCount }) => ({ userMessageCount: Math.max(userMessageCount - 1, 0) }))
  }

  clearMessages(tabId: string): void {
    this.changeMessages(tabId, () => [], { loaded: true })
    this.changeTab(tabId, () => ({ userMessageCount: 0 }))
  }

  clearAllMessages(): void {
    this.#conversations.clear()
    this.clearMessages(this.#state.activeTabId)
    this.changeTabs((tab) => ({ ...tab, userMessageCount: 0 }))
  }
}

import { ApiClient } from '#renderer/client/api-client.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import { mergeHistoryWithLive } from '#renderer/state/conversation/history-merge.ts'
import { countUserMessages } from '#renderer/state/conversation/message-list.ts'
import { forgetKeptState } from '#renderer/state/kept-state.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { FrameQueue } from './frame-queue.ts'
import type { WorkbenchStore } from './workbench-store.ts'

const HOST_START_PAUSE = 500
/** The host opens the tabs of earlier runs a little after its start. */
const RESTORE_PAUSE = 1500

/** The page's dialogs about tabs. */
export interface TabDialogs {
  confirmClosing(tab: AgentTab): Promise<boolean>
  /** Tells of a failure that the user shouldn't miss. */
  alert(text: string): void
}

/** Opens, shows and closes agents, and fetches their conversations when they are needed. */
export class AgentTabs {
  readonly #store: WorkbenchStore
  readonly #frames: FrameQueue
  readonly #dialogs: TabDialogs
  /** By tab. Whoever asks meanwhile waits for the same answer. */
  readonly #historyRequests = new Map<string, Promise<void>>()

  constructor(store: WorkbenchStore, frames: FrameQueue, dialogs: TabDialogs) {
    this.#store = store
    this.#frames = frames
    this.#dialogs = dialogs
  }

  async loadTabList(signal: AbortSignal): Promise<void> {
    try {
      await this.#readTabList()
    } catch (error) {
      console.error('加载 Tab 失败:', error)
      if (!getErrorMessage(error).includes('Gateway 未初始化')) return
      await sleep(HOST_START_PAUSE)
      if (!signal.aborted) await this.loadTabList(signal)
      return
    }
    const { activeTabId } = this.#store.getState()
    if (this.#store.findTab(activeTabId)) return
    await sleep(RESTORE_PAUSE)
    if (signal.aborted) return
    await this.#readTabList().catch(console.error)
    // The user may have gone on to another tab.
    const isStillMissing =
      this.#store.getState().activeTabId === activeTabId && !this.#store.findTab(activeTabId)
    if (isStillMissing) this.showTab(MAIN_TAB_ID)
  }

  async #readTabList(): Promise<void> {
    const answer = await ApiClient.getAllTabs()
    if (!answer.success) return
    this.#store.setTabs(answer.tabs)
    this.loadShownHistory()
  }

  /** Shows a tab with what the page has of its conversation, and fetches the rest. */
  showTab(tabId: string): void {
    this.#store.activate(tabId)
    this.loadShownHistory()
  }

  loadShownHistory(): void {
    const { activeTabId, isHistoryLoaded } = this.#store.getState()
    if (!isHistoryLoaded && this.#store.findTab(activeTabId)) this.loadHistory(activeTabId)
  }

  loadHistory(tabId: string): void {
    this.#requestTabHistory(tabId, false).catch((error) => console.error('按需加载 Tab 历史失败:', error))
  }

  /** The user has chosen the tab, which also counts as a use of the agent. */
  async switchToTab(tabId: string): Promise<void> {
    this.#store.activate(tabId)
    try {
      if (this.#store.getState().isHistoryLoaded) await ApiClient.switchTab(tabId, { loadHistory: false })
      else await this.#requestTabHistory(tabId, true)
    } catch (error) {
      console.error('切换 Tab 失败:', error)
    }
  }

  #requestTabHistory(tabId: string, activate: boolean): Promise<void> {
    const pending = this.#historyRequests.get(tabId)
    if (pending) return pending
    const request = this.#fetchHistory(tabId, activate).finally(() => this.#historyRequests.delete(tabId))
    this.#historyRequests.set(tabId, request)
    return request
  }

  async #fetchHistory(tabId: string, activate: boolean): Promise<void> {
    const answer = await ApiClient.switchTab(tabId, { loadHistory: true, activate })
    if (!answer.success) throw new Error(answer.error || '加载历史消息失败')
    // There is none when the host can keep no histories. Its agents answer all the same.
    this.applyLoadedHistory(tabId, answer.messages ?? [])
  }

  /**
   * `force` when the history has been replaced, so that nothing of the former one may stay. Reading a long one has kept
   * the page busy, so it is drawn in the next frame.
   */
  applyLoadedHistory(tabId: string, history: ChatMessage[], force = false): void {
    this.#frames.push(() => this.#mergeHistory(tabId, history, force))
  }

  #mergeHistory(tabId: string, history: ChatMessage[], force: boolean): void {
    const isGenerating = this.#store.findTab(tabId)?.isLoading === true
    const messages = this.#store.changeMessages(
      tabId,
      (live) => (force ? history : mergeHistoryWithLive(history, live)),
      { loaded: true, show: force || !isGenerating },
    )
    this.#store.changeTab(tabId, () => ({ userMessageCount: countUserMessages(messages) }))
    this.#store.setCleared(tabId, false)
  }

  /** Answers the new tab, or nothing when none could be made. */
  async createAgentTab(): Promise<AgentTab | undefined> {
    const answer = await ApiClient.createTab().catch((error) => {
      console.error('创建 Tab 失败:', error)
      return { success: false, error: '创建窗口失败' } as const
    })
    if (!answer.success) {
      this.#dialogs.alert(answer.error)
      return undefined
    }
    this.#store.addTab(answer.tab)
    this.showTab(answer.tab.id)
    return answer.tab
  }

  /** Answers whether it was closed. */
  async closeAgentTab(tabId: string): Promise<boolean> {
    const tab = this.#store.findTab(tabId)
    if (!tab || !(await this.#dialogs.confirmClosing(tab))) return false
    const answer = await ApiClient.closeTab(tabId).catch((error) => {
      console.error('关闭 Tab 失败:', error)
      return { success: false, error: '关闭窗口失败' } as const
    })
    if (answer.success) this.removeTab(tabId)
    else this.#dialogs.alert(answer.error)
    return answer.success
  }

  removeTab(tabId: string): void {
    const wasShown = this.#store.getState().activeTabId === tabId
    this.#store.removeTab(tabId)
    forgetKeptState(tabId)
    if (wasShown) this.showTab(MAIN_TAB_ID)
  }
}

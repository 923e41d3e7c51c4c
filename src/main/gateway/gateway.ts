/*
 * Takes calls about tabs, named by their ids, and hands the work to the message handler, the tab
 * manager, the runtime pool or the history store. A sent message is checked here before the
 * handler gets it; runtimes come from the pool, which calls back to have one built. The history
 * store can be replaced while the program runs, so the tab manager gets a getter for it. Where a
 * history is cut or emptied the order is fixed: discard the runs, change the store, then drop the
 * runtime, so that no old context outlives the change.
 */
import { EventEmitter } from 'node:events'
import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type {
  CreateTabOptions,
  GatewayEvents,
  Gateway as GatewayServices,
  ResetRuntimeOptions,
  SendMessageOptions,
} from '#main/base/gateway.ts'
import { ConnectorManager } from '#main/connectors/connector-manager.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { GatewayMessageHandler } from '#main/gateway-message/gateway-message-handler.ts'
import { GatewayTabManager } from '#main/gateway-tab/gateway-tab-manager.ts'
import type { TaskCompletionNotifier } from '#main/notifications/task-completion-notifier.ts'
import { startScheduler } from '#main/scheduled-tasks/scheduler-start.ts'
import { SessionManager } from '#main/session/session-manager.ts'
import type { PageEvents } from '#main/utils/page-events.ts'
import { clearSessionFileAccess } from '#main/utils/path-security.ts'
import { insertDuplicatedAgentAfterSource } from '#shared/agent-api/agent-groups.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateMessageId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import type { ModelConfig } from '#types/config.ts'
import type { UIMessage } from '#types/ui-message.ts'
import { ConfigurationReloads } from './configuration-reloads.ts'
import { autoStartConnectors, restoreConnectors } from './connector-restore.ts'
import type { MessageHandlerHost, TabManagerHost } from './contract.ts'
import { RuntimePool } from './runtime-pool.ts'
import { executeSystemCommand } from './system-commands.ts'
import { createTabRuntime } from './tab-runtime.ts'

const logger = createLogger('Gateway')

/**
 * Marks a person's reply in the saved history and on the page; the connector gets the text without
 * it.
 */
const MANUAL_REPLY_PREFIX = '[人工回复] '

/** The hub of the host. There is one in the process; it owns the tabs, the runtimes, the histories and the connectors. */
export class Gateway
  extends EventEmitter<GatewayEvents>
  implements GatewayServices, TabManagerHost, MessageHandlerHost
{
  readonly pageEvents: PageEvents
  readonly emitter = this
  readonly tabManager: GatewayTabManager
  /**
   * Stays undefined until it is set; the queries below then answer with an empty list, undefined
   * or false.
   */
  taskCompletionNotifier: TaskCompletionNotifier | undefined

  readonly #messageHandler: GatewayMessageHandler
  readonly #connectorManager = new ConnectorManager()
  readonly #runtimes: RuntimePool
  readonly #reloads: ConfigurationReloads
  /**
   * Starts the scheduler as soon as the Gateway is built and keeps the function that stops it for
   * `destroyAsync`.
   */
  readonly #stopScheduler = startScheduler()
  /**
   * Not readonly, since `reloadWorkspaceConfig` puts a new store here. Code that keeps the old
   * instance would go on using the old folder.
   */
  #sessionManager = openHistories()
  /** Tabs of whose history a round is being deleted: they take no message meanwhile. */
  readonly #historyDeletions = new Set<string>()

  /** Waits for nothing: connectors come in the background. */
  constructor(pageEvents: PageEvents) {
    // The field initializers run right after this call, so the scheduler and the histories are
    // started before the lines below.
    super()
    // Each run that somebody waits for has listeners of its own.
    this.setMaxListeners(0)
    this.pageEvents = pageEvents
    // The handler gets `this` while `#runtimes` and `tabManager` are still unset, so its
    // constructor can't use them.
    this.#messageHandler = new GatewayMessageHandler(this)
    // Both callbacks look up their targets when they are called. That matters for the first, which
    // needs the `tabManager` that is set further down.
    this.#runtimes = new RuntimePool(
      (tabId) => this.#createRuntime(tabId),
      (tabId) => this.#messageHandler.isAnswering(tabId),
    )
    this.#reloads = new ConfigurationReloads(this.#runtimes)
    // `getSessionManager` reads the field at each call and so follows a replaced store.
    // `destroySessionRuntime` is bound to `#discardTab`, not to the public method of that name, so
    // a tab that goes also loses its runs.
    this.tabManager = new GatewayTabManager({
      pageEvents,
      getSessionManager: () => this.#sessionManager,
      getRunningAnswer: (tabId) => this.getRunningAnswer(tabId),
      destroySessionRuntime: (tabId) => this.#discardTab(tabId),
    })
    restoreConnectors(this.#connectorManager)
    this.tabManager.createDefaultTab()
    this.tabManager.loadPersistentTabs()
    // Not awaited: a connector that fails to start leaves a log line and a working Gateway.
    autoStartConnectors(this.#connectorManager).catch((error) =>
      logger.error('❌ 自动启动连接器失败:', getErrorMessage(error)),
    )
  }

  /** Ends all running answers, once what they have said so far is saved. */
  async destroyAsync(): Promise<void> {
    logger.info('开始异步销毁 Gateway...')
    // Comes first, so that no scheduled task starts a run while the runtimes go.
    this.#stopScheduler()
    // Asked first: a stopped answer would else make room for the next message.
    const saved = this.#messageHandler.waitForSaves()
    await this.#runtimes.destroyAll()
    // The promise was taken before the runtimes were destroyed; waiting for it here keeps shutdown
    // open until the saves have ended too.
    await saved
    logger.info('Gateway 已异步销毁')
  }

  /**
   * Ask for it anew at each use instead of keeping the result, because a reload replaces the
   * instance.
   */
  getSessionManager(): SessionManager {
    return this.#sessionManager
  }

  getTabManager(): GatewayTabManager {
    return this.tabManager
  }

  getConnectorManager(): ConnectorManager {
    return this.#connectorManager
  }

  // ------------------------------------------------------------------------------------------ Messages

  async handleSendMessage(content: string, tabId?: string, options?: SendMessageOptions): Promise<void> {
    // With `||` an empty id means the main tab as well, just like a missing one.
    const tab = tabId || MAIN_TAB_ID
    this.#requireTab(tab)
    // A message let in now could be written into a history that is being cut, or be answered from
    // the old context.
    if (this.#historyDeletions.has(tab)) throw new Error('历史消息正在删除，请稍后再发送')
    await this.#messageHandler.handleSendMessage(content, tab, options)
  }

  async handleStopGeneration(tabId?: string): Promise<void> {
    await this.#messageHandler.handleStopGeneration(tabId || MAIN_TAB_ID)
  }

  /**
   * True as well for a run that still waits for its runtime to be built, because the pool asks the
   * message handler before it asks the runtime.
   */
  isSessionExecuting(tabId: string): boolean {
    return this.#runtimes.isGenerating(tabId)
  }

  getRunningAnswer(tabId: string): UIMessage | undefined {
    return this.#messageHandler.getRunningAnswer(tabId)
  }

  /**
   * Resolves to the number that the store reports as deleted. With 0 the runtime stays, since its
   * context still matches the history; with 2, for example, it is destroyed and the tab's next
   * request builds another.
   */
  async deleteMessageRound(tabId: string, roundN: number): Promise<number> {
    this.#requireTab(tabId)
    // Nothing is awaited between this check and the `add` below, so two deletions in one tab can't
    // both get past it.
    if (this.#historyDeletions.has(tabId)) throw new Error('历史消息正在删除，请稍后再试')
    this.#historyDeletions.add(tabId)
    try {
      // First: an answer that ends meanwhile would bring a part of the round back.
      this.#messageHandler.discardRuns(tabId, roundN)
      const deleted = await this.#sessionManager.deleteRound(tabId, roundN)
      if (deleted > 0) {
        // Awaited while the tab is still blocked, so a new message can't reach the runtime that
        // remembers the deleted round.
        await this.resetSessionRuntime(tabId, { reason: '删除对话历史后重建上下文', recreate: false })
      }
      return deleted
    } finally {
      // Runs after a failure too; otherwise the tab would refuse messages until the program is
      // started again.
      this.#historyDeletions.delete(tabId)
    }
  }

  /**
   * The page is told last, so it keeps showing the conversation when clearing the store or
   * destroying the runtime fails.
   */
  async clearConversation(tabId: string): Promise<void> {
    this.#messageHandler.discardRuns(tabId)
    await this.#sessionManager.clearSession(tabId)
    await this.resetSessionRuntime(tabId, { reason: '/new 指令清空会话', recreate: false })
    this.pageEvents.send('command:clear-chat', { sessionId: tabId })
  }

  executeSystemCommand(command: string, argument: string | undefined, tabId: string): Promise<string> {
    const host = { gateway: this, pageEvents: this.pageEvents, messageHandler: this.#messageHandler }
    // The bare name is the imported function, not this method, so the call doesn't recurse.
    return executeSystemCommand(host, command, argument, tabId)
  }

  // ------------------------------------------------------------------------------------------ Tabs

  getAllTabs(): AgentTab[] {
    return this.tabManager.getAllTabs()
  }

  /**
   * Throws at once; inside the async methods that becomes a rejected promise.
   */
  #requireTab(tabId: string): void {
    if (!this.tabManager.getTab(tabId)) throw new Error('窗口不存在')
  }

  createTab(options?: CreateTabOptions): Promise<AgentTab> {
    return this.tabManager.createTab(options)
  }

  /** The copy stands behind its source, in the sidebar's groups too. */
  async duplicateTab(sourceTabId: string): Promise<AgentTab> {
    const tab = await this.tabManager.duplicateTab(sourceTabId)
    // Going through the setter stores the mode for the copy and tells the page. When the source
    // has the mode off, nothing is written.
    if (this.isTabFastMode(sourceTabId)) this.setTabFastMode(tab.id, true)
    // Answers whether the groups were changed; the page hears of it just in that case.
    if (insertDuplicatedAgentAfterSource(SystemConfigStore.getInstance(), sourceTabId, tab.id)) {
      this.notifyAgentGroupsUpdated()
    }
    return tab
  }

  async closeTab(tabId: string): Promise<void> {
    // Done before the tab is closed, so the tab's file access ends even when closing fails.
    clearSessionFileAccess(tabId)
    await this.tabManager.closeTab(tabId)
  }

  /** The tab is about to go: what still runs in it must not bring its history back. */
  async #discardTab(tabId: string): Promise<void> {
    this.#messageHandler.discardRuns(tabId)
    await this.destroySessionRuntime(tabId)
  }

  getOrCreateTaskTab(taskId: string, taskName: string): AgentTab {
    return this.tabManager.getOrCreateTaskTab(taskId, taskName)
  }

  updateTabActivity(tabId: string): void {
    this.tabManager.updateTabActivity(tabId)
  }

  getPendingAutoTitleDefault(tabId: string): string | undefined {
    return this.tabManager.getPendingAutoTitleDefault(tabId)
  }

  applyAutoTabTitle(tabId: string, expectedDefaultTitle: string, title: string): boolean {
    return this.tabManager.applyAutoTabTitle(tabId, expectedDefaultTitle, title)
  }

  notifyAgentGroupsUpdated(): void {
    // The groups as a whole have changed, not one tab; `groupsUpdated` tells this apart from other
    // uses of the same event.
    this.pageEvents.send('tab:updated', { tabId: '', title: '', groupsUpdated: true })
  }

  /** A tab without a stored row keeps the mode only as long as its runtime. */
  setTabFastMode(tabId: string, enabled: boolean): void {
    // A failed write is logged and no more: the live runtime and the page still switch.
    try {
      SystemConfigStore.getInstance().updateTabFastMode(tabId, enabled)
    } catch (error) {
      logger.error('❌ 持久化问答模式失败:', error)
    }
    // Reaches a runtime that is alive now; none is built just to take the mode.
    this.#runtimes.get(tabId)?.setFastMode(enabled)
    this.pageEvents.send('tab:fast-mode-changed', { tabId, fastMode: enabled })
  }

  /**
   * A tab without a stored row and a store that can't be read both count as off.
   */
  isTabFastMode(tabId: string): boolean {
    try {
      return SystemConfigStore.getInstance().getTabConfig(tabId)?.fastMode === true
    } catch {
      return false
    }
  }

  // ------------------------------------------------------------------------------------------ Chat conversations

  async sendResponseToConnector(tabId: string, response: string): Promise<void> {
    const tab = this.tabManager.getTab(tabId)
    // A tab that belongs to no chat conversation is passed over silently, so callers needn't check
    // first.
    if (!tab?.connectorId || !tab.conversationId) return
    await this.#connectorManager.sendOutgoingMessage(tab.connectorId, tab.conversationId, response)
  }

  async sendManualReply(tabId: string, content: string): Promise<void> {
    this.#requireTab(tabId)
    // Sent before it is saved: if the connector rejects, neither the history nor the page shows a
    // reply that didn't go out.
    await this.sendResponseToConnector(tabId, content)
    // One id for the stored message and both page events, so that they refer to the same message.
    const messageId = generateMessageId()
    const reply = `${MANUAL_REPLY_PREFIX}${content}`
    await this.#sessionManager.saveAssistantMessage(tabId, reply, { id: messageId })
    // The whole text goes out in one piece; the second event adds nothing and closes the message.
    this.pageEvents.send('message:stream', { messageId, content: reply, done: false, sessionId: tabId })
    this.pageEvents.send('message:stream', { messageId, content: '', done: true, sessionId: tabId })
  }

  // ------------------------------------------------------------------------------------------ Notices

  setTaskCompletionNotifier(notifier: TaskCompletionNotifier | undefined): void {
    this.taskCompletionNotifier = notifier
  }

  getUnreadTaskCompletionTabIds(): string[] {
    return this.taskCompletionNotifier?.getUnreadTaskCompletionTabIds() ?? []
  }

  acknowledgeTaskCompletionUnread(tabId: string): boolean {
    return this.taskCompletionNotifier?.acknowledgeTaskCompletionUnread(tabId) ?? false
  }

  getPendingTaskNotificationTab(): { tabId: string } | undefined {
    return this.taskCompletionNotifier?.getPendingOpenTab()
  }

  acknowledgeTaskNotificationOpenTab(tabId: string): boolean {
    return this.taskCompletionNotifier?.acknowledgeOpenTab(tabId) ?? false
  }

  // ------------------------------------------------------------------------------------------ Runtimes

  /** What a closed tab might do is no longer stored: an outside customer's agent would get its owner's rights. */
  #createRuntime(tabId: string): AgentRuntime {
    this.#requireTab(tabId)
    return createTabRuntime(tabId)
  }

  /**
   * Throws when the tab doesn't exist. Each call also renews the runtime's idle time, even if the
   * runtime was there already.
   */
  getOrCreateRuntime(tabId: string): AgentRuntime {
    return this.#runtimes.getOrCreate(tabId)
  }

  /**
   * Resolves at once when no destruction is under way, and also when the destruction fails.
   */
  waitForRuntimeDestruction(tabId: string): Promise<void> {
    return this.#runtimes.whenDestroyed(tabId)
  }

  destroySessionRuntime(tabId: string): Promise<void> {
    return this.#runtimes.destroy(tabId)
  }

  /**
   * Without options the runtime is built again after a pause of 500 ms and returned; with
   * `recreate: false` the result is undefined.
   */
  resetSessionRuntime(tabId: string, options?: ResetRuntimeOptions): Promise<AgentRuntime | undefined> {
    return this.#runtimes.reset(tabId, options)
  }

  /**
   * Builds the runtime if the tab has none. Being async, it turns a failure to build into a
   * rejection.
   */
  async executeDirectTool(tabId: string, toolName: string, args: unknown, signal?: AbortSignal) {
    return this.getOrCreateRuntime(tabId).executeDirectTool(toolName, args, signal)
  }

  async getDirectToolSummaries(tabId: string) {
    return this.getOrCreateRuntime(tabId).getDirectToolSummaries()
  }

  /** Skills belong to all agents: the main tab's tool manages them. */
  async handleSkillManagerRequest(request: { action: string; [field: string]: unknown }) {
    return this.getOrCreateRuntime(MAIN_TAB_ID).handleSkillManagerRequest(request)
  }

  // ------------------------------------------------------------------------------------------ Changed settings

  async reloadModelConfig(): Promise<void> {
    this.#reloads.reloadModels()
    // Not awaited, so the reload counts as done before the welcome message is dealt with.
    this.tabManager
      .checkAndSendWelcomeMessage()
      .catch((error) => logger.error('❌ 同步欢迎首页状态失败:', getErrorMessage(error)))
  }

  updateSessionModelConfig(tabId: string, modelConfig: ModelConfig): boolean {
    return this.#reloads.updateTabModel(tabId, modelConfig)
  }

  async reloadToolConfig(): Promise<void> {
    this.#reloads.reloadTools()
  }

  async checkAndApplyPendingReset(): Promise<void> {
    this.#reloads.applyPending()
  }

  async reloadWorkspaceConfig(): Promise<void> {
    // The new store is in place before the runtimes go. The pool forgets them at once, so the next
    // request gets a fresh one while the old are still being destroyed.
    this.#sessionManager = openHistories()
    this.#runtimes.destroyAllInBackground()
    logger.info('✅ 安全边界目录配置已重新加载，AgentRuntime 已重置')
  }

  invalidateAllSystemPrompts(): void {
    const runtimes = this.#runtimes.entries()
    for (const [, runtime] of runtimes) runtime.invalidateSystemPrompt()
    logger.info(`已标记 ${runtimes.length} 个会话的系统提示词需要重建`)
  }

  invalidateSessionSystemPrompt(tabId: string): void {
    this.#runtimes.get(tabId)?.invalidateSystemPrompt()
  }

  async reloadMcpTools(): Promise<void> {
    // One failing runtime rejects the whole call, but the reloads of the others run on.
    await Promise.all(this.#runtimes.entries().map(([, runtime]) => runtime.reloadMcpTools()))
  }
}

/** They can be used at once. Where their folder can't be made, the messages that aren't saved tell of it. */
function openHistories(): SessionManager {
  // The folder is read from the settings here, once for each store; a changed setting has no
  // effect until the store is opened again.
  const sessions = new SessionManager(SystemConfigStore.getInstance().getWorkspaceSettings().sessionDir)
  sessions.initialize().then(
    () => logger.info('✅ SessionManager 已初始化'),
    (error) => logger.error('❌ 初始化 SessionManager 失败:', getErrorMessage(error)),
  )
  return sessions
}

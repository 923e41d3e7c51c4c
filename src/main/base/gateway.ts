import type { AgentTab } from '#types/agent-tab.ts'
import type { ModelConfig } from '#types/config.ts'
import type { ExecutionStepUpdate, StreamError, StreamEvent } from '#types/stream-event.ts'
import type { UIMessage } from '#types/ui-message.ts'
import type { AnswerRecord, SessionMessage } from './session-message.ts'

/** Where a run came from; each source has its own list of allowed MCP tools. */
export type McpInvocationSource =
  'interactive' | 'agent-api' | 'connector' | 'customer-service' | 'scheduled-task'

export interface SendMessageOptions {
  /** What to show as the user's words. */
  displayContent?: string
  /** The agent is to see no more than the round before. */
  clearHistory?: boolean
  /** `desktop` for messages from the window, whose end may be told by a notice. */
  source?: 'desktop' | 'internal'
  /** Decides which MCP tools the run may use; a message without one gets none. */
  mcpSource?: McpInvocationSource
  /** The text joins the running answer instead of waiting for its end. */
  isSupplementary?: boolean
  /** The id under which the page already shows the message. */
  userMessageId?: string
  /** Files that the user picked for this message: the tab may read them wherever they lie. */
  attachmentPaths?: string[]
  /** Called once, when the message has been admitted; its outcome comes by events. */
  onAccepted?: () => void
  /** Called instead when the message isn't admitted, with the reason that the user is told. */
  onRefused?: (reason: string) => void
  /** Called whenever a try at the answer begins, with the `messageId` of all that is told of it. */
  onAnswer?: (messageId: string) => void
}

export interface ResetRuntimeOptions {
  /** For the log. */
  reason?: string
  /** True unless given otherwise. */
  recreate?: boolean
}

/** An absent option takes the tab's default; an explicit `null` sets nothing. */
export interface CreateTabOptions {
  type?: 'normal' | 'connector' | 'scheduled_task'
  /** Given by a person or a caller, so no automatic title replaces it. */
  title?: string
  agentName?: string | null
  isPersistent?: boolean
  apiCreated?: boolean
  memoryFile?: string | null
  conversationKey?: string
  connectorId?: string
  conversationId?: string
  groupName?: string
  taskId?: string
  boundFolder?: string | null
  workPrompt?: string | null
  workspaceDirs?: string[] | null
  fullAccess?: boolean
}

/** The open agents. The records are live: whoever holds one sees its changes. */
export interface TabRegistry {
  getTab(tabId: string): AgentTab | undefined
  /** In the order of the tab list. */
  getAllTabs(): AgentTab[]
  updateTabIdentity(tabId: string, title: string, agentName: string | null | undefined): void
  updateTabTitle(tabId: string, title: string, groupName?: string): void
  /** Takes over another agent's folders, work prompt and access. */
  copyCloneContextConfig(sourceTabId: string, targetTabId: string): void
  loadTabHistory(tabId: string, isActiveTab?: boolean, forceRefresh?: boolean): Promise<UIMessage[]>
}

/** The conversation histories, as those need them who reach them through the gateway. */
export interface ConversationHistories {
  getSessionDir(): string
  /** The folder of the tab's history. */
  getSessionFilePath(tabId: string): string
  sessionExists(tabId: string): Promise<boolean>
  readTurnCount(tabId: string): Promise<number>
  writeTurnCount(tabId: string, userTurns: number, allowPruneReset?: boolean): Promise<void>
  loadContextMessages(tabId: string, maxRounds?: number): Promise<SessionMessage[]>
  loadRecentMessages(tabId: string, maxRounds?: number): Promise<SessionMessage[]>
  loadUIMessages(tabId: string): Promise<UIMessage[]>
  saveUserMessage(tabId: string, content: string, sentAt?: number, id?: string): Promise<SessionMessage>
  /** Names the question's `roundN` when a later question may have come meanwhile. */
  saveAssistantMessage(tabId: string, content: string, record?: AnswerRecord): Promise<SessionMessage>
  clearSession(tabId: string): Promise<void>
  copySession(sourceTabId: string, targetTabId: string): Promise<void>
  /** Answers how many lines it removed. */
  deleteRound(tabId: string, roundN: number): Promise<number>
  /** False when the tab has no history. */
  exportSessionDirectory(tabId: string, destination: string): Promise<boolean>
  importSessionDirectory(tabId: string, source: string): Promise<unknown>
  importHistoryFile(tabId: string, source: string): Promise<unknown>
  importTurnCountFile(tabId: string, source: string): Promise<void>
}

/** What every run tells inside the host, whether or not there is a window. */
export interface GatewayEvents {
  message_stream: [event: StreamEvent]
  execution_step_update: [update: ExecutionStepUpdate]
  message_error: [error: StreamError]
}

type GatewayListener<Name extends keyof GatewayEvents> = (...values: GatewayEvents[Name]) => void

/**
 * The hub of the host: the one way by which messages reach agents, and by which agents, tabs and live runtimes are
 * changed. An empty tab id means the main tab.
 */
export interface Gateway {
  on<Name extends keyof GatewayEvents>(event: Name, listener: GatewayListener<Name>): unknown
  off<Name extends keyof GatewayEvents>(event: Name, listener: GatewayListener<Name>): unknown

  /** Ends with the message's run and all that was queued behind it; at once when the message was only queued. */
  handleSendMessage(content: string, tabId?: string, options?: SendMessageOptions): Promise<void>
  handleStopGeneration(tabId?: string): Promise<void>
  isSessionExecuting(tabId: string): boolean
  /** Answers how many lines of the history it removed. */
  deleteMessageRound(tabId: string, roundN: number): Promise<number>
  /** Empties the tab's history and context. An answer that still runs ends, and saves nothing more. */
  clearConversation(tabId: string): Promise<void>
  /** Runs a chat command such as `new` on the tab and answers its text. */
  executeSystemCommand(command: string, argument: string | undefined, tabId: string): Promise<string>

  getSessionManager(): ConversationHistories
  getTabManager(): TabRegistry
  getAllTabs(): AgentTab[]
  createTab(options?: CreateTabOptions): Promise<AgentTab>
  duplicateTab(sourceTabId: string): Promise<AgentTab>
  closeTab(tabId: string): Promise<void>
  getOrCreateTaskTab(taskId: string, taskName: string): AgentTab
  updateTabActivity(tabId: string): void
  setTabFastMode(tabId: string, enabled: boolean): void
  isTabFastMode(tabId: string): boolean
  /** The page reads the agent groups again. */
  notifyAgentGroupsUpdated(): void

  /** A person answers in place of the agent of a chat conversation. */
  sendManualReply(tabId: string, content: string): Promise<void>
  sendResponseToConnector(tabId: string, response: string): Promise<void>

  executeDirectTool(tabId: string, toolName: string, args: unknown, signal?: AbortSignal): Promise<unknown>
  getDirectToolSummaries(
    tabId: string,
  ): Promise<{ name: string; label: string; description: string; parameters: object }[]>
  handleSkillManagerRequest(request: { action: string; [field: string]: unknown }): Promise<unknown>

  getUnreadTaskCompletionTabIds(): string[]
  acknowledgeTaskCompletionUnread(tabId: string): boolean
  getPendingTaskNotificationTab(): { tabId: string } | undefined
  acknowledgeTaskNotificationOpenTab(tabId: string): boolean

  destroySessionRuntime(tabId: string): Promise<void>
  resetSessionRuntime(tabId: string, options?: ResetRuntimeOptions): Promise<unknown>
  /** After the model profiles were saved. */
  reloadModelConfig(): Promise<void>
  /** False when the tab has no runtime, or is answering and takes the model afterwards. */
  updateSessionModelConfig(tabId: string, modelConfig: ModelConfig): boolean
  /** After the set of enabled tools or a connector's state changed. */
  reloadToolConfig(): Promise<void>
  /** After the workspace folders changed: running answers end. */
  reloadWorkspaceConfig(): Promise<void>
  invalidateAllSystemPrompts(): void
  invalidateSessionSystemPrompt(tabId: string): void
  reloadMcpTools(): Promise<void>
}

import type { UIMessage } from './ui-message.ts'

export type AgentTabType = 'normal' | 'connector' | 'scheduled_task'

/** One agent with its conversation, while the host runs. The tab's id is also the id of its history. */
export interface AgentTab {
  /** `default` for the main tab, `tab-<ms>-<counter>` for created ones, `task-tab-<task id>` for task runs. */
  id: string
  title: string
  /** Absent on the main tab and on tabs of scheduled tasks. */
  type?: AgentTabType
  messages: UIMessage[]
  messagesLoaded?: boolean
  userMessageCount?: number
  isLoading: boolean
  /** Closing a locked tab pauses its scheduled task. */
  isLocked?: boolean
  createdAt: number
  lastActiveAt: number
  memoryFile?: string | null
  agentName?: string | null
  isPersistent?: boolean
  sortOrder?: number
  connectorId?: string
  conversationId?: string
  /** `<connectorId>_<conversationId>`: how a chat conversation finds its tab. */
  conversationKey?: string
  groupName?: string
  taskId?: string
  selectedModelConfigId?: string
  apiCreated?: boolean
  boundFolder?: string | null
  workPrompt?: string | null
  workspaceDirs?: string[] | null
  fullAccess?: boolean
  pendingMessages?: unknown[]
  processingMessageId?: string
  lastReceivedMediaPath?: string
  lastReceivedMediaType?: string
}

/** An `AgentTab` as tab lists and tab events carry it: the same fields, without the conversation. */
export interface AgentTabSummary extends AgentTab {
  messages: []
  messagesLoaded: false
  userMessageCount: number
}

import type { MouseEvent, RefObject } from 'react'
import type { MessageInputHandle } from '#renderer/components/message-input/message-input-props.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { SendMessage } from '#renderer/state/composer-attachment.ts'
import type { Language } from '#renderer/text/language.ts'
import type { TabReplyMode } from '#types/config.ts'
import type { FileChange } from '#types/file-change.ts'

/** One turn of the conversation, marked beside it. */
export interface ConversationAnchor {
  /** The id of the turn's user message. */
  id: string
  /** Counts the user messages of the loaded conversation, from 1. */
  order: number
  roundN?: number
  preview: string
}

export interface ChatMainContentProps {
  lang: Language
  /** The whole loaded conversation. */
  messages: ChatMessage[]
  /** The end of `messages` that is drawn: the last `displayCount`. */
  displayedMessages: ChatMessage[]
  displayCount: number
  hasMoreMessages: boolean
  isLoadingMore: boolean
  fileChanges: FileChange[]

  conversationAnchors: ConversationAnchor[]
  activeConversationAnchorId?: string
  onConversationAnchorSelect: (anchorId: string) => void

  /** The main tab's history is still awaited. */
  isInitializing: boolean
  isHistoryLoaded: boolean
  suppressWelcome: boolean
  isLoading: boolean
  loadingText: string
  showManualRetry: boolean
  isSummarizing: boolean
  isLocked: boolean

  agentName: string
  userName: string
  tabs: AgentTab[]
  activeTabId: string
  currentTab?: AgentTab
  isConnectorTab: boolean
  currentWecomReplyMode: TabReplyMode
  pendingPairingCount: number
  isFileDrawerOpen: boolean
  isKnowledgeBaseOpen: boolean

  messagesContainerRef: RefObject<HTMLDivElement | null>
  /** An empty element after the last message. */
  messagesEndRef: RefObject<HTMLDivElement | null>
  messageInputRef: RefObject<MessageInputHandle | null>

  showSearch: boolean
  onCloseSearch: () => void
  onOpenSkillManager?: () => void
  onOpenScheduledTaskManager?: () => void
  onOpenSystemSettings?: () => void
  onOpenTabContextMenu?: (event: MouseEvent<HTMLElement>) => void
  onRecentAgentSelect: (tabId: string) => void
  onSendMessage: SendMessage
  onStopGeneration?: () => void
  onManualRetry: () => void
  onDeleteRound: (roundN: number) => void
  onReplyModeChange: (mode: TabReplyMode) => void
  onDirectReply: (text: string) => void
}

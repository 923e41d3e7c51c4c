import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { SendMessage } from '#renderer/state/composer-attachment.ts'

export interface TabOrder {
  id: string
  sortOrder: number
}

export type MessagesUpdate = ChatMessage[] | ((messages: ChatMessage[]) => ChatMessage[])

export interface ChatWindowProps {
  /** The whole loaded conversation of the active tab. */
  messages: ChatMessage[]
  /** The active tab is generating. */
  isLoading: boolean
  isLocked: boolean
  isHistoryLoaded: boolean
  suppressWelcome: boolean
  tabs: AgentTab[]
  activeTabId: string
  pendingPairingCount: number
  onSendMessage: SendMessage
  onMessagesReplace: (tabId: string, update: MessagesUpdate) => void
  onTabClick: (tabId: string) => void
  /** Answers whether it was closed. */
  onTabClose: (tabId: string) => Promise<boolean>
  /** Answers the new tab, or nothing when none was made. */
  onTabCreate: () => Promise<AgentTab | undefined>
  onTabReorder: (orders: TabOrder[]) => void
}

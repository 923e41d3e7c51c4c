import type { ChatMessage } from '#renderer/state/chat-message.ts'
import type { FileChange } from '#types/file-change.ts'

export interface MessageBubbleProps {
  message: ChatMessage
  /** "Korvane" unless given. */
  agentName?: string
  /** "user" unless given. */
  userName?: string
  onDeleteRound?: (roundN: number) => void
  /** Marks a user message that never got an answer. */
  showUserDeleteAction?: boolean
  /** The changes of the whole conversation; compared by identity. */
  fileChanges?: FileChange[]
  activeTabId: string
}

import type { Ref } from 'react'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { SendMessage } from '#renderer/state/composer-attachment.ts'
import type { TabReplyMode } from '#types/config.ts'

export interface MessageInputHandle {
  handleDroppedFiles(files: FileList | File[]): void
}

export interface MessageInputProps {
  ref?: Ref<MessageInputHandle>
  onSend: SendMessage
  disabled?: boolean
  isGenerating?: boolean
  disableStop?: boolean
  /** `default` unless given. Everything unsent is kept by it. */
  activeTabId?: string
  tabs?: AgentTab[]
  /** The agent answers customers: the user may write to them directly. */
  isSmartKfTab?: boolean
  /** `agent` unless given. */
  wecomReplyMode?: TabReplyMode
  onWecomReplyModeChange?: (mode: TabReplyMode) => void
  /** Takes the text in place of `onSend` in the mode `direct`, and gives it back by answering false. */
  onDirectReply?: (text: string) => Promise<boolean>
}

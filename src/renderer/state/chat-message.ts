import type { UIMessage } from '#types/ui-message.ts'
import type { ComposerFile, ComposerImage } from './composer-attachment.ts'

/** One message of a conversation as the page shows it. */
export interface ChatMessage extends Omit<UIMessage, 'role'> {
  /** `system` marks notices that the page made. */
  role: UIMessage['role'] | 'system'
  /** Counts the pieces of text that the pacer has released for this message. */
  streamRevealVersion?: number
  /** The piece released last; absent after text that came without pacing. */
  streamRevealContent?: string
  uploadedImages?: ComposerImage[]
  uploadedFiles?: ComposerFile[]
  isSubAgentResult?: boolean
  subAgentTask?: string
}

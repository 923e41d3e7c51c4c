import type { AgentTab, AgentTabSummary } from './agent-tab.ts'
import type { EventName } from './channels.ts'
import type { SpeechModelDownload, SpeechModelStatus } from './operations/system-tools.ts'
import type { ExecutionStepUpdate, StreamError, StreamEvent } from './stream-event.ts'
import type { UIMessage } from './ui-message.ts'

/** Fields that are absent leave the receiver's values unchanged. */
export interface TabUpdate
  extends Partial<
    Pick<
      AgentTab,
      | 'agentName'
      | 'lastActiveAt'
      | 'sortOrder'
      | 'boundFolder'
      | 'workPrompt'
      | 'workspaceDirs'
      | 'fullAccess'
    >
  > {
  /** Empty when only the agent groups changed. */
  tabId: string
  title?: string
  /** The tab was closed. */
  deleted?: true
  groupsUpdated?: true
}

export interface LoadingStatus {
  sessionId: string
  status: 'processing' | 'checking' | 'long-thinking' | 'migrating-history'
  /** Shown in place of the status's own text. */
  customText?: string
  showRetry: boolean
}

/** What events carry. Senders and the page's listeners are checked against it; an event that isn't here can't be sent. */
interface EventPayloads {
  'message:stream': StreamEvent
  'message:error': StreamError
  'message:execution-step-update': ExecutionStepUpdate
  'loading-status': LoadingStatus
  'command:clear-chat': { sessionId: string }
  'tab:created': { tab: AgentTabSummary }
  'tab:updated': TabUpdate
  /** `forceRefresh` when the list replaces one that may still be loading. */
  'tab:history-loaded': { tabId: string; messages: UIMessage[]; forceRefresh: boolean }
  'tab:fast-mode-changed': { tabId: string; fastMode: boolean }
  'task-notification:open-tab': { tabId: string }
  'task-completion:unread': { tabId: string; status: 'success' | 'failed' }
  /** The user's name comes along when the agent's name tool changed it. */
  'name-config:updated': {
    tabId: string
    title: string
    agentName: string
    userName?: string
    userNameCustomized?: boolean
  }
  'model-config:updated': { success: true }
  'connector:pending-count-updated': { pendingCount: number }
  'update-available': { version: string }
  'update-not-available': { version: string }
  'update-download-progress': { percent: number }
  'update-downloaded': undefined
  'update-error': { message: string }
  'whisper:download-progress': SpeechModelDownload
  'whisper:model-changed': SpeechModelStatus
  'agent-package:progress': { percent: number }
  'wechat:qr-code': { url: string; connectorId: string }
}

export type EventPayload<Name extends EventName> = Name extends keyof EventPayloads
  ? EventPayloads[Name]
  : never

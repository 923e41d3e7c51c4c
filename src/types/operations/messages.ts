import type { NoInput, Operation, Result } from './operation.ts'

/** `sessionId` is a tab's id; without one the main tab is meant. */
export interface MessageOperations {
  /** Answered when the message's run has ended, or at once when it waits behind another one. */
  'message:send': Operation<
    {
      content: string
      sessionId?: string
      displayContent?: string
      /** The message joins the turn that runs instead of waiting for its end. */
      isSupplementary?: boolean
      userMessageId?: string
      attachmentPaths?: string[]
    },
    { success: true }
  >
  'message:stop': Operation<{ sessionId?: string }, { success: true }>
  'message:delete-round': Operation<
    { sessionId?: string; roundN: number },
    { success: true; deletedCount: number; roundN: number }
  >

  /** The tab whose notice the user clicked, until the page has opened it. */
  'task-notification:get-pending-tab': Operation<NoInput, { success: true; tabId?: string }>
  'task-notification:ack-open-tab': Operation<{ tabId: string }, Result>
  'task-completion:unread-get': Operation<NoInput, { success: true; tabIds: string[] }>
  'task-completion:unread-ack': Operation<{ tabId: string }, { success: true }>
}

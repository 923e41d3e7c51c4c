import type { EventEmitter } from 'node:events'
import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { ConversationHistories, GatewayEvents, ResetRuntimeOptions } from '#main/base/gateway.ts'
import type { TaskCompletionNotifier } from '#main/notifications/task-completion-notifier.ts'
import type { PageEvents } from '#main/utils/page-events.ts'
import type { UIMessage } from '#types/ui-message.ts'

// What the gateway lends to its parts. They are made with it and ask at the moment of use, so nothing has to be
// handed over again when the history store reopens or another window comes.

/** For `GatewayTabManager`. */
export interface TabManagerHost {
  readonly pageEvents: PageEvents
  getSessionManager(): ConversationHistories
  /** What the history doesn't have yet. */
  getRunningAnswer(tabId: string): UIMessage | undefined
  destroySessionRuntime(tabId: string): Promise<void>
}

/** For `GatewayMessageHandler`. */
export interface MessageHandlerHost {
  /** Everything that the page is told, with the business fact first. */
  readonly pageEvents: PageEvents
  /** The gateway itself, for listeners inside the host. */
  readonly emitter: Pick<EventEmitter<GatewayEvents>, 'emit'>
  /** None before a desktop window was bound. */
  readonly taskCompletionNotifier: TaskCompletionNotifier | undefined
  getSessionManager(): ConversationHistories

  /** Fails when no model is configured. */
  getOrCreateRuntime(tabId: string): AgentRuntime
  /** Ends when no destruction of the tab's runtime is under way: wait for it before taking the runtime. */
  waitForRuntimeDestruction(tabId: string): Promise<void>
  resetSessionRuntime(tabId: string, options?: ResetRuntimeOptions): Promise<AgentRuntime | undefined>
  /** Applies what had to wait for the end of a run. */
  checkAndApplyPendingReset(): Promise<void>

  executeSystemCommand(command: string, argument: string | undefined, tabId: string): Promise<string>
  /** Does nothing for a tab without a chat conversation. */
  sendResponseToConnector(tabId: string, response: string): Promise<void>
  getPendingAutoTitleDefault(tabId: string): string | undefined
  /** False when the title changed meanwhile. */
  applyAutoTabTitle(tabId: string, expectedDefaultTitle: string, title: string): boolean
}

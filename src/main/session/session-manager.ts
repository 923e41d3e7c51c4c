import type { ConversationHistories } from '#main/base/gateway.ts'
import type { AnswerRecord, SessionMessage } from '#main/base/session-message.ts'
import { getStepFileChanges } from '#shared/file-change.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { UIMessage } from '#types/ui-message.ts'
import { SessionStore } from './session-store.ts'
import { convertToUIMessages } from './ui-messages.ts'

const logger = createLogger('SessionManager')

/** The histories as the rest of the host uses them: it saves what was said and loads what the page and agents need. */
export class SessionManager extends SessionStore implements ConversationHistories {
  /** The rounds that the page shows. */
  readonly MAX_UI_ROUNDS = 100
  /** The rounds of an agent's context when the caller names no number. */
  readonly MAX_CONTEXT_ROUNDS = 50
  readonly #sessionDir: string

  constructor(sessionDir: string) {
    super(sessionDir)
    this.#sessionDir = sessionDir
  }

  /** As it was given to the constructor. */
  getSessionDir(): string {
    return this.#sessionDir
  }

  getStore(): SessionStore {
    return this
  }

  /** `id` is the one under which the page knows the message; the store makes one when it is missing. */
  async saveUserMessage(
    tabId: string,
    content: string,
    sentAt?: number,
    id?: string,
  ): Promise<SessionMessage> {
    return this.appendMessage(tabId, { id, role: 'user', content, timestamp: Date.now(), sentAt })
  }

  async saveAssistantMessage(
    tabId: string,
    content: string,
    record: AnswerRecord = {},
  ): Promise<SessionMessage> {
    const { id, roundN, ...facts } = record
    // What the model thought is never stored.
    const executionSteps = facts.executionSteps?.filter((step) => step.toolName !== 'thinking')
    const message: SessionMessage = {
      id,
      role: 'assistant',
      content,
      timestamp: Date.now(),
      ...facts,
      executionSteps,
      roundN,
    }
    return executionSteps?.some((step) => getStepFileChanges(step).length > 0)
      ? this.appendAssistantMessageWithCompaction(tabId, message)
      : this.appendMessage(tabId, message)
  }

  async saveSystemMessage(tabId: string, content: string, id?: string): Promise<SessionMessage> {
    return this.appendMessage(tabId, { id, role: 'system', content, timestamp: Date.now() })
  }

  /** What the page shows of a conversation. Empty on any failure. */
  async loadUIMessages(tabId: string): Promise<UIMessage[]> {
    try {
      return convertToUIMessages(await this.loadRecentMessages(tabId))
    } catch (error) {
      logger.error('❌ 加载 UI 消息失败:', getErrorMessage(error))
      return []
    }
  }

  override async loadRecentMessages(tabId: string, maxRounds?: number): Promise<SessionMessage[]> {
    return super.loadRecentMessages(tabId, maxRounds || this.MAX_UI_ROUNDS)
  }

  override async loadContextMessages(tabId: string, maxRounds?: number): Promise<SessionMessage[]> {
    return super.loadContextMessages(tabId, maxRounds || this.MAX_CONTEXT_ROUNDS)
  }
}

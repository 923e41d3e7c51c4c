import { formatSupplementaryDisplayBlock } from '#main/agent-runtime/follow-ups.ts'
import { isToolPairingError } from '#main/agent-runtime/model-errors.ts'
import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { ConversationHistories } from '#main/base/gateway.ts'
import type { ModelUsageBillingService } from '#main/billing/model-usage-billing-service.ts'
import type { MessageHandlerHost } from '#main/gateway/contract.ts'
import type { TaskNotificationRun } from '#main/notifications/task-notification-run.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { generateMessageId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { getTerminalTaskFailure } from '#shared/utils/terminal-failure.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { StreamEvent } from '#types/stream-event.ts'
import type { UIMessage } from '#types/ui-message.ts'
import type { AnswerEvents } from './answer-events.ts'
import type { AutoTitles } from './auto-titles.ts'
import type { MessageTurn } from './message-turn.ts'

const logger = createLogger('MessageHandler')

export interface AnswerServices {
  host: MessageHandlerHost
  events: AnswerEvents
  billing: ModelUsageBillingService
  titles: AutoTitles
}

export interface AnswerRequest {
  /** For the agent, with everything that its sender appended. */
  content: string
  /** When the user sent it. Unknown of queued messages and of repeated ones. */
  sentAt?: number
  /** The id under which the page shows the message. */
  userMessageId?: string
  notice?: TaskNotificationRun
}

/** What is told and saved of an answer besides its text. */
type AnswerFacts = Pick<StreamEvent, 'executionSteps' | 'totalDuration' | 'modelId' | 'cacheHitRate'>

type Interruption = '用户停止(流式中)' | '用户停止(Generator后)' | '错误中断'

/** One try at answering a message: streams the answer out and does all that its end asks for. */
export class AnswerRun {
  /** The answer's. */
  readonly messageId = generateMessageId()
  /** The round of the history that the question has opened. */
  roundN: number | undefined
  /** Settles when the run has nothing left to save. */
  readonly saved: Promise<void>

  readonly #services: AnswerServices
  readonly #turn: MessageTurn
  readonly #runtime: AgentRuntime
  readonly #request: AnswerRequest
  readonly #startTime = Date.now()
  readonly #reportSaved: () => void
  /** The history that holds the question: another one may be opened before the answer is complete. */
  #sessions: ConversationHistories | undefined
  #answer = ''
  /** The answer's text as the page has it. */
  #shownText = ''
  /** Additions that the page shows already, and that will come again in the answer's text. */
  readonly #shownAdditions: string[] = []
  /** As this run saw them last: the agent may be busy with the next message by the time they are saved. */
  #steps: ExecutionStep[] = []
  #isAnswerSaved = false
  /** Before, the runtime's usage is that of an earlier message. */
  #hasAskedAgent = false

  constructor(services: AnswerServices, turn: MessageTurn, runtime: AgentRuntime, request: AnswerRequest) {
    this.#services = services
    this.#turn = turn
    this.#runtime = runtime
    this.#request = request
    const { promise, resolve } = Promise.withResolvers<void>()
    this.saved = promise
    this.#reportSaved = resolve
  }

  /** Fails when the agent does; all that there was is saved then. */
  async execute(): Promise<void> {
    try {
      const question = await this.#saveQuestion()
      const interruption = await this.#streamText()
      if (interruption) await this.#finishInterrupted(interruption)
      else await this.#complete(question)
    } catch (error) {
      await this.#finishFailed(error)
      throw error
    } finally {
      this.#reportSaved()
    }
  }

  /** As far as the page has it, for one that is opened before the history has it. */
  get shownAnswer(): UIMessage | undefined {
    if (this.#isAnswerSaved || (!this.#shownText && this.#steps.length === 0)) return undefined
    return {
      id: this.messageId,
      role: 'assistant',
      content: this.#shownText,
      timestamp: this.#startTime,
      roundN: this.roundN,
      executionSteps: this.#steps,
      isStreaming: !this.#turn.isTextComplete,
    }
  }

  /** Shows at once what the agent is told in addition, and only later takes up. */
  showAddition(text: string, displayedText = text): void {
    this.#shownAdditions.push(formatSupplementaryDisplayBlock(text))
    this.#send({ content: formatSupplementaryDisplayBlock(displayedText), done: false })
  }

  /** Answers the question as the user wrote it. */
  async #saveQuestion(): Promise<string> {
    const { content, sentAt, userMessageId } = this.#request
    const question = removeAppendedNotices(content)
    // A new agent first reads the saved history, to which this message must not belong yet.
    await this.#runtime.waitUntilReady()
    const { tabId: sessionId } = this.#turn
    // Scheduled tasks keep no history.
    if (!sessionId.startsWith('task-tab-')) this.#sessions = this.#services.host.getSessionManager()
    if (!this.#sessions || this.#turn.isDiscarded) return question

    const saving = this.#sessions.saveUserMessage(sessionId, question, sentAt, userMessageId)
    const { roundN } = await saving.catch(reportUnsaved)
    this.roundN = roundN
    if (roundN !== undefined && userMessageId) {
      const metadata = { messageId: userMessageId, content: '', metadataOnly: true, sessionId, roundN }
      this.#services.host.pageEvents.send('message:stream', { ...metadata, done: true, role: 'user' })
    }
    return question
  }

  /** Answers how the text was cut short, if it was. */
  async #streamText(): Promise<Interruption | undefined> {
    this.#runtime.setExecutionStepCallback((steps) => this.#updateSteps(steps))
    // The stop may have come before the start.
    if (this.#isStopped) return '用户停止(流式中)'
    this.#hasAskedAgent = true
    for await (const chunk of this.#runtime.sendMessage(this.#request.content)) {
      if (this.#isStopped) return '用户停止(流式中)'
      this.#answer += chunk
      const content = this.#removeShownAddition(chunk)
      if (content) this.#send({ content, done: false })
    }
    if (this.#isStopped) return '用户停止(Generator后)'
    this.#turn.isTextComplete = true
    return undefined
  }

  get #isStopped(): boolean {
    return this.#turn.isGivenUp || this.#runtime.isRuntimeDestroyed()
  }

  #updateSteps(executionSteps: ExecutionStep[]): void {
    const { messageId, roundN } = this
    this.#steps = executionSteps
    this.#request.notice?.observeExecutionSteps(executionSteps)
    this.#services.events.sendSteps({ messageId, executionSteps, sessionId: this.#turn.tabId, roundN })
  }

  #removeShownAddition(chunk: string): string {
    const [addition] = this.#shownAdditions
    if (!addition || !chunk.startsWith(addition)) return chunk
    this.#shownAdditions.shift()
    return chunk.slice(addition.length)
  }

  #send(event: Pick<StreamEvent, 'content' | 'done' | 'sentAt'> & AnswerFacts): void {
    const { messageId, roundN } = this
    const sessionId = this.#turn.tabId
    this.#shownText += event.content
    this.#services.events.sendStream({ messageId, isSubAgentResult: false, sessionId, roundN, ...event })
  }

  #sendClosingEvent(facts: AnswerFacts): void {
    this.#send({ content: '', done: true, ...facts, sentAt: this.#request.sentAt })
  }

  #getFacts(): AnswerFacts {
    return {
      executionSteps: this.#steps,
      totalDuration: Date.now() - this.#startTime,
      modelId: this.#runtime.getModelId(),
      cacheHitRate: this.#runtime.getAccumulatedCacheHitRate(),
    }
  }

  async #complete(question: string): Promise<void> {
    const { host, billing, titles } = this.#services
    const { tabId } = this.#turn
    const answer = this.#answer
    // What follows may give the runtime another model, or another message.
    const facts = this.#getFacts()
    const isStopped = this.#runtime.wasAbortedByUser()
    this.#sendClosingEvent(facts)
    const settlement = billing
      .settleCompleted(this.#runtime, this.#describeUsage('正常'))
      .catch((error) => logger.error('❌ 用量结算失败:', error))

    await host.checkAndApplyPendingReset()
    const isSaved = answer.trim() !== '' && (await this.#saveAnswer(answer, facts))
    this.#reportSaved()
    if (isSaved) titles.schedule(tabId, this.roundN, question, answer)
    if (answer.trim()) {
      await host
        .sendResponseToConnector(tabId, answer)
        .catch((error) => logger.error('❌ 发送响应到连接器失败:', error))
    }
    const failure = getTerminalTaskFailure(answer)
    this.#request.notice?.complete(isStopped ? 'cancelled' : failure ? 'failed' : 'success', failure)
    await settlement
  }

  async #finishInterrupted(reason: Interruption): Promise<void> {
    this.#settleInterrupted(reason)
    const facts = await this.#saveInterrupted(reason)
    this.#sendClosingEvent(facts ?? { totalDuration: Date.now() - this.#startTime })
    this.#request.notice?.complete('cancelled')
  }

  async #finishFailed(error: unknown): Promise<void> {
    this.#settleInterrupted('错误中断')
    try {
      await this.#saveInterrupted('错误中断', 'error')
    } catch (saveError) {
      logger.error('❌ 保存中断的回答失败:', saveError)
    }
    // The next request would meet the same refusal. Any other failure leaves the transcript to the prompt caches.
    if (isToolPairingError(getErrorMessage(error))) this.#runtime.cleanupOrphanedToolCalls()
  }

  #describeUsage(reason: string) {
    const { sentAt } = this.#request
    const { tabId: sessionId } = this.#turn
    return { sessionId, sentAt, startTime: this.#startTime, response: this.#answer, reason }
  }

  /** Reads the usage at once, but neither the saving nor the page waits for the quota service. */
  #settleInterrupted(reason: Interruption): void {
    if (!this.#hasAskedAgent) return
    this.#services.billing
      .settleInterruptedOnce(this.#runtime, this.#describeUsage(reason))
      .catch((error) => logger.error('❌ 中断用量结算失败:', error))
  }

  /** Answers what was saved, if there was anything. */
  async #saveInterrupted(reason: Interruption, stopReason?: string): Promise<AnswerFacts | undefined> {
    const text = this.#answer.trim()
    if (!text && this.#steps.length === 0) return undefined
    const facts = this.#getFacts()
    const isSaved = await this.#saveAnswer(text || `[已中断: ${reason}]`, facts, stopReason)
    return isSaved ? facts : undefined
  }

  async #saveAnswer(text: string, facts: AnswerFacts, stopReason?: string): Promise<boolean> {
    if (!this.#sessions || this.#turn.isDiscarded || this.#isAnswerSaved) return false
    const { messageId: id, roundN } = this
    const record = { id, ...facts, sentAt: this.#request.sentAt, stopReason, roundN }
    await this.#sessions.saveAssistantMessage(this.#turn.tabId, text, record).catch(reportUnsaved)
    this.#isAnswerSaved = true
    return true
  }
}

/** A full disk would else look like a fault of the model. */
function reportUnsaved(error: unknown): never {
  const isDiskFull = (error as NodeJS.ErrnoException).code === 'ENOSPC'
  const reason = isDiskFull ? '磁盘空间不足' : getErrorMessage(error)
  throw new Error(`保存消息失败: ${reason}`, { cause: error })
}

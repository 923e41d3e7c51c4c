import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { SendMessageOptions } from '#main/base/gateway.ts'
import { grantSessionFileAccess } from '#main/base/granted-files.ts'
import { TIMEOUTS } from '#main/base/timeouts.ts'
import { ModelUsageBillingService } from '#main/billing/model-usage-billing-service.ts'
import type { MessageHandlerHost } from '#main/gateway/contract.ts'
import { checkModelQuota } from '#main/model-quota/model-quota-guard.ts'
import { KORVANE_GATEWAY_ORIGIN } from '#shared/config/endpoints.ts'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { generateMessageId } from '#shared/utils/identifiers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep, waitUntil } from '#shared/utils/waiting.ts'
import type { UIMessage } from '#types/ui-message.ts'
import { AnswerAttempts, STOP_PAUSE } from './answer-attempts.ts'
import { AnswerEvents } from './answer-events.ts'
import { AutoTitles } from './auto-titles.ts'
import { type Message, MessageTurn } from './message-turn.ts'

const logger = createLogger('MessageHandler')

/** Chat commands that don't wait for the tab's agent. */
const IMMEDIATE_COMMAND = /^\/(new|memory|reload-path|merge-memory|clone)(?:\s+(\S.*))?$/i

/**
 * Brings every message to its tab's agent: at once, into the running answer, or when those before it are answered.
 * An agent answers one message at a time.
 */
export class GatewayMessageHandler {
  readonly #host: MessageHandlerHost
  readonly #gatewayOrigin: string
  readonly #events: AnswerEvents
  readonly #attempts: AnswerAttempts
  readonly #turns = new Set<MessageTurn>()
  /** By tab, the oldest message first. */
  readonly #queues = new Map<string, Message[]>()

  constructor(host: MessageHandlerHost, gatewayOrigin = KORVANE_GATEWAY_ORIGIN) {
    this.#host = host
    this.#gatewayOrigin = gatewayOrigin
    this.#events = new AnswerEvents(host)
    this.#attempts = new AnswerAttempts({
      host,
      events: this.#events,
      billing: new ModelUsageBillingService(gatewayOrigin),
      titles: new AutoTitles(host),
    })
  }

  /**
   * Ends with the message's run and all that was queued behind it; at once when the message was queued itself, joined
   * the running answer or was refused. A run that fails is told by events alone.
   */
  async handleSendMessage(content: string, tabId: string, options: SendMessageOptions = {}): Promise<void> {
    const startedAt = Date.now()
    grantSessionFileAccess(tabId, options.attachmentPaths)
    const [, command, argument] = IMMEDIATE_COMMAND.exec(content.trim()) ?? []
    if (command) {
      await this.#host.executeSystemCommand(command, argument, tabId)
      return
    }
    const turn = new MessageTurn(tabId, { content, options, startedAt })
    await this.#take(turn, async () => {
      const runtime = await this.#admit(turn)
      if (runtime) await this.#attempts.answer(turn, runtime)
    })
    // After a stop, the queue waits for the next message.
    if (turn.hasBegun && !turn.isGivenUp) await this.#processMessageQueue(tabId)
  }

  async #take(turn: MessageTurn, work: () => Promise<void>): Promise<void> {
    this.#turns.add(turn)
    try {
      await work()
    } finally {
      this.#turns.delete(turn)
    }
  }

  /** Answers the agent when the message may have it now. */
  async #admit(turn: MessageTurn): Promise<AgentRuntime | undefined> {
    const { tabId, message } = turn
    const { options } = message
    let runtime = await this.#takeRuntime(turn)
    const quota = await checkModelQuota(runtime, this.#gatewayOrigin)
    if (quota.status !== 'allowed') {
      const isDenied = quota.status === 'denied'
      const reason = isDenied ? quota.message : `服务器配额查询失败，请稍后重试：${quota.error}`
      this.sendError(reason, tabId)
      options.onRefused?.(reason)
      return undefined
    }
    options.onAccepted?.()

    while (this.#isBusy(tabId, runtime)) {
      if (tabId.startsWith('task-tab-')) {
        await this.#waitForTaskCompletion(tabId, runtime)
        runtime = await this.#takeRuntime(turn)
        continue
      }
      if (options.isSupplementary && runtime.isCurrentlyGenerating()) this.#inject(tabId, runtime, message)
      else this.#enqueueMessage(tabId, message)
      return undefined
    }
    turn.hasBegun = true
    return runtime
  }

  /** A runtime that is being destroyed would take the message along. */
  async #takeRuntime(turn: MessageTurn): Promise<AgentRuntime> {
    await this.#host.waitForRuntimeDestruction(turn.tabId)
    turn.runtime = this.#host.getOrCreateRuntime(turn.tabId)
    return turn.runtime
  }

  #isBusy(tabId: string, runtime: AgentRuntime): boolean {
    return this.#findAnsweringTurn(tabId) !== undefined || runtime.isCurrentlyGenerating()
  }

  #findAnsweringTurn(tabId: string): MessageTurn | undefined {
    return this.#getTurns(tabId).find((turn) => turn.hasBegun && turn.isAnswering)
  }

  #getTurns(tabId: string): MessageTurn[] {
    return [...this.#turns].filter((turn) => turn.tabId === tabId)
  }

  /** The next run of a scheduled task waits for the one before, but not for ever. */
  async #waitForTaskCompletion(tabId: string, runtime: AgentRuntime): Promise<void> {
    logger.info(`⏳ 等待任务 Tab 当前任务完成: ${tabId}`)
    const timeout = TIMEOUTS.AGENT_MESSAGE_TIMEOUT
    if (await waitUntil(() => !this.#isBusy(tabId, runtime), { timeout })) return
    logger.warn(`⚠️ 等待超时，强制停止当前任务: ${tabId}`)
    await runtime.stopGeneration()
    await sleep(STOP_PAUSE)
  }

  /** The page shows the addition at once; the answer's text holds it where the agent takes it up. */
  #inject(tabId: string, runtime: AgentRuntime, { content, options }: Message): void {
    const run = this.#findAnsweringTurn(tabId)?.run
    if (run && content !== MANUAL_LONG_THINKING_RETRY_PROMPT) {
      run.showAddition(content, options.displayContent || undefined)
    }
    runtime.injectSupplementary(content)
  }

  #enqueueMessage(tabId: string, message: Message): void {
    const queue = this.#queues.get(tabId) ?? []
    this.#queues.set(tabId, queue)
    queue.push(message)
    logger.info(`📥 消息已加入队列: ${tabId}，队列长度: ${queue.length}`)
  }

  /** One after the other, whether they succeed or fail. */
  async #processMessageQueue(tabId: string): Promise<void> {
    // A message that came in between may be answered now; the queue follows behind it.
    while (!this.#findAnsweringTurn(tabId)) {
      const message = this.#queues.get(tabId)?.shift()
      if (!message) {
        this.#queues.delete(tabId)
        return
      }
      const turn = new MessageTurn(tabId, message, true)
      await this.#take(turn, async () => {
        try {
          await this.#attempts.answer(turn, await this.#takeRuntime(turn))
        } catch (error) {
          this.sendError(getSafeErrorMessage(error), tabId)
        }
      })
    }
  }

  /** The queue stays: it goes on after the tab's next message. */
  async handleStopGeneration(tabId: string): Promise<void> {
    for (const turn of this.#getTurns(tabId)) turn.isStopped ||= turn.hasBegun && !turn.isTextComplete
    const reason = 'WebSocket 断开连接或用户点击 Stop 按钮'
    await this.#host.resetSessionRuntime(tabId, { recreate: false, reason })
    // The page stops waiting, also when the stop came before the run.
    const closingEvent = { messageId: generateMessageId(), content: '', done: true, isSubAgentResult: false }
    this.#events.sendStream({ ...closingEvent, sessionId: tabId })
  }

  sendError(error: string, tabId: string): void {
    this.#events.sendError(error, tabId)
  }

  /** A run has begun and its text hasn't ended; true also while its runtime is still being built. */
  isAnswering(tabId: string): boolean {
    return this.#getTurns(tabId).some((turn) => turn.isAnswering)
  }

  /** What the page has been shown of the tab's answer, until the history has it. */
  getRunningAnswer(tabId: string): UIMessage | undefined {
    const turns = this.#getTurns(tabId).filter(({ isDiscarded }) => !isDiscarded)
    return turns.map(({ run }) => run?.shownAnswer).findLast((answer) => answer !== undefined)
  }

  /**
   * The tab was closed or its history cleared, or the given round deleted: what still runs for it saves nothing more.
   */
  discardRuns(tabId: string, roundN?: number): void {
    for (const turn of this.#getTurns(tabId)) {
      if (roundN === undefined || turn.run?.roundN === roundN) turn.isDiscarded = true
    }
    // Nor does a conversation that is gone need an answer to what waits.
    if (roundN === undefined) this.#queues.delete(tabId)
  }

  /** For the host's end: lets no waiting message begin, and ends when the stopped runs are saved. */
  async waitForSaves(): Promise<void> {
    this.#queues.clear()
    await Promise.all([...this.#turns].map((turn) => turn.run?.saved))
  }
}

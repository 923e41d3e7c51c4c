import { setImmediate } from 'node:timers/promises'
import type { AgentLoop, AgentTool, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { setAgentSystemPrompt } from '#main/agent-loop/system-prompt.ts'
import type { MessageHandler } from '#main/agent-runtime/answer/message-handler.ts'
import {
  appendNoToolCallNotice,
  buildSystemHint,
  readLanguage,
} from '#main/agent-runtime/prompt/message-notices.ts'
import { captureRequest } from '#main/agent-runtime/transcript/captured-prompt.ts'
import type { RuntimeHistoryManager } from '#main/agent-runtime/transcript/history.ts'
import { RequestTranscript } from '#main/agent-runtime/transcript/request-transcript.ts'
import { cleanupRuntimeToolMessages, isEmptyAnswer } from '#main/agent-runtime/transcript/tool-cleanup.ts'
import { inTurn } from '#main/base/in-turn.ts'
import type { OperationTracker } from '#main/tools/tool-abort.ts'
import { wrapToolWithAbortSignal } from '#main/tools/tool-abort.ts'
import { getRetryHint, sendLoadingStatus } from '#main/utils/loading-status.ts'
import {
  AUTO_RETRY_CONTINUE_PROMPT,
  MANUAL_LONG_THINKING_RETRY_PROMPT,
} from '#shared/constants/follow-up-prompts.ts'
import { removeAppendedNotices } from '#shared/utils/appended-notices.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { RuntimeConfig } from './contract.ts'
import {
  CONTINUE_PROMPT,
  detectUnfinishedIntent,
  EMPTY_ANSWER_BLOCK,
  formatFatalErrorBlock,
  formatRetryLimitBlock,
  formatSupplementaryDisplayBlock,
  formatSupplementaryPrompt,
  getRetryDelay,
  MAX_RETRIES,
} from './follow-ups.ts'
import { isFatalModelError, isResponsesContextError, isToolPairingError } from './model-errors.ts'

const logger = createLogger('AgentRuntime')

export interface MessageProcessorOptions {
  messageHandler: Pick<
    MessageHandler,
    'sendMessage' | 'setOnAbortControllerCreated' | 'wasAbortedByUser' | 'consumePendingSupplementary'
  >
  historyManager: Pick<RuntimeHistoryManager, 'maintainMessageQueue'>
  runtimeConfig: RuntimeConfig
  operationTracker: OperationTracker
  /** Answers an agent that can start a run. */
  ensureAgentReady(): Promise<AgentLoop>
}

export interface SendOptions {
  /** Ends the answer, also between two model runs. */
  signal: AbortSignal
  /** How many more model runs the answer may take. */
  maxContinuations: number
  /** The message is the system's own and continues an earlier answer. */
  isAutoContinue: boolean
}

interface ModelRun {
  agent: AgentLoop
  answer: string
  messages: TranscriptMessage[]
}

type Chunks<Result = void> = AsyncGenerator<string, Result, void>

/**
 * Carries one user message through as many model runs as it takes: after each run it decides whether the answer goes
 * on with something that the user added, with another try, or with what the model has left undone.
 */
export class AgentMessageProcessor {
  readonly #options: MessageProcessorOptions
  #systemPrompt = ''
  #tools: AgentTool[] = []
  #supplementaryMessages: string[] = []
  #endPause: (() => void) | undefined
  /** Tries in a row that brought no answer, by tab. */
  readonly #retries = new Map<string, number>()
  #transcript: RequestTranscript | undefined

  constructor(options: MessageProcessorOptions) {
    this.#options = options
  }

  updateSystemPrompt(systemPrompt: string): void {
    this.#systemPrompt = systemPrompt
  }

  updateTools(tools: AgentTool[]): void {
    this.#tools = tools
  }

  /** For what the user adds between two model runs: the next one begins with it. */
  addSupplementary(message: string): void {
    this.#supplementaryMessages.push(message)
    this.#endPause?.()
  }

  /** Gives the agent its whole transcript back without waiting for the consumer of a stopped answer. */
  closeTranscript(): void {
    this.#transcript?.close()
    this.#transcript = undefined
  }

  async *sendMessage(content: string, options: SendOptions): Chunks {
    const { signal } = options
    let followUpsLeft = options.maxContinuations
    let isFollowUp = options.isAutoContinue
    if (!isFollowUp) this.#options.operationTracker.clear()

    let prompt: string | undefined = content
    // A stopped answer must not touch the agent any more: another message may have it.
    while (prompt !== undefined && !signal.aborted) {
      const agent = await this.#options.ensureAgentReady()
      // Making a request takes some milliseconds. Agents that begin at once take turns, so the host stays free between.
      await inTurn('model request', () => setImmediate())
      if (signal.aborted) return
      // What the user has added since the last decision needn't wait for the next.
      const addition: string | undefined = isFollowUp ? yield* this.#takeSupplementary() : undefined
      if (addition !== undefined) prompt += `\n\n${addition}`

      const run: ModelRun = yield* this.#runModel(agent, prompt, isFollowUp)
      if (signal.aborted || this.#options.messageHandler.wasAbortedByUser()) return
      if (followUpsLeft <= 0) {
        const error = agent.state.errorMessage
        if (error) yield formatFatalErrorBlock(error)
        return this.#options.historyManager.maintainMessageQueue()
      }
      prompt = yield* this.#decideFollowUp(run, signal)
      followUpsLeft--
      isFollowUp = true
    }
  }

  async *#runModel(agent: AgentLoop, content: string, isFollowUp: boolean): Chunks<ModelRun> {
    const { messageHandler, runtimeConfig } = this.#options
    const { model, sessionId } = runtimeConfig
    const userText = appendNoToolCallNotice(content)
    const text = isFollowUp ? content : `${buildSystemHint(sessionId, model.id)}\n\n${userText}`
    logger.info(`📤 发送消息到 AI: ${text.length > 100 ? `${text.slice(0, 100)}...` : text}`)

    // A run that was replaced instead of ended may have left its own open.
    this.closeTranscript()
    removeRepeatedMessage(agent, content)
    // The trimming of the transcript may have taken the prompt away in the midst of an answer.
    if (!isFollowUp || agent.state.messages[0]?.role !== 'system') {
      setAgentSystemPrompt(agent, this.#systemPrompt)
    }
    const request = {
      modelId: model.id,
      contextWindow: model.contextWindow,
      systemPrompt: this.#systemPrompt,
      tools: this.#tools,
    }
    const transcript = new RequestTranscript(
      agent,
      request,
      isFollowUp ? undefined : removeAppendedNotices(userText),
    )
    this.#transcript = transcript
    const sentMessages = [...agent.state.messages]
    const finishCapture = captureRequest({ ...request, sessionId, messages: sentMessages, newMessage: text })

    messageHandler.setOnAbortControllerCreated(({ signal }) => {
      agent.state.tools = this.#tools.map((tool) => wrapToolWithAbortSignal(tool, signal))
    })
    let answer = ''
    try {
      for await (const chunk of messageHandler.sendMessage(text, isFollowUp)) {
        answer += chunk
        yield chunk
      }
    } finally {
      finishCapture()
      transcript.close()
    }
    return { agent, answer, messages: transcript.newMessages }
  }

  /** Answers the next prompt, or nothing when the answer is complete. */
  async *#decideFollowUp(
    { agent, answer, messages }: ModelRun,
    signal: AbortSignal,
  ): Chunks<string | undefined> {
    // Comes first: the interruption that it caused may look like a model error.
    const supplementaryPrompt = yield* this.#takeSupplementary()
    if (supplementaryPrompt !== undefined) return supplementaryPrompt

    const { sessionId } = this.#options.runtimeConfig
    const error = agent.state.errorMessage
    const isEmpty = answer.trim() === ''
    if (!isEmpty) this.#retries.delete(sessionId)
    if (error && isFatalModelError(error)) {
      logger.error('[detectUnfinishedIntent] ❌ 模型调用失败，不再重试:', error)
      yield formatFatalErrorBlock(error)
      return yield* this.#takeSupplementary()
    }
    if (error || isEmpty) return yield* this.#retry(agent, error, signal)

    sendLoadingStatus('checking', sessionId)
    const isUnfinished = detectUnfinishedIntent(answer, messages)
    sendLoadingStatus('processing', sessionId)
    if (isUnfinished) {
      yield '\n\n'
      return CONTINUE_PROMPT
    }
    await this.#options.historyManager.maintainMessageQueue()
    return yield* this.#takeSupplementary()
  }

  async *#retry(
    agent: AgentLoop,
    error: string | undefined,
    signal: AbortSignal,
  ): Chunks<string | undefined> {
    const { sessionId } = this.#options.runtimeConfig
    const retryNumber = (this.#retries.get(sessionId) ?? 0) + 1
    if (retryNumber > MAX_RETRIES) {
      this.#retries.delete(sessionId)
      yield error ? formatRetryLimitBlock(error) : EMPTY_ANSWER_BLOCK
      return yield* this.#takeSupplementary()
    }

    this.#retries.set(sessionId, retryNumber)
    logger.warn(`🔄 第 ${retryNumber} 次重试:`, error ?? '模型未返回任何内容')
    if (error) repairTranscript(agent, error)
    sendLoadingStatus('processing', sessionId, getRetryHint(retryNumber, readLanguage()))
    await this.#pause(getRetryDelay(retryNumber), signal)
    if (signal.aborted) return undefined
    yield '\n\n'
    return AUTO_RETRY_CONTINUE_PROMPT
  }

  /** Ends early when the user stops the answer or adds something to the message. */
  async #pause(milliseconds: number, signal: AbortSignal): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>()
    const end = () => resolve()
    const timer = setTimeout(end, milliseconds)
    this.#endPause = end
    signal.addEventListener('abort', end)
    await promise
    clearTimeout(timer)
    signal.removeEventListener('abort', end)
  }

  /** Shows what the user has added meanwhile and answers the prompt for it, if there is anything. */
  async *#takeSupplementary(): Chunks<string | undefined> {
    const interrupting = this.#options.messageHandler.consumePendingSupplementary()
    const messages = this.#supplementaryMessages.splice(0)
    if (interrupting !== undefined) messages.unshift(interrupting)
    if (messages.length === 0) return undefined
    // One piece for each: the gateway recognises those that the page shows already.
    for (const message of messages) {
      if (message !== MANUAL_LONG_THINKING_RETRY_PROMPT) yield formatSupplementaryDisplayBlock(message)
    }
    return [...new Set(messages.map(formatSupplementaryPrompt))].join('\n\n')
  }
}

/** Earlier sends of the same message may have failed without an answer, with retries behind them. */
function removeRepeatedMessage({ state }: AgentLoop, content: string): void {
  const { messages } = state
  for (let position = messages.length - 1; position >= 0; position--) {
    const message = messages[position]!
    const text = getUserText(message)
    if (text === content) {
      state.messages = messages.slice(0, position)
      return
    }
    if (text !== AUTO_RETRY_CONTINUE_PROMPT && !isEmptyAnswer(message)) return
  }
}

function getUserText({ role, content }: TranscriptMessage): string | undefined {
  if (role !== 'user') return undefined
  return typeof content === 'string' ? content : content.find((part) => part.type === 'text')?.text
}

function repairTranscript({ state }: AgentLoop, error: string): void {
  const isContextLost = isResponsesContextError(error)
  if (!isContextLost && !isToolPairingError(error)) return
  const reason = isContextLost ? 'Responses 上下文可能失效' : '工具配对错误'
  logger.info(`🧹 [detectUnfinishedIntent] ${reason}，清理前 ${state.messages.length} 条消息`)
  const stats = cleanupRuntimeToolMessages(state.messages, error)
  if (Object.values(stats).some((count) => count > 0)) return
  logger.warn(`⚠️ [detectUnfinishedIntent] 未发现可清理的孤儿,重试可能仍会失败,需检查错误详情: ${error}`)
}

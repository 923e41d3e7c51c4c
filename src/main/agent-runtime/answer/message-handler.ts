import type { InstanceManager, RuntimeConfig } from '#main/agent-runtime/contract.ts'
import { getErrorMessage, isAbortError } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import { ExecutionSteps } from './execution-steps.ts'
import { ModelRun } from './model-run.ts'
import { UsageAccount } from './usage-account.ts'

const logger = createLogger('MessageHandler')

const CHECK_INTERVAL_MS = 50
const HEARTBEAT_INTERVAL_MS = 30_000
const STOP_NOTICE = '\n\n[生成已停止]'

/**
 * Carries prompts through the agent loop, one at a time. Steps and usage add up over the runs of one user message.
 * A run that is no longer the current one has lost its say: it ends without text or error and changes nothing.
 */
export class MessageHandler {
  readonly #instanceManager: InstanceManager
  readonly #runtimeConfig: Pick<RuntimeConfig, 'sessionId'>
  #run: ModelRun | undefined
  readonly #steps = new ExecutionSteps()
  readonly #usage = new UsageAccount()
  #pendingSupplementary: string | undefined
  #isAbortedByUser = false
  #isDestroyed = false
  #onAbortControllerCreated?: (controller: AbortController) => void

  constructor(instanceManager: InstanceManager, runtimeConfig: Pick<RuntimeConfig, 'sessionId'>) {
    this.#instanceManager = instanceManager
    this.#runtimeConfig = runtimeConfig
  }

  setExecutionStepCallback(callback: ((steps: ExecutionStep[]) => void) | undefined): void {
    this.#steps.onUpdate = callback
  }

  /** Called at every start of a run, before the prompt. */
  setOnAbortControllerCreated(callback: ((controller: AbortController) => void) | undefined): void {
    this.#onAbortControllerCreated = callback
  }

  /**
   * Answers the text in pieces as it arrives, with a marker where a tool was called or a file written. A model error
   * doesn't fail it: see the agent's `errorMessage`. `keepExecutionSteps` for a further run of the same user message.
   */
  async *sendMessage(prompt: string, keepExecutionSteps = false): AsyncGenerator<string, void, undefined> {
    if (this.#isDestroyed) throw new Error('Agent Runtime 已销毁')
    const { agent } = this.#instanceManager
    if (!agent) throw new Error('Agent 未初始化')

    const run = new ModelRun(agent, this.#runtimeConfig.sessionId, this.#steps, this.#usage)
    this.#run = run
    this.#isAbortedByUser = false
    if (!keepExecutionSteps) this.#steps.clear()
    if (!keepExecutionSteps || !run.isServerBilled) this.resetUsage()
    else this.#usage.inputEstimate = 0

    const unsubscribe = run.agent.subscribe((event) => {
      if (this.#run === run && !run.abortController.signal.aborted) run.handleEvent(event)
      else run.handleLateEvent(event)
    })
    try {
      this.#onAbortControllerCreated?.(run.abortController)
      const { api, id, provider, baseUrl } = run.agent.state.model
      logger.info(`🚀 ${api} ${id} (${provider}, ${baseUrl}): ${shorten(prompt, 50)}`)
      run.start(prompt)
      yield* this.#streamAnswer(run)
    } finally {
      unsubscribe()
      if (this.#run === run) {
        // The reader may have left early.
        if (run.outcome) this.#run = undefined
        else this.#cancelRun(run)
      }
    }
  }

  async *#streamAnswer(run: ModelRun): AsyncGenerator<string, void, undefined> {
    const startedAt = Date.now()
    let heartbeatAt = startedAt
    while (!run.outcome && !run.isCancelled) {
      const text = run.readAnswer()
      if (text) yield text
      await run.waitForEnd(CHECK_INTERVAL_MS)
      if (this.#run !== run) return

      if (!run.silence.pass(CHECK_INTERVAL_MS, run.isToolRunning)) this.stopGeneration()
      if (Date.now() - heartbeatAt >= HEARTBEAT_INTERVAL_MS) {
        heartbeatAt = Date.now()
        const seconds = Math.round((heartbeatAt - startedAt) / 1000)
        logger.info(`⏳ Agent 正在处理... ${seconds}s`)
        logger.info(`💓 [心跳] ${run.silence.describe()}, 已输出 ${run.answer.length} 字符`)
      }
    }

    const error = run.outcome?.error
    const isCancelled = run.isCancelled || isAbortError(error)
    if (error && !isCancelled) {
      // Another run has the agent: that one will answer.
      if (getErrorMessage(error).includes('already processing')) return
      logger.error('❌ AI 请求失败:', error)
      throw error
    }
    logEnd(run, Date.now() - startedAt)
    const rest = run.readAnswer()
    if (rest) yield rest
    if (isCancelled) yield STOP_NOTICE
  }

  #cancelRun(run: ModelRun): void {
    this.#run = undefined
    // The tools learn it before the agent does.
    run.abortController.abort()
    try {
      run.agent.abort()
    } catch (error) {
      logger.warn('⚠️ 中止 Agent 失败:', error)
    }
    this.#steps.cancelRunning()
  }

  /** What the user sent as a stop ends everything; any other stop lets the message go on with a further run. */
  stopGeneration(byUser = true): void {
    if (!this.#run) {
      logger.info('没有正在进行的生成')
      return
    }
    if (byUser) this.#isAbortedByUser = true
    this.#cancelRun(this.#run)
  }

  /** Stops the run so that the user message can go on with this text. Ignored when none runs. */
  injectSupplementary(content: string): void {
    if (!this.#run) {
      logger.warn('⚠️ 没有正在进行的生成，忽略补充消息')
      return
    }
    this.#pendingSupplementary = content
    this.stopGeneration(false)
  }

  /** Takes the pending supplementary message. */
  consumePendingSupplementary(): string | undefined {
    const content = this.#pendingSupplementary
    this.#pendingSupplementary = undefined
    return content
  }

  wasAbortedByUser(): boolean {
    return this.#isAbortedByUser
  }

  /** True only while the model or its tools run, not between the runs of one user message. */
  isCurrentlyGenerating(): boolean {
    return this.#run !== undefined
  }

  forceReset(): void {
    logger.info('🔄 强制重置状态...')
    if (this.#run) this.#cancelRun(this.#run)
    this.#isAbortedByUser = false
    this.#steps.clear()
    logger.info('✅ 状态重置完成')
  }

  markDestroyed(): void {
    this.#isDestroyed = true
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  /** The live list, not a copy. */
  getExecutionSteps(): ExecutionStep[] {
    return this.#steps.list
  }

  getCurrentStreamingContent(): string {
    return this.#run?.answer ?? ''
  }

  getAbortController(): AbortController | undefined {
    return this.#run?.abortController
  }

  getTurnCount(): number {
    return this.#usage.turnCount
  }

  getAccumulatedInputTokens(): number {
    return this.#usage.inputEstimate
  }

  getAccumulatedApiInputTokens(): number {
    return this.#usage.input
  }

  getAccumulatedApiOutputTokens(): number {
    return this.#usage.output
  }

  getAccumulatedApiTotalTokens(): number {
    return this.#usage.total
  }

  /** Per cent, with one decimal. */
  getAccumulatedCacheHitRate(): number | undefined {
    return this.#usage.cacheHitRate
  }

  /** A message that fails before its first run must not be billed for the message before. */
  resetUsage(): void {
    this.#usage.reset()
  }

  /** Counts a model call made outside the agent loop. */
  addExtraUsage(inputTokens: number): void {
    this.#usage.turnCount += 1
    this.#usage.inputEstimate += inputTokens
  }
}

function logEnd({ agent, answer, toolCallCount }: ModelRun, milliseconds: number): void {
  const { messages } = agent.state
  const counts = `${milliseconds}ms, ${messages.length} 条消息, ${toolCallCount} 次工具调用`
  logger.info(`✅ Agent 运行结束 (${counts}): ${shorten(answer, 200)}`)
  if (answer.trim()) return
  const last = messages.at(-1)
  const content = Array.isArray(last?.content) ? last.content.map((part) => part.type) : last?.content
  logger.error('❌ 模型没有返回文本，最后一条消息:', last?.role, content)
}

function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length)}...` : text
}

import type { AgentLoop, AgentTool } from '#main/agent-loop/contract.ts'
import { MessageHandler } from '#main/agent-runtime/answer/message-handler.ts'
import { SystemPromptState } from '#main/agent-runtime/prompt/system-prompt-state.ts'
import { RuntimeTools } from '#main/agent-runtime/tools/runtime-tools.ts'
import {
  runSkillManagerRequest,
  type SkillManagerAnswer,
  type SkillManagerRequest,
} from '#main/agent-runtime/tools/skill-manager-request.ts'
import { RuntimeHistoryManager } from '#main/agent-runtime/transcript/history.ts'
import {
  cleanupRuntimeToolMessages,
  type ToolCleanupStats,
} from '#main/agent-runtime/transcript/tool-cleanup.ts'
import type { McpInvocationSource } from '#main/base/gateway.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import type { ActiveModelConfig } from '#main/config/model.ts'
import { buildFastModePrompt } from '#main/prompts/system-prompt.ts'
import { executeDirectTool, summarizeTools, type ToolSummary } from '#main/tools/direct-tool.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withTimeout } from '#shared/utils/waiting.ts'
import type { ModelConfig } from '#types/config.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { InstanceManager, McpToolTaskScope, RuntimeConfig } from './contract.ts'
import { AgentInitializer } from './initializer.ts'
import { AgentMessageProcessor } from './message-processor.ts'
import { buildInitialRuntimeModel, updateRuntimeModelConfig } from './model.ts'
import { StepTracker, type TaskPlan } from './step-tracker.ts'

const logger = createLogger('AgentRuntime')

/** How long a stopped run gets to end before it is left to itself. */
const STOPPED_RUN_PATIENCE_MS = 3000

/**
 * The agent of one tab: all that the rest of the system knows of it. It takes one user message at a time. Every
 * getter still answers after `destroy`, so that an interrupted answer can be saved.
 */
export class AgentRuntime {
  /** The model as configured; `providerName` holds the provider's id. To be read only, like the next field. */
  readonly config: ActiveModelConfig
  /** All parts of the runtime share it, so it's changed in place. */
  readonly runtimeConfig: RuntimeConfig

  readonly #instanceManager: InstanceManager = {}
  readonly #initializer: AgentInitializer
  readonly #historyManager: RuntimeHistoryManager
  readonly #messageHandler: MessageHandler
  readonly #messageProcessor: AgentMessageProcessor
  readonly #tools: RuntimeTools
  readonly #stepTracker = new StepTracker()
  readonly #systemPrompt = new SystemPromptState(() => this.#buildSystemPrompt())

  #fastMode = false

  /** Settles when the agent can be used. A failed start is final. */
  #ready: Promise<void>
  /** Belongs to the latest user message; a stop aborts it. */
  #answer = new AbortController()
  /** True from the start of a message to its end, between its model runs too. */
  #isAnswering = false

  /** Fails when no model is configured. The agent itself is built in the background. */
  constructor(workspaceDir: string, sessionId: string, modelConfigOverride?: ModelConfig) {
    const { config, runtimeConfig } = buildInitialRuntimeModel({
      workspaceDir,
      sessionId,
      modelConfigOverride,
    })
    this.config = config
    this.runtimeConfig = runtimeConfig
    this.#tools = new RuntimeTools(runtimeConfig, (tools) => this.#announceTools(tools))
    this.#historyManager = new RuntimeHistoryManager({
      instanceManager: this.#instanceManager,
      runtimeConfig,
      getSystemPrompt: () => this.#systemPrompt.prompt,
      getTools: () => this.#tools.current,
    })
    this.#initializer = new AgentInitializer(runtimeConfig, {
      beforeToolCall: (toolName) => this.#tools.assertCallAllowed(toolName),
      prepareNextTurnWithContext: (context) => this.#tools.prepareNextTurn(context),
    })
    this.#messageHandler = new MessageHandler(this.#instanceManager, runtimeConfig)
    this.#messageProcessor = new AgentMessageProcessor({
      messageHandler: this.#messageHandler,
      historyManager: this.#historyManager,
      runtimeConfig,
      operationTracker: this.#tools.operationTracker,
      ensureAgentReady: () => this.ensureAgentReady(),
    })
    const { model, sessionId: tabId } = runtimeConfig
    logger.info(`✅ AgentRuntime 构造函数完成: 模型=${model.id}, API=${model.api}, 会话=${tabId}`)
    this.#ready = this.#initialize()
    // Whoever needs the agent gets the failure; it must not end the process before.
    this.#ready.catch(() => undefined)
  }

  async #initialize(): Promise<void> {
    try {
      const { agent, tools } = await this.#initializer.initialize()
      this.#installAgent(agent)
      this.#tools.setBuiltins(tools)
    } catch (error) {
      logger.error('❌ AgentRuntime 初始化失败:', error)
      throw error
    }
    await this.#historyManager.loadHistoryToContext()
    this.#rebuildSystemPromptInBackground()
    logger.info('✅ AgentRuntime 初始化完成')
  }

  /** An agent that was still being built when the runtime was destroyed is dropped. */
  #installAgent(agent: AgentLoop): void {
    if (!this.isRuntimeDestroyed()) this.#instanceManager.agent = agent
  }

  #announceTools(tools: AgentTool[]): void {
    const { agent } = this.#instanceManager
    if (agent) agent.state.tools = tools
    this.#messageProcessor.updateTools(tools)
  }

  /** Also waits for the saved history. */
  async waitUntilReady(): Promise<void> {
    await this.#ready
  }

  /** Answers an agent that can start a run. */
  async ensureAgentReady(): Promise<AgentLoop> {
    await this.#ready
    const agent = this.#getAgent()
    if (agent.state.isStreaming) {
      logger.warn('⚠️ 检测到 Agent 仍在 streaming,abort 并等待结束...')
      agent.abort()
      try {
        await withTimeout(agent.waitForIdle(), STOPPED_RUN_PATIENCE_MS)
        logger.info('✅ 旧 run 已正常结束')
      } catch {
        logger.warn('⚠️ 等待超时,强制清除运行状态')
        // What the old agent still does then reaches neither the transcript nor the user.
        await this.#replaceAgent(agent)
      }
    }
    if (this.#messageHandler.isCurrentlyGenerating()) {
      logger.warn('⚠️ 检测到 MessageHandler 卡在生成状态,重置...')
      this.#messageHandler.forceReset()
    }
    return this.#getAgent()
  }

  #getAgent(): AgentLoop {
    const { agent } = this.#instanceManager
    if (!agent) throw new Error('Agent 未初始化')
    return agent
  }

  /** The new agent goes on with the old one's transcript. Does nothing when the old one was replaced already. */
  async #replaceAgent(oldAgent: AgentLoop): Promise<void> {
    if (this.#instanceManager.agent !== oldAgent) return
    this.#messageProcessor.closeTranscript()
    this.#installAgent(
      await this.#initializer.recreateAgent(oldAgent, this.#tools.current, this.#systemPrompt.prompt),
    )
  }

  // ------------------------------------------------------------------------------------------ Answers

  /**
   * Yields the answer's text piece by piece. Joined, the pieces are the whole answer, with its markers and with what
   * the system adds. A stopped answer just ends.
   */
  async *sendMessage(
    content: string,
    autoContinue = true,
    maxContinuations = 100,
    isAutoContinue = false,
  ): AsyncGenerator<string, void, void> {
    // Should a caller not wait for the end of a message, the new one takes over.
    this.#stopAnswer()
    const answer = new AbortController()
    this.#answer = answer
    this.#isAnswering = true
    if (!isAutoContinue) this.#messageHandler.resetUsage()
    try {
      await this.#prepareAnswer()
      // The history may be busy, and no answer depends on the count.
      const counted = isAutoContinue ? undefined : this.#raiseTurnCount()
      yield* this.#messageProcessor.sendMessage(content, {
        signal: answer.signal,
        maxContinuations: autoContinue ? maxContinuations : 0,
        isAutoContinue,
      })
      // Nothing that the user adds from now on would get into this answer.
      if (this.#answer === answer) this.#isAnswering = false
      await counted
    } catch (error) {
      if (!answer.signal.aborted) throw error
    } finally {
      if (this.#answer === answer) this.#isAnswering = false
    }
  }

  async #prepareAnswer(): Promise<void> {
    await this.initializeSystemPrompt()
    const prompt = this.#fastMode ? await this.buildFastModePrompt() : this.#systemPrompt.prompt
    const catalog = this.#tools.getMcpCatalog()
    this.#messageProcessor.updateSystemPrompt(catalog ? `${prompt.trimEnd()}\n\n${catalog}` : prompt)
  }

  /** The number of rounds in the agent's transcript, by which a later runtime restores as many. */
  async #raiseTurnCount(): Promise<void> {
    try {
      const sessions = getGatewayInstance()?.getSessionManager()
      if (!sessions) return
      const { sessionId } = this.runtimeConfig
      const turnCount = (await sessions.readTurnCount(sessionId)) + 1
      await sessions.writeTurnCount(sessionId, turnCount)
      logger.info(`📝 [Turn] 当前轮次: ${turnCount}`)
    } catch (error) {
      logger.warn('⚠️ 写入轮次失败:', error)
    }
  }

  isCurrentlyGenerating(): boolean {
    return this.#isAnswering
  }

  wasAbortedByUser(): boolean {
    return this.#answer.signal.aborted || this.#messageHandler.wasAbortedByUser()
  }

  /** Interrupts the running answer, which goes on with this message. Ignored when there is none. */
  injectSupplementary(content: string): void {
    if (this.#isAnswering && !this.#messageHandler.isCurrentlyGenerating()) {
      this.#messageProcessor.addSupplementary(content)
    } else {
      this.#messageHandler.injectSupplementary(content)
    }
  }

  /** The runtime and its transcript stay usable. */
  async stopGeneration(): Promise<void> {
    this.#stopAnswer()
    const { agent } = this.#instanceManager
    if (!agent) return
    logger.info('🔄 重新创建 Agent 实例...')
    // The saved history must be there before it can move along, and the next message waits for the new agent.
    this.#ready = this.#ready.then(() => this.#replaceAgent(agent))
    await this.#ready
  }

  #stopAnswer(): void {
    if (this.#isAnswering) this.#answer.abort()
    this.#isAnswering = false
    if (this.#messageHandler.isCurrentlyGenerating()) this.#messageHandler.stopGeneration()
  }

  /** Final. Neither the saved history nor its turn count is touched. */
  async destroy(): Promise<void> {
    this.#tools.endMcpTask()
    this.#messageHandler.markDestroyed()
    if (this.#isAnswering) logger.info('🛑 强制停止当前生成...')
    this.#stopAnswer()
    const { agent } = this.#instanceManager
    this.#instanceManager.agent = undefined
    if (agent) agent.state.messages = []
    logger.info(`✅ AgentRuntime 已销毁: ${this.runtimeConfig.sessionId}`)
  }

  isRuntimeDestroyed(): boolean {
    return this.#messageHandler.isDestroyed()
  }

  // ------------------------------------------------------------------------------------------ System prompt

  initializeSystemPrompt(): Promise<void> {
    return this.#systemPrompt.ensure()
  }

  async #buildSystemPrompt(): Promise<string> {
    await this.#ready
    return this.#initializer.initializeSystemPrompt(this.#getAgent())
  }

  #rebuildSystemPromptInBackground(): void {
    this.initializeSystemPrompt().catch((error) => {
      // The next message tries again and reports it.
      logger.warn('⚠️ 系统提示词初始化失败:', getErrorMessage(error))
    })
  }

  /** The next message builds a new prompt. */
  invalidateSystemPrompt(): void {
    this.#systemPrompt.invalidate()
  }

  async reloadSystemPrompt(): Promise<void> {
    logger.info(`🔄 重新加载系统提示词: ${this.runtimeConfig.sessionId}`)
    this.invalidateSystemPrompt()
    await this.initializeSystemPrompt()
    logger.info(`✅ 系统提示词已重新加载,长度: ${this.#systemPrompt.prompt.length}`)
  }

  /** The full prompt, also in fast mode. */
  getSystemPrompt(): string {
    return this.#systemPrompt.prompt
  }

  /** In force from the next message on. */
  setFastMode(enabled: boolean): void {
    if (enabled !== this.#fastMode) logger.info(`⚡ Fast 模式: ${enabled}`)
    this.#fastMode = enabled
  }

  isFastMode(): boolean {
    return this.#fastMode
  }

  buildFastModePrompt(): Promise<string> {
    return buildFastModePrompt(this.runtimeConfig.sessionId)
  }

  // ------------------------------------------------------------------------------------------ Transcript

  /** Keeps what follows the last user message: a scheduled task sees only its previous round. */
  async clearMessageHistory(): Promise<void> {
    await this.#ready
    const state = this.#instanceManager.agent?.state
    if (!state || state.messages.length === 0) return
    const lastRound = state.messages.findLastIndex(({ role }) => role === 'user')
    const kept = lastRound < 0 ? [] : state.messages.slice(lastRound)
    logger.info(`🗑️ 清理历史消息: ${state.messages.length} → ${kept.length} (保留上一轮上下文)`)
    state.messages = kept
  }

  cleanupOrphanedToolCalls(errorMessage?: string): ToolCleanupStats {
    return cleanupRuntimeToolMessages(this.#instanceManager.agent?.state.messages ?? [], errorMessage)
  }

  getSessionId(): string {
    return this.runtimeConfig.sessionId
  }

  /** Moves the runtime to another tab, whose history and tools it takes. */
  async setSessionId(sessionId: string): Promise<void> {
    if (sessionId === this.runtimeConfig.sessionId) return
    logger.info(`切换会话: ${this.runtimeConfig.sessionId} -> ${sessionId}`)
    this.#stopAnswer()
    // A message that comes meanwhile waits for the new tab's agent and prompt.
    this.invalidateSystemPrompt()
    this.#ready = this.#ready.then(() => this.#moveTo(sessionId))
    await this.#ready
    await this.initializeSystemPrompt()
  }

  async #moveTo(sessionId: string): Promise<void> {
    const oldAgent = this.#getAgent()
    this.runtimeConfig.sessionId = sessionId
    this.#tools.setSessionId(sessionId)
    this.#tools.setBuiltins(await this.#initializer.loadTools())
    this.#installAgent(await this.#initializer.recreateAgent(oldAgent, this.#tools.current, '', false))
    await this.#historyManager.loadHistoryToContext()
    logger.info(`Agent 已重新创建,工具数量: ${this.#tools.current.length}`)
  }

  // ------------------------------------------------------------------------------------------ Tools

  /** A task lasts for one message; its source decides which MCP tools there are. */
  beginMcpToolTask(source: McpInvocationSource, runId: string, restore?: McpToolTaskScope): McpToolTaskScope {
    return this.#tools.beginMcpTask(source, runId, restore)
  }

  endMcpToolTask(runId: string): void {
    this.#tools.endMcpTask(runId)
  }

  clearMcpToolTask(): void {
    this.#tools.endMcpTask()
  }

  getMcpToolTaskScope(): McpToolTaskScope | undefined {
    return this.#tools.getMcpTaskScope()
  }

  async reloadMcpTools(): Promise<void> {
    await this.#ready
    this.#tools.invalidateMcpView()
  }

  /** Runs a built-in tool outside any answer. */
  async executeDirectTool(
    toolName: string,
    args: unknown,
    signal?: AbortSignal,
  ): ReturnType<typeof executeDirectTool> {
    await this.#ready
    return executeDirectTool(this.#tools.originals, toolName, args, signal)
  }

  async getDirectToolSummaries(): Promise<ToolSummary[]> {
    await this.#ready
    return summarizeTools(this.#tools.originals)
  }

  async handleSkillManagerRequest(request: SkillManagerRequest): Promise<SkillManagerAnswer> {
    // The other parameters may hold a skill's keys.
    logger.info('📦 Skill Manager 请求:', { action: request.action, name: request.name })
    await this.#ready
    return runSkillManagerRequest(this.#tools.originals, request)
  }

  // ------------------------------------------------------------------------------------------ Model

  /** Only between two messages. The transcript stays. */
  updateModelConfig(modelConfigOverride: ModelConfig): void {
    const { agent } = this.#instanceManager
    if (!agent) {
      logger.warn('Agent 未初始化,无法热更新模型配置')
      return
    }
    Object.assign(this.runtimeConfig, updateRuntimeModelConfig({ config: this.config, modelConfigOverride }))
    const { model } = this.runtimeConfig
    agent.state.model = model
    this.invalidateSystemPrompt()
    this.#rebuildSystemPromptInBackground()
    logger.info(`✅ 模型热更新完成: ${model.id} (${model.api}), contextWindow=${model.contextWindow}`)
  }

  getModelId(): string {
    return this.runtimeConfig.model.id
  }

  getOriginalApiKey(): string {
    return this.config.apiKey
  }

  getBaseUrl(): string {
    return this.config.baseUrl
  }

  // ------------------------------------------------------------------------------------------ Progress and usage

  getAgentState(): {
    isStreaming: boolean
    messageCount: number
    toolCount: number
    tools: Pick<AgentTool, 'name' | 'label' | 'description'>[]
  } {
    const state = this.#instanceManager.agent?.state
    const tools = (state?.tools ?? []).map(({ name, label, description }) => ({ name, label, description }))
    return {
      isStreaming: state?.isStreaming ?? false,
      messageCount: state?.messages.length ?? 0,
      toolCount: tools.length,
      tools,
    }
  }

  setExecutionStepCallback(callback: (steps: ExecutionStep[]) => void): void {
    this.#messageHandler.setExecutionStepCallback(callback)
  }

  getExecutionSteps(): ExecutionStep[] {
    return this.#messageHandler.getExecutionSteps()
  }

  getCurrentStreamingContent(): string {
    return this.#messageHandler.getCurrentStreamingContent()
  }

  setTaskPlanCallback(callback: (plan: TaskPlan) => void): void {
    this.#stepTracker.setOnPlanUpdate(callback)
  }

  getCurrentTaskPlan(): TaskPlan | undefined {
    return this.#stepTracker.getCurrentPlan()
  }

  getTurnCount(): number {
    return this.#messageHandler.getTurnCount()
  }

  getAccumulatedInputTokens(): number {
    return this.#messageHandler.getAccumulatedInputTokens()
  }

  getAccumulatedApiInputTokens(): number {
    return this.#messageHandler.getAccumulatedApiInputTokens()
  }

  getAccumulatedApiOutputTokens(): number {
    return this.#messageHandler.getAccumulatedApiOutputTokens()
  }

  getAccumulatedApiTotalTokens(): number {
    return this.#messageHandler.getAccumulatedApiTotalTokens()
  }

  getAccumulatedCacheHitRate(): number | undefined {
    return this.#messageHandler.getAccumulatedCacheHitRate()
  }
}

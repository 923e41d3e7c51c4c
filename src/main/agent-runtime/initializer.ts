import { createAgentLoop } from '#main/agent-loop/agent-loop.ts'
import type { AgentLoop, AgentLoopOptions, AgentTool } from '#main/agent-loop/contract.ts'
import { setAgentSystemPrompt } from '#main/agent-loop/system-prompt.ts'
import { addWorkPrompt } from '#main/agent-runtime/prompt/work-prompt.ts'
import { createAfterToolCall, createBeforeToolCall } from '#main/agent-runtime/tools/tool-hooks.ts'
import { acceptToolCalls } from '#main/agent-runtime/transcript/accepted-calls.ts'
import { beginWithQuestion } from '#main/agent-runtime/transcript/first-question.ts'
import { keepInterruptedTexts } from '#main/agent-runtime/transcript/interrupted-answers.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { buildSystemPrompt } from '#main/prompts/system-prompt.ts'
import { ToolLoader } from '#main/tools/registry/tool-loader.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelConfig } from '#types/config.ts'
import type { RuntimeConfig, RuntimeToolHooks } from './contract.ts'
import { createStreamFn } from './guarded-stream.ts'
import {
  addProviderRouting,
  adjustResponsesPayload,
  dropShortThinking,
  type RequestPayload,
} from './request-payload.ts'
import { withDefaultSequentialExecution } from './tools/tool-guard.ts'

const logger = createLogger('AgentRuntime')
const payloadLogger = createLogger('onPayload')

const FALLBACK_SYSTEM_PROMPT = '你是 Korvane，一个运行在桌面的 AI 助手。'

/** Builds and rebuilds the agent of one tab, with its tools, its hooks and its system prompt. */
export class AgentInitializer {
  readonly #config: RuntimeConfig
  readonly #runtimeToolHooks: RuntimeToolHooks

  constructor(config: RuntimeConfig, runtimeToolHooks: RuntimeToolHooks = {}) {
    this.#config = config
    this.#runtimeToolHooks = runtimeToolHooks
  }

  /** The first build. The system prompt comes later, by `initializeSystemPrompt`. */
  async initialize(): Promise<{ agent: AgentLoop; tools: AgentTool[] }> {
    logger.info('🔄 开始异步初始化 Agent...')
    const tools = await this.loadTools()
    const agent = await this.#createAgent({ systemPrompt: '', tools, messages: [] })
    logger.info('✅ Agent 实例创建完成')
    return { agent, tools }
  }

  /** A new agent with the latest model, key and tab id. The old one must have been stopped. */
  async recreateAgent(
    oldAgent: AgentLoop | undefined,
    tools: AgentTool[],
    systemPrompt = '',
    preserveMessages = true,
  ): Promise<AgentLoop> {
    const messages = (preserveMessages && oldAgent?.state.messages) || []
    const agent = await this.#createAgent({ systemPrompt, tools, messages })
    logger.info('✅ Agent 实例已重新创建')
    return agent
  }

  #createAgent({
    tools,
    ...start
  }: Pick<AgentLoopOptions, 'systemPrompt' | 'tools' | 'messages'>): Promise<AgentLoop> {
    // An agent keeps the tab that it was built for.
    const { sessionId, workspaceDir, model } = this.#config
    const tab = { sessionId, workspaceDir }
    const { beforeToolCall, prepareNextTurnWithContext } = this.#runtimeToolHooks
    return createAgentLoop({
      ...start,
      tools: withDefaultSequentialExecution(tools),
      model,
      sessionId,
      getApiKey: async () => this.#config.apiKey,
      streamFunction: createStreamFn(),
      transformContext: this.createTransformContext(),
      beforeToolCall: createBeforeToolCall(tab, beforeToolCall),
      afterToolCall: createAfterToolCall(tab),
      prepareNextTurnWithContext,
      onPayload: this.createPayloadHandler(),
    })
  }

  async loadTools(): Promise<AgentTool[]> {
    const getCurrentModelConfig = (): ModelConfig => {
      const { model, apiKey, providerType } = this.#config
      const { provider, baseUrl, id, api, contextWindow, maxTokens } = model
      return {
        providerType,
        providerId: provider,
        providerName: provider,
        baseUrl,
        modelId: id,
        apiType: api,
        apiKey,
        contextWindow,
        maxTokens,
      }
    }
    const { workspaceDir, sessionId } = this.#config
    const loader = new ToolLoader(workspaceDir, sessionId, getCurrentModelConfig)
    return withDefaultSequentialExecution(await loader.loadAllTools(SystemConfigStore.getInstance()))
  }

  /** Builds the tab's system prompt and writes it into the agent. Never fails: a short prompt stands in. */
  async initializeSystemPrompt(agent: AgentLoop): Promise<string> {
    let prompt: string
    try {
      prompt = await buildSystemPrompt(this.#config.sessionId)
    } catch (error) {
      logger.error('❌ 系统提示词初始化失败:', error)
      prompt = FALLBACK_SYSTEM_PROMPT
    }
    setAgentSystemPrompt(agent, prompt)
    return prompt
  }

  createTransformContext(): NonNullable<AgentLoopOptions['transformContext']> {
    const { sessionId } = this.#config
    return async (messages) => {
      const accepted = acceptToolCalls(keepInterruptedTexts(beginWithQuestion(messages)), this.#config.model)
      try {
        return addWorkPrompt(accepted, sessionId)
      } catch {
        return accepted
      }
    }
  }

  createPayloadHandler(): NonNullable<AgentLoopOptions['onPayload']> {
    return (payload, model) => {
      const request = payload as RequestPayload
      let isChanged = false
      try {
        if (model.api === 'openai-responses') {
          isChanged = true
          adjustResponsesPayload(request, model)
        }
        if (model.api === 'anthropic-messages') isChanged = dropShortThinking(request)
        const { providerType, sessionId } = this.#config
        payloadLogger.info(`🔍 effectiveProviderType=${providerType || '(空)'}, sessionId=${sessionId}`)
        if (providerType === 'korvane') isChanged = addProviderRouting(request) || isChanged
      } catch (error) {
        logger.warn('请求参数调整失败:', error)
      }
      return isChanged ? request : undefined
    }
  }
}

/*
 * Lets an agent put a separate question to a model, with a long content split into chunks.
 * `execute` checks the prompt, picks the configuration, makes sure it is complete and hands both
 * to `chat`. That asks the model about one chunk after another, reports the joined answers after
 * each, and returns them all at the end. Errors on this path become a result that says so, not a
 * rejection.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { ToolPlugin, ToolPluginOptions } from '#main/tools/registry/tool-interface.ts'
import { callAI } from '#main/utils/ai-client/ai-client.ts'
import { getSafeErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelApiType, ModelConfig } from '#types/config.ts'
import { TOOL_NAMES } from '#types/tool-names.ts'
import { splitTextIntoChunks } from './text-chunks.ts'

const logger = createLogger('Chat Tool')

const DEFAULT_CONTEXT_WINDOW = 32_000
/**
 * The rest of the window is left for the prompt, the system prompt and the answer.
 */
const CONTENT_SHARE = 0.4
const CHARACTERS_PER_TOKEN = 2

/**
 * `satisfies` checks the names against the type, while the wider `string` lets the list be
 * searched for whatever a stored configuration holds.
 */
const API_TYPES: readonly string[] = [
  'openai-completions',
  'openai-responses',
  'google-generative-ai',
  'anthropic-messages',
] satisfies ModelApiType[]

type ChatParams = {
  prompt: string
  content?: string
  systemPrompt?: string
  /** In UTF-16 units. */
  maxChunkSize?: number
}

export const ChatToolSchema = {
  type: 'object',
  required: ['prompt'],
  properties: {
    prompt: { type: 'string', description: '用户提示词或问题' },
    content: { type: 'string', description: '需要处理的内容' },
    systemPrompt: { type: 'string', description: '系统提示词' },
    maxChunkSize: { type: 'number', description: '分段大小，默认根据模型 contextWindow 动态计算' },
  },
}

export const chatToolPlugin: ToolPlugin = {
  metadata: {
    id: 'chat',
    name: 'AI 对话',
    version: '1.0.0',
    description: '调用 AI 模型进行对话，支持流式输出和长文本分段',
    author: 'Korvane',
    category: 'ai',
    tags: ['chat', 'ai', 'conversation'],
    requiresConfig: true,
  },
  create({ configStore, sessionId, getCurrentModelConfig }) {
    // Fails when the tool is made, not at its first call.
    if (!configStore) throw new Error('chatToolPlugin 需要 configStore')
    return createChatTool(configStore, sessionId, getCurrentModelConfig)
  },
}

/** Gives the agent's model a job of its own, outside the conversation. A long text is worked through piece by piece. */
export function createChatTool(
  configStore: SystemConfigStore,
  sessionId: string,
  getCurrentModelConfig?: ToolPluginOptions['getCurrentModelConfig'],
): AgentTool<ChatParams> {
  return {
    name: TOOL_NAMES.CHAT,
    label: 'AI Chat',
    description: '调用 AI 模型进行对话、翻译、总结、改写等任务。支持长文本自动分段处理和流式输出',
    parameters: ChatToolSchema,
    // The configuration is read anew for every call, so a change of model counts from the next
    // call on, while a running one keeps its model for all chunks. If a later chunk fails, the
    // answers to the earlier ones aren't part of the result.
    async execute(_toolCallId, params, signal, onUpdate) {
      try {
        if (!params.prompt?.trim()) throw new Error('缺少参数: prompt')
        const config = getEffectiveChatModelConfig(configStore, sessionId, getCurrentModelConfig)
        return await chat(params, requireCompleteConfig(config), { sessionId, signal }, onUpdate)
      } catch (error) {
        const message = getSafeErrorMessage(error)
        logger.error('❌ 失败:', message)
        const text = `❌ Chat 失败: ${message}`
        return { content: [{ type: 'text', text }], details: { success: false, error: message } }
      }
    },
  }
}

/** The model that the tab works with at the moment. */
export function getEffectiveChatModelConfig(
  configStore: SystemConfigStore,
  sessionId: string,
  getCurrentModelConfig?: ToolPluginOptions['getCurrentModelConfig'],
): ModelConfig | null {
  // The agent's own model goes first, then the profile chosen for the tab, then the general
  // configuration. An empty `sessionId` skips the middle step.
  const current = getCurrentModelConfig?.()
  if (current) return current
  const selected = sessionId && configStore.getTabConfig(sessionId)?.selectedModelConfigId
  return (sessionId && configStore.getModelConfigProfile(selected)) || configStore.getModelConfig()
}

function requireCompleteConfig(config: ModelConfig | null): ModelConfig {
  if (!config?.modelId || !config.apiKey || !config.baseUrl) {
    throw new Error('当前 Agent 模型配置不完整，请检查模型 ID、API Key 和 API 地址')
  }
  if (!API_TYPES.includes(config.apiType)) {
    throw new Error(`当前 Agent 模型 API 类型不受 chat 工具支持: ${config.apiType || '(未配置)'}`)
  }
  return config
}

async function chat(
  { prompt, content = '', systemPrompt, maxChunkSize }: ChatParams,
  { modelId: model, apiKey, baseUrl, apiType, contextWindow }: ModelConfig,
  { sessionId, signal }: { sessionId: string; signal?: AbortSignal },
  onUpdate?: (partialResult: ToolResult) => void,
): Promise<ToolResult> {
  // A size of 0 counts as not given. Even an empty content has to yield one chunk, or the loop
  // below would ask nothing.
  const chunks = splitTextIntoChunks(content, maxChunkSize || calculateMaxChunkSize(contextWindow))
  const answers: string[] = []
  // Reads `answers` at the moment of the call, so each update holds the whole text so far and not
  // just the newest piece.
  const describe = (progress: object): ToolResult => {
    const text = answers.join('\n\n')
    const details = { success: true, chunks: chunks.length, totalLength: text.length, ...progress }
    return { content: [{ type: 'text', text }], details }
  }
  for (const [index, chunk] of chunks.entries()) {
    // Stops between two chunks. During a request, the signal passed to `callAI` has to do it.
    if (signal?.aborted) throw new DOMException('Chat 操作被取消', 'AbortError')
    // `false` for a single chunk, which the filter below drops together with an empty content.
    const part =
      chunks.length > 1 && `[这是第 ${index + 1}/${chunks.length} 部分，请处理这部分内容，保持格式和风格一致]`
    const question = [prompt, part, chunk].filter(Boolean).join('\n\n')
    // Every chunk is a conversation of its own: the model sees neither the earlier chunks nor its
    // answers to them, hence the note about the part. Waiting for each answer keeps them in the
    // order of the text.
    const answer = await callAI(
      [
        ...(systemPrompt ? [{ role: 'system' as const, content: systemPrompt }] : []),
        { role: 'user', content: question },
      ],
      // All of it, so that no other configuration fills a gap.
      { model, apiKey, baseUrl, apiType, sessionId, signal },
    )
    answers.push(answer.content)
    onUpdate?.(describe({ currentChunk: index + 1, streaming: true }))
  }
  return describe({ streaming: false })
}

function calculateMaxChunkSize(contextWindow?: number): number {
  // A window of 10,000 tokens gives 4,000 tokens for the content and so 8,000 characters. A
  // missing window or one of 0 counts as 32,000, which gives 25,600.
  return Math.floor((contextWindow || DEFAULT_CONTEXT_WINDOW) * CONTENT_SHARE) * CHARACTERS_PER_TOKEN
}

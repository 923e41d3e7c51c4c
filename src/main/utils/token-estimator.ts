/*
 * Estimates how many tokens messages take and sets the sum against the model's context window.
 * Text length is the base: messages are split into parts, each part is turned into a number, and
 * the numbers are added up. The window comes from the stored configuration if that names the same
 * model, else from the catalogue. Nothing is cached here, so a changed configuration counts from
 * the next call on.
 */
import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { getContextWindowFromModelId } from '#shared/model-catalogue/model-info-fetcher.ts'
import { safeJsonStringify } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { countWideCharacters } from '#shared/utils/wide-characters.ts'

// Quick estimates that size requests. Billing and the usage counters don't use them.

const logger = createLogger('Token Estimator')

export const LOCAL_IMAGE_TOKEN_ESTIMATE = 2000
/** Assumed where no model is named. */
export const DEFAULT_CONTEXT_WINDOW = 32_000
/**
 * Stands in when a call's arguments yield no text, so that such a call doesn't count as free.
 */
const UNREADABLE_TOOL_CALL_TOKENS = 32
const SYSTEM_MESSAGE_TOKENS = 64

export interface ContextStats {
  totalTokens: number
  contextWindow: number
  /** The share of the window that is used. */
  usageRatio: number
  usagePercent: number
  remainingTokens: number
  messageCount: number
}

/**
 * Wide characters count 1.5 each and other UTF-16 units a quarter. Rounding up happens once per
 * text, so any text that isn't empty costs at least 1, and many short parts add up to slightly
 * more than the same text in one piece.
 */
export function estimateTextTokens(text: string | undefined): number {
  if (!text) return 0
  const wide = countWideCharacters(text)
  return Math.ceil(wide * 1.5 + (text.length - wide) / 4)
}

export function estimateTokens(message: TranscriptMessage | undefined): number {
  if (!message) return 0
  // The system prompt is counted apart, with the tools.
  if (message.role === 'system') return SYSTEM_MESSAGE_TOKENS
  const { role, content } = message
  // A plain string counts for the user role alone. For other roles, content that isn't an array
  // adds 0.
  if (role === 'user' && typeof content === 'string') return estimateTextTokens(content)
  return Array.isArray(content) ? content.reduce((sum, part) => sum + estimatePartTokens(part), 0) : 0
}

type MessagePart = Exclude<Exclude<TranscriptMessage, { role: 'system' }>['content'], string>[number]

function estimatePartTokens(part: MessagePart): number {
  switch (part.type) {
    case 'text':
      return estimateTextTokens(part.text)
    case 'thinking':
      return estimateTextTokens(part.thinking)
    // A flat amount whatever the size of the data; measuring the encoded string as text would
    // swamp the sum.
    case 'image':
      return LOCAL_IMAGE_TOKEN_ESTIMATE
    // Missing arguments are measured as `{}`, two characters and so 1 token. An empty string is
    // estimated at 0, which `||` turns into 32.
    case 'toolCall':
      return (
        estimateTextTokens(safeJsonStringify(part.arguments ?? {}, false, '')) || UNREADABLE_TOOL_CALL_TOKENS
      )
    default:
      return 0
  }
}

export function estimateMessagesTokens(messages: readonly TranscriptMessage[] = []): number {
  return messages.reduce((sum, message) => sum + estimateTokens(message), 0)
}

/** The window that the user configured for the model, else the model's usual one. */
export function getContextWindowTokens(modelId: string): number {
  if (!modelId) return DEFAULT_CONTEXT_WINDOW
  try {
    const config = SystemConfigStore.getInstance().getModelConfig()
    // Both must hold: the same model id, and a window that is neither missing nor 0. Otherwise the
    // catalogue answers, as it does after a failed read.
    if (config?.modelId === modelId && config.contextWindow) {
      logger.info('使用数据库中的上下文窗口:', config.contextWindow)
      return config.contextWindow
    }
  } catch (error) {
    logger.warn('从数据库读取上下文窗口失败:', error)
  }
  return getContextWindowFromModelId(modelId)
}

/** The share of the model's window that the messages alone fill. */
export function calculateContextUsage(messages: readonly TranscriptMessage[], modelId: string): number {
  return estimateMessagesTokens(messages) / getContextWindowTokens(modelId)
}

export function isContextNearLimit(
  messages: readonly TranscriptMessage[],
  modelId: string,
  threshold = 0.7,
): boolean {
  return calculateContextUsage(messages, modelId) >= threshold
}

/**
 * The window is read once, so that the figures agree with each other. The ratio may pass 1 while
 * the rest stops at 0: 1205 tokens in a window of 1000 give 1.205, 121 percent and 0 remaining.
 */
export function getContextStats(messages: readonly TranscriptMessage[], modelId: string): ContextStats {
  const totalTokens = estimateMessagesTokens(messages)
  const contextWindow = getContextWindowTokens(modelId)
  const usageRatio = totalTokens / contextWindow
  return {
    totalTokens,
    contextWindow,
    usageRatio,
    usagePercent: Math.round(usageRatio * 100),
    remainingTokens: Math.max(0, contextWindow - totalTokens),
    messageCount: messages.length,
  }
}

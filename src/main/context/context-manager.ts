/*
 * Decides before a model run whether a transcript is too large for the context window and, if so,
 * returns a smaller list with figures on what was saved. The size of messages, system prompt and
 * tools is compared with the window less a reserve. Above the trigger, old history is cut first,
 * and tool results are shortened only if the rest still exceeds a target. Every outcome passes
 * through the same description step, so the statistics have one shape even when nothing changed.
 * The advice functions stand apart: they measure messages against the model's window and change
 * nothing.
 */
import type { AgentTool, TranscriptMessage } from '#main/agent-loop/contract.ts'
import {
  calculateContextUsage,
  estimateMessagesTokens,
  estimateTextTokens,
  getContextWindowTokens,
  isContextNearLimit,
} from '#main/utils/token-estimator.ts'
import { safeJsonStringify } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { pruneHistoryForContextShare } from './history-pruner.ts'
import {
  DEFAULT_PRUNING_SETTINGS,
  type PruningSettings,
  pruneToolResults,
  type ToolResultPruneStats,
} from './tool-result-pruner.ts'
import { findCurrentRoundStart } from './transcript.ts'

const logger = createLogger('Context Manager')

export interface CompactionSettings {
  /** The share of the room left by the current round that older history may fill. */
  maxHistoryShare: number
  /** Taken off the model's context window before anything is measured. */
  reserveTokens: number
}

export interface ContextSettings {
  enabled: boolean
  /**
   * Two of its ratios also steer the whole compression: `softTrimRatio` is the usage that must be
   * exceeded to start it, `hardClearRatio` the usage it aims for.
   */
  pruning: PruningSettings
  compaction: CompactionSettings
}

/**
 * `Readonly` covers only the outer fields, and the nested objects are shared by all callers.
 * Merging therefore copies them instead of writing to them.
 */
export const DEFAULT_CONTEXT_SETTINGS: Readonly<ContextSettings> = {
  enabled: true,
  pruning: DEFAULT_PRUNING_SETTINGS,
  compaction: { maxHistoryShare: 0.5, reserveTokens: 2000 },
}

/** What is left out keeps its default. */
export interface ContextSettingsOverrides {
  enabled?: boolean
  pruning?: Partial<PruningSettings>
  compaction?: Partial<CompactionSettings>
}

export interface ContextRequest {
  messages: TranscriptMessage[]
  modelId: string
  /** Without one, the window is that of the model id. */
  contextWindow?: number
  systemPrompt: string
  tools: readonly ToolDescription[]
  settings?: ContextSettingsOverrides
}

/**
 * Fields may be missing because the tools serve only for the estimate of their size here.
 */
type ToolDescription = Partial<Pick<AgentTool, 'name' | 'label' | 'description' | 'parameters'>>

/** Token figures hold the system prompt and the tools too; ratios are shares of `contextWindow`. */
export interface ContextCompressionStats {
  messagesBefore: number
  messagesAfter: number
  tokensBefore: number
  tokensAfter: number
  usageRatioBefore: number
  usageRatioAfter: number
  toolResultsPruned: Pick<ToolResultPruneStats, 'softTrimmed' | 'hardCleared' | 'tokensSaved'>
  historyPruned: { droppedMessages: number; droppedTokens: number }
  totalTokensSaved: number
  /** The model's window less the reserve. */
  contextWindow: number
}

export interface ContextResult {
  /** The list to send. */
  messages: TranscriptMessage[]
  stats: ContextCompressionStats
  /**
   * True only when messages were dropped or shortened tool results saved tokens. An attempt that
   * found nothing to cut gives false.
   */
  compressed: boolean
}

/** What is sent, how much that is with the system prompt and the tools, and what was saved for it. */
interface Compression {
  messages: TranscriptMessage[]
  tokens: number
  historyPruned: ContextCompressionStats['historyPruned']
  toolResultsPruned: ContextCompressionStats['toolResultsPruned']
}

/**
 * Fits a transcript into the model's context window for one run: drops the oldest history, then shortens tool
 * results. The given messages stay as they are. A large current round may still exceed the target.
 */
export function manageContext(request: ContextRequest): ContextResult {
  const settings = mergeSettings(request.settings)
  const { softTrimRatio, hardClearRatio } = settings.pruning
  const reserveTokens = Math.max(0, settings.compaction.reserveTokens)
  // `||` and not `??`, so that a window of 0 also falls back to the model id.
  const modelWindow = request.contextWindow || getContextWindowTokens(request.modelId)
  // The lower bound of 1 keeps the ratios finite and positive: 128,000 less 2000 gives 126,000,
  // but 1000 less 2000 gives 1.
  const contextWindow = Math.max(1, modelWindow - reserveTokens)
  const fixedTokens = estimateFixedOverhead(request.systemPrompt, request.tools)
  const messagesTokens = estimateMessagesTokens(request.messages)
  const before: Compression = {
    messages: request.messages,
    tokens: fixedTokens + messagesTokens,
    historyPruned: { droppedMessages: 0, droppedTokens: 0 },
    toolResultsPruned: { softTrimmed: 0, hardCleared: 0, tokensSaved: 0 },
  }
  // Passing `before` twice yields full statistics with no savings, and the caller gets its own
  // message list back.
  if (!settings.enabled) return describeCompression(before, before, contextWindow)

  const usageRatio = before.tokens / contextWindow
  const usage = formatPercent(usageRatio, 1)
  const trigger = formatPercent(softTrimRatio)
  const shares = `固定开销: ${fixedTokens} tokens, 消息: ${messagesTokens} tokens, 预留: ${reserveTokens} tokens`
  // Usage equal to the trigger is still left alone: with the defaults, 100,800 of 126,000 tokens
  // passes and 100,801 doesn't.
  if (usageRatio <= softTrimRatio) {
    logger.info(`使用率 ${usage} <= ${trigger}，无需压缩 (${shares})`)
    return describeCompression(before, before, contextWindow)
  }

  const target = formatPercent(hardClearRatio)
  logger.info(`🔄 开始上下文压缩，使用率: ${usage} (触发线: ${trigger}, 目标线: ${target}, ${shares})`)
  const after = compress(before, settings, fixedTokens, contextWindow)
  const result = describeCompression(before, after, contextWindow)
  const { messagesBefore, messagesAfter, usageRatioAfter } = result.stats
  logger.info(
    `✅ 压缩完成: ${messagesBefore} → ${messagesAfter} 条消息, ${before.tokens} → ${after.tokens} tokens (${usage} → ${formatPercent(usageRatioAfter, 1)})`,
  )
  return result
}

/**
 * Merges one level down, so that overriding a single ratio leaves its neighbours at their
 * defaults. `??` lets an explicit `false` switch compression off.
 */
function mergeSettings(overrides: ContextSettingsOverrides = {}): ContextSettings {
  const { enabled, pruning, compaction } = DEFAULT_CONTEXT_SETTINGS
  return {
    enabled: overrides.enabled ?? enabled,
    pruning: { ...pruning, ...overrides.pruning },
    compaction: { ...compaction, ...overrides.compaction },
  }
}

/** What every request costs besides its messages. */
function estimateFixedOverhead(systemPrompt: string, tools: readonly ToolDescription[]): number {
  const toolTexts = tools.map(
    ({ name = '', label = '', description = '', parameters = {} }) =>
      `${name} ${label} ${description} ${safeJsonStringify(parameters)}`,
  )
  // Joining the tools first makes the estimate round up once for all of them instead of once for
  // each.
  return estimateTextTokens(systemPrompt) + estimateTextTokens(toolTexts.join(''))
}

function describeCompression(before: Compression, after: Compression, contextWindow: number): ContextResult {
  const { messages, historyPruned, toolResultsPruned } = after
  return {
    messages,
    stats: {
      messagesBefore: before.messages.length,
      messagesAfter: messages.length,
      tokensBefore: before.tokens,
      tokensAfter: after.tokens,
      usageRatioBefore: before.tokens / contextWindow,
      usageRatioAfter: after.tokens / contextWindow,
      toolResultsPruned,
      historyPruned,
      totalTokensSaved: before.tokens - after.tokens,
      contextWindow,
    },
    compressed: historyPruned.droppedMessages > 0 || toolResultsPruned.tokensSaved > 0,
  }
}

function compress(
  before: Compression,
  { pruning, compaction }: ContextSettings,
  fixedTokens: number,
  contextWindow: number,
): Compression {
  const targetTokens = Math.floor(contextWindow * pruning.hardClearRatio)
  // Matters when the settings put the target above the trigger: starting at 0.1 and aiming for
  // 0.5, a transcript at 23 % needs no cut.
  if (before.tokens <= targetTokens) return before

  logger.info('📦 超过目标线，优先裁剪当前轮之前的最旧历史消息...')
  // The target holds for the whole request, so the fixed tokens come off before the rest is shared
  // among messages. If they exceed the target, the figure is negative and is raised to 1 further
  // on.
  const { messages, ...historyPruned } = pruneHistoricalPrefix(
    before.messages,
    targetTokens - fixedTokens,
    compaction.maxHistoryShare,
  )
  const { droppedMessages, droppedTokens } = historyPruned
  if (droppedMessages > 0) {
    logger.info(`🗑️ 历史消息裁剪: 丢弃=${droppedMessages} 条消息, 节省=${droppedTokens} tokens`)
  }
  // Counted afresh because the pruner may also strip tool calls from messages that stay.
  const tokens = fixedTokens + estimateMessagesTokens(messages)
  if (tokens <= targetTokens) return { ...before, messages, tokens, historyPruned }

  logger.info('✂️ 历史裁剪后仍超过目标线，再压缩 toolResult...')
  // Works on the list that is already cut, so no effort goes into results that were dropped with
  // the history.
  const pruned = pruneToolResults(messages, pruning, fixedTokens, contextWindow)
  const { softTrimmed, hardCleared, tokensSaved } = pruned.stats
  if (tokensSaved > 0) {
    logger.info(`✂️ 工具结果压缩: 结构化=${softTrimmed}, 历史占位=${hardCleared}, 节省=${tokensSaved} tokens`)
  }
  return {
    messages: pruned.messages,
    tokens: tokens - tokensSaved,
    historyPruned,
    toolResultsPruned: { softTrimmed, hardCleared, tokensSaved },
  }
}

/** The leading system message and the current round always stay. */
function pruneHistoricalPrefix(
  messages: TranscriptMessage[],
  maxMessagesTokens: number,
  maxHistoryShare: number,
): Pick<Compression, 'messages'> & Compression['historyPruned'] {
  const historyStart = messages[0]?.role === 'system' ? 1 : 0
  const currentRoundStart = findCurrentRoundStart(messages)
  // Nothing precedes the round, so there is nothing to cut. Going on would also send a leading
  // system message twice, once from the slice before the history and once as part of the round.
  if (currentRoundStart === 0) return { messages, droppedMessages: 0, droppedTokens: 0 }

  const currentRound = messages.slice(currentRoundStart)
  // History gets a share of what the round leaves. With 55,000 tokens for messages and a round of
  // 15,000, 40,000 remain; a share of 0.5 makes 20,000, which the pruner's margin of 1.2 raises to
  // 24,000. A round larger than the room leaves 1, so that the budget never turns negative.
  const history = pruneHistoryForContextShare({
    messages: messages.slice(historyStart, currentRoundStart),
    maxContextTokens: Math.max(1, maxMessagesTokens - estimateMessagesTokens(currentRound)),
    maxHistoryShare,
  })
  return {
    messages: [...messages.slice(0, historyStart), ...history.messages, ...currentRound],
    droppedMessages: history.droppedMessages,
    droppedTokens: history.droppedTokens,
  }
}

/** Whether the messages alone fill that share of the model's window. */
export function shouldCompress(
  messages: readonly TranscriptMessage[],
  modelId: string,
  threshold = DEFAULT_PRUNING_SETTINGS.softTrimRatio,
): boolean {
  // A threshold that is just reached counts, unlike in `getCompressionAdvice`: 25,600 of 32,000
  // tokens gives true here and `none` there.
  return isContextNearLimit(messages, modelId, threshold)
}

export interface CompressionAdvice {
  shouldCompress: boolean
  reason: string
  usagePercent: number
  action: 'none' | 'prune_history'
}

/**
 * Covers neither the system prompt, the tools nor the reserve, so `manageContext` may already
 * compress a transcript for which this advises nothing.
 */
export function getCompressionAdvice(
  messages: readonly TranscriptMessage[],
  modelId: string,
): CompressionAdvice {
  const usage = calculateContextUsage(messages, modelId)
  const usagePercent = Math.round(usage * 100)
  // Compares the unrounded usage: 80.4 % is shown as 80 and still leads to pruning. The other
  // reason text spells out 80 %, so it has to change along with the default ratio.
  return usage > DEFAULT_PRUNING_SETTINGS.softTrimRatio
    ? {
        shouldCompress: true,
        reason: `上下文使用率 ${usagePercent}%，将优先临时裁剪旧历史，必要时再压缩工具结果`,
        usagePercent,
        action: 'prune_history',
      }
    : {
        shouldCompress: false,
        reason: `上下文使用率 ${usagePercent}% <= 80%，无需压缩`,
        usagePercent,
        action: 'none',
      }
}

function formatPercent(ratio: number, decimals = 0): string {
  return `${(ratio * 100).toFixed(decimals)}%`
}

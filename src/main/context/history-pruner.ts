import type { AssistantMessage, ToolResultMessage, TranscriptMessage } from '#main/agent-loop/contract.ts'
import {
  DEFAULT_PARTS,
  getLastMessagesByTokens,
  normalizePartCount,
  splitMessagesByTokenShare,
} from '#main/utils/message-chunker.ts'
import { estimateMessagesTokens, estimateTokens } from '#main/utils/token-estimator.ts'
import { getCallId } from './transcript.ts'

// Ways to drop old messages. Each leaves only whole pairs of tool calls and results: model services refuse others.

/** Gives the history budget a fifth more, since whole chunks are dropped at a time. */
const SAFETY_MARGIN = 1.2

export interface HistoryPruneResult {
  messages: TranscriptMessage[]
  /** Without those that were removed for a broken pair. */
  droppedMessagesList: TranscriptMessage[]
  droppedChunks: number
  droppedMessages: number
  droppedTokens: number
  keptTokens: number
  budgetTokens: number
}

export interface HistoryShare {
  messages: readonly TranscriptMessage[]
  maxContextTokens: number
  /** The share of `maxContextTokens` that the history may fill. */
  maxHistoryShare?: number
  /** In how many chunks the history is split to drop the oldest. */
  parts?: number
}

/**
 * Drops the oldest chunk until the history fits its share. What is kept then begins with a user message: some model
 * services refuse any other beginning.
 */
export function pruneHistoryForContextShare({
  messages,
  maxContextTokens,
  maxHistoryShare = 0.5,
  parts = DEFAULT_PARTS,
}: HistoryShare): HistoryPruneResult {
  const budgetTokens = Math.max(1, Math.floor(maxContextTokens * maxHistoryShare * SAFETY_MARGIN))
  const partCount = normalizePartCount(parts, messages.length)
  let kept = [...messages]
  let droppedChunks = 0
  while (estimateMessagesTokens(kept) > budgetTokens) {
    const chunks = splitMessagesByTokenShare(kept, partCount)
    if (chunks.length < 2) break
    kept = chunks.slice(1).flat()
    droppedChunks += 1
  }
  if (droppedChunks > 0) {
    const start = kept.findIndex((message) => message.role === 'user')
    kept = start === -1 ? [] : kept.slice(start)
  }
  const dropped = messages.slice(0, messages.length - kept.length)
  return { ...finishPruning(kept, dropped, budgetTokens), droppedChunks }
}

/** Keeps the newest messages. */
export function pruneOldestMessages(
  messages: readonly TranscriptMessage[],
  keepCount: number,
): HistoryPruneResult {
  if (keepCount < messages.length) {
    return finishPruning(messages.slice(-keepCount), messages.slice(0, -keepCount), 0)
  }
  return {
    messages: [...messages],
    droppedMessagesList: [],
    droppedChunks: 0,
    droppedMessages: 0,
    droppedTokens: 0,
    keptTokens: estimateMessagesTokens(messages),
    budgetTokens: 0,
  }
}

/** Keeps the newest messages that fit; the very newest one also when it doesn't. */
export function pruneByTokenLimit(
  messages: readonly TranscriptMessage[],
  maxTokens: number,
): HistoryPruneResult {
  const kept = getLastMessagesByTokens(messages, maxTokens)
  const result = finishPruning(kept, messages.slice(0, messages.length - kept.length), maxTokens)
  return kept.length === 0 ? { ...result, droppedChunks: 1 } : result
}

/** Keeps the first request and the newest messages, and of the others what still fits, newest first. */
export function smartPrune(
  messages: readonly TranscriptMessage[],
  maxTokens: number,
  protectCount = 10,
): HistoryPruneResult {
  const firstRequest = messages.findIndex((message) => message.role === 'user')
  const isProtected = (position: number) =>
    position === firstRequest || position >= messages.length - protectCount
  let tokens = estimateMessagesTokens(messages.filter((_message, position) => isProtected(position)))
  if (tokens > maxTokens) return pruneByTokenLimit(messages, maxTokens)

  const keptPositions = new Set<number>()
  for (let position = messages.length - 1; position >= 0; position -= 1) {
    const addedTokens = isProtected(position) ? 0 : estimateTokens(messages[position])
    if (tokens + addedTokens > maxTokens) continue
    tokens += addedTokens
    keptPositions.add(position)
  }
  return finishPruning(
    messages.filter((_message, position) => keptPositions.has(position)),
    messages.filter((_message, position) => !keptPositions.has(position)),
    maxTokens,
  )
}

function finishPruning(
  kept: readonly TranscriptMessage[],
  dropped: TranscriptMessage[],
  budgetTokens: number,
): HistoryPruneResult {
  const messages = repairToolCallPairs(kept)
  const keptTokens = estimateMessagesTokens(messages)
  const droppedMessages = dropped.length + kept.length - messages.length
  return {
    messages,
    droppedMessagesList: dropped,
    droppedChunks: droppedMessages > 0 ? 1 : 0,
    droppedMessages,
    droppedTokens: estimateMessagesTokens(dropped) + estimateMessagesTokens(kept) - keptTokens,
    keptTokens,
    budgetTokens,
  }
}

/**
 * Removes tool calls without a result, results without an earlier call, and the answers that are empty then. Calls
 * and results that stay carry the call id alone.
 */
export function repairToolCallPairs(messages: readonly TranscriptMessage[]): TranscriptMessage[] {
  const answeredIds = new Set(
    messages.map((message) => (message.role === 'toolResult' ? getCallId(message.toolCallId) : undefined)),
  )
  const calledIds = new Set<string>()
  return messages.flatMap((message): TranscriptMessage[] => {
    if (message.role === 'assistant' && Array.isArray(message.content)) {
      return repairAnswer(message, answeredIds, calledIds)
    }
    if (message.role === 'toolResult') return repairToolResult(message, calledIds)
    return [message]
  })
}

/** Notes the calls that stay in `calledIds`. */
function repairAnswer(
  message: AssistantMessage,
  answeredIds: ReadonlySet<string | undefined>,
  calledIds: Set<string>,
): AssistantMessage[] {
  const content = message.content.flatMap((part): AssistantMessage['content'] => {
    if (part.type !== 'toolCall') return [part]
    const id = getCallId(part.id)
    if (id === undefined || !answeredIds.has(id)) return []
    calledIds.add(id)
    return [id === part.id ? part : { ...part, id }]
  })
  if (content.every((part) => part.type === 'text' && !part.text?.trim())) return []
  const isWhole = message.content.every((part, position) => part === content[position])
  return [isWhole ? message : { ...message, content }]
}

function repairToolResult(message: ToolResultMessage, calledIds: ReadonlySet<string>): ToolResultMessage[] {
  const toolCallId = getCallId(message.toolCallId)
  if (toolCallId === undefined || !calledIds.has(toolCallId)) return []
  return [toolCallId === message.toolCallId ? message : { ...message, toolCallId }]
}

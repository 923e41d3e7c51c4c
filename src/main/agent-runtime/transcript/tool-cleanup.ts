import type { AssistantMessage, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { isResponsesContextError } from '#main/agent-runtime/model-errors.ts'
import { getCallId } from '#main/context/transcript.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { isInterrupted } from './interrupted-answers.ts'

const logger = createLogger('AgentRuntime')

export interface ToolCleanupStats {
  removedAssistants: number
  removedToolCallBlocks: number
  removedOrphanToolResults: number
  normalizedToolCallIds: number
  /** References to items that only the service held. */
  removedResponsesItemRefs: number
}

/**
 * Repairs, in place, a transcript that a model service refuses for its tool calls, before it is sent again. Only
 * removes and shortens: a result made up for a call could clash with one that is there.
 */
export function cleanupRuntimeToolMessages(messages: TranscriptMessage[], error = ''): ToolCleanupStats {
  const stats: ToolCleanupStats = {
    removedAssistants: 0,
    removedToolCallBlocks: 0,
    removedOrphanToolResults: 0,
    normalizedToolCallIds: 0,
    removedResponsesItemRefs: 0,
  }
  if (!messages.some(isUserMessage)) return stats

  normalizeIds(messages, isResponsesContextError(error), stats)
  const namedCallId = findNamedCallId(error)
  if (namedCallId) removeCall(messages, namedCallId, stats)
  repairCurrentRound(messages, stats)
  // An error that names a call shows that the service can't pair something anywhere in the transcript.
  removeOrphanResults(messages, namedCallId ? 0 : messages.findLastIndex(isUserMessage), stats)

  if (Object.values(stats).some((count) => count > 0)) {
    logger.info('🧹 已修复工具调用消息:', stats, namedCallId ?? '')
  }
  return stats
}

const isUserMessage = (message: TranscriptMessage) => message.role === 'user'

function findNamedCallId(error: string): string | undefined {
  return getCallId(/call_id\s+([^.\s]+)/.exec(error)?.[1])
}

function normalizeIds(messages: TranscriptMessage[], dropItems: boolean, stats: ToolCleanupStats): void {
  const shorten = (id: string): string => {
    const shortId = getCallId(id)!
    if (shortId !== id) {
      stats.normalizedToolCallIds++
      if (dropItems) stats.removedResponsesItemRefs++
    }
    return shortId
  }
  const dropItem = <Name extends string>(holder: { [name in Name]?: string }, name: Name) => {
    if (!dropItems || !holder[name]) return
    delete holder[name]
    stats.removedResponsesItemRefs++
  }

  for (const message of messages) {
    if (message.role === 'toolResult') message.toolCallId = shorten(message.toolCallId)
    if (message.role !== 'assistant') continue
    for (const part of message.content) {
      if (part.type === 'toolCall') part.id = shorten(part.id)
      else if (part.type === 'thinking') dropItem(part, 'thinkingSignature')
      else dropItem(part, 'textSignature')
    }
    dropItem(message, 'responseId')
  }
}

/** Removes the pair that the service has refused, whatever the transcript holds of it. */
function removeCall(messages: TranscriptMessage[], callId: string, stats: ToolCleanupStats): void {
  removeResults(messages, 0, (id) => id === callId, stats)
  removeWhere(messages, 0, (message) => {
    if (message.role !== 'assistant') return false
    const removed = removeToolCalls(message, (id) => id === callId, stats)
    if (removed === 0 || message.content.length > 0) return false
    stats.removedAssistants++
    return true
  })
}

/** Drops the answers that were cut off, with their calls and results, and the calls that have no result. */
function repairCurrentRound(messages: TranscriptMessage[], stats: ToolCleanupStats): void {
  const droppedCallIds = new Set<string>()
  removeWhere(messages, messages.findLastIndex(isUserMessage) + 1, (message, position) => {
    if (message.role !== 'assistant') return false
    if (isInterrupted(message)) {
      for (const id of getToolCallIds(message)) droppedCallIds.add(id)
      stats.removedAssistants++
      return true
    }
    const answeredIds = findFollowingResultIds(messages, position)
    const removed = removeToolCalls(message, (id) => !answeredIds.has(id), stats)
    // The agent loop leaves failed answers out of the next request.
    if (removed > 0 && isEmptyAnswer(message)) message.stopReason = 'error'
    return false
  })
  removeResults(messages, 0, (id) => droppedCallIds.has(id), stats)
}

function findFollowingResultIds(messages: TranscriptMessage[], position: number): Set<string> {
  const ids = new Set<string>()
  for (const message of messages.slice(position + 1)) {
    if (message.role === 'assistant' || message.role === 'user') break
    if (message.role === 'toolResult') ids.add(message.toolCallId)
  }
  return ids
}

/** The calls of an answer that was cut off have never run. */
export function isEmptyAnswer(message: TranscriptMessage): boolean {
  return (
    message.role === 'assistant' &&
    message.content.every((part) =>
      part.type === 'text' ? part.text.trim() === '' : part.type === 'toolCall' && isInterrupted(message),
    )
  )
}

function removeOrphanResults(messages: TranscriptMessage[], start: number, stats: ToolCleanupStats): void {
  const callIds = new Set(
    messages.slice(start).flatMap((message) => (message.role === 'assistant' ? getToolCallIds(message) : [])),
  )
  removeResults(messages, start + 1, (id) => id !== '' && !callIds.has(id), stats)
}

function getToolCallIds(message: AssistantMessage): string[] {
  return message.content.flatMap((part) => (part.type === 'toolCall' && part.id ? [part.id] : []))
}

function removeToolCalls(
  message: AssistantMessage,
  matches: (callId: string) => boolean,
  stats: ToolCleanupStats,
): number {
  const kept = message.content.filter((part) => part.type !== 'toolCall' || !matches(part.id))
  const removed = message.content.length - kept.length
  if (removed > 0) message.content = kept
  stats.removedToolCallBlocks += removed
  return removed
}

function removeResults(
  messages: TranscriptMessage[],
  start: number,
  matches: (callId: string) => boolean,
  stats: ToolCleanupStats,
): void {
  removeWhere(messages, start, (message) => {
    if (message.role !== 'toolResult' || !matches(message.toolCallId)) return false
    stats.removedOrphanToolResults++
    return true
  })
}

/** From the end, so that a removal moves nothing that is still to be visited. */
function removeWhere(
  messages: TranscriptMessage[],
  start: number,
  matches: (message: TranscriptMessage, position: number) => boolean,
): void {
  for (let position = messages.length - 1; position >= start; position--) {
    if (matches(messages[position]!, position)) messages.splice(position, 1)
  }
}

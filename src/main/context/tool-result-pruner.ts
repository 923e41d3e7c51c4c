import type { ToolCall, ToolResultMessage, TranscriptMessage } from '#main/agent-loop/contract.ts'
import {
  DEFAULT_CONTEXT_WINDOW,
  estimateMessagesTokens,
  estimateTextTokens,
  estimateTokens,
} from '#main/utils/token-estimator.ts'
import { HISTORY_TOOL_RESULT_PLACEHOLDER, shouldPreserveToolResultContent } from './history-rules.ts'
import { buildStructuredSummary } from './tool-result-summary.ts'
import { findCurrentRoundStart, getCallId } from './transcript.ts'

export interface PruningSettings {
  /** Requests above this share of the context window are compressed. */
  softTrimRatio: number
  /** The share that compression works down to. */
  hardClearRatio: number
  /** How much a summary keeps of a result's beginning and end. */
  headChars: number
  tailChars: number
  /** Stands in for the cleared results of earlier rounds. */
  placeholder: string
  /** Texts up to this length are never summarised. */
  minPrunableChars: number
}

export const DEFAULT_PRUNING_SETTINGS: Readonly<PruningSettings> = {
  softTrimRatio: 0.8,
  hardClearRatio: 0.7,
  headChars: 900,
  tailChars: 900,
  placeholder: HISTORY_TOOL_RESULT_PLACEHOLDER,
  minPrunableChars: 1000,
}

export interface ToolResultPruneStats {
  totalMessages: number
  /** Results replaced by a summary. */
  softTrimmed: number
  /** Results replaced by the placeholder. */
  hardCleared: number
  tokensBefore: number
  tokensAfter: number
  tokensSaved: number
}

export interface ToolResultPruneResult {
  messages: TranscriptMessage[]
  stats: ToolResultPruneStats
}

interface Candidate {
  position: number
  isHistory: boolean
  tokens: number
}

/**
 * Shortens tool results until the request fits the target: first every long one is summarised, then those of
 * earlier rounds are cleared. The current round keeps at least its summaries.
 */
export function pruneToolResults(
  messages: readonly TranscriptMessage[],
  settings: PruningSettings = DEFAULT_PRUNING_SETTINGS,
  fixedOverheadTokens = 0,
  contextWindow = DEFAULT_CONTEXT_WINDOW,
): ToolResultPruneResult {
  const targetTokens = Math.floor(contextWindow * settings.hardClearRatio)
  const tokensBefore = estimateMessagesTokens(messages)
  const calls = collectToolCalls(messages)
  const candidates = findCandidates(messages)
  const result = [...messages]
  let tokensAfter = tokensBefore

  const replaceWhileOverTarget = (
    replaced: readonly Candidate[],
    shorten: (message: ToolResultMessage, candidate: Candidate) => string | undefined,
  ): number => {
    let count = 0
    for (const candidate of replaced) {
      if (fixedOverheadTokens + tokensAfter <= targetTokens) break
      const message = result[candidate.position] as ToolResultMessage
      const text = shorten(message, candidate)
      if (text === undefined) continue
      const shortened: ToolResultMessage = { ...message, content: [{ type: 'text', text }] }
      tokensAfter += estimateTokens(shortened) - estimateTokens(message)
      result[candidate.position] = shortened
      count += 1
    }
    return count
  }

  const softTrimmed = replaceWhileOverTarget(candidates, (message, { isHistory }) =>
    summarize(message, calls.get(getCallId(message.toolCallId)), settings, isHistory),
  )
  const hardCleared = replaceWhileOverTarget(
    candidates.filter((candidate) => candidate.isHistory),
    (message) => (getText(message) === settings.placeholder ? undefined : settings.placeholder),
  )
  return {
    messages: result,
    stats: {
      totalMessages: messages.length,
      softTrimmed,
      hardCleared,
      tokensBefore,
      tokensAfter,
      tokensSaved: tokensBefore - tokensAfter,
    },
  }
}

function collectToolCalls(messages: readonly TranscriptMessage[]): Map<string | undefined, ToolCall> {
  const calls = messages.flatMap((message) =>
    message.role === 'assistant' && Array.isArray(message.content)
      ? message.content.filter((part) => part.type === 'toolCall')
      : [],
  )
  return new Map(calls.map((call) => [getCallId(call.id), call]))
}

/** History before the current round, and the larger results first. */
function findCandidates(messages: readonly TranscriptMessage[]): Candidate[] {
  const currentRoundStart = findCurrentRoundStart(messages)
  return messages
    .flatMap((message, position) =>
      message.role === 'toolResult' && !shouldPreserveToolResultContent(message)
        ? [{ position, isHistory: position < currentRoundStart, tokens: estimateTokens(message) }]
        : [],
    )
    .sort((a, b) => Number(b.isHistory) - Number(a.isHistory) || b.tokens - a.tokens)
}

/** Nothing when the result is short, holds an image, or wouldn't become smaller. */
function summarize(
  message: ToolResultMessage,
  call: ToolCall | undefined,
  settings: PruningSettings,
  isHistory: boolean,
): string | undefined {
  const text = getText(message)
  if (text.length <= settings.minPrunableChars || message.content.some((part) => part.type === 'image')) {
    return undefined
  }
  const summary = buildStructuredSummary(text, {
    toolName: message.toolName || call?.name || 'unknown',
    toolArguments: call?.arguments,
    isHistory,
    headChars: settings.headChars,
    tailChars: settings.tailChars,
  })
  return estimateTextTokens(summary) < estimateTextTokens(text) ? summary : undefined
}

function getText(message: ToolResultMessage): string {
  return message.content
    .filter((part) => part.type === 'text')
    .map((part) => part.text)
    .join('\n')
}

import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { estimateMessagesTokens, estimateTokens } from './token-estimator.ts'

// Pieces of a transcript by estimated size. The messages themselves are shared with the given list.

export const DEFAULT_PARTS = 2

export interface ChunkStats {
  totalChunks: number
  /** The number of messages of each chunk. */
  chunkSizes: number[]
  chunkTokens: number[]
  totalMessages: number
  totalTokens: number
}

/** A usable number of parts: whole, at least 1, and no more than there are messages. */
export function normalizePartCount(parts: number, messageCount: number): number {
  if (!Number.isFinite(parts) || parts <= 1) return 1
  return Math.min(Math.floor(parts), Math.max(1, messageCount))
}

/** At most `parts` chunks of about the same size; fewer where single messages are large. */
export function splitMessagesByTokenShare(
  messages: readonly TranscriptMessage[],
  parts = DEFAULT_PARTS,
): TranscriptMessage[][] {
  const partCount = normalizePartCount(parts, messages.length)
  return fillChunks(messages, estimateMessagesTokens(messages) / partCount, partCount)
}

/** A message above the maximum stands alone in its chunk. */
export function chunkMessagesByMaxTokens(
  messages: readonly TranscriptMessage[],
  maxTokens: number,
): TranscriptMessage[][] {
  return fillChunks(messages, maxTokens, Number.POSITIVE_INFINITY)
}

/** A message that would take a chunk above the maximum begins the next one. The last allowed chunk takes the rest. */
function fillChunks(
  messages: readonly TranscriptMessage[],
  maxTokens: number,
  maxChunks: number,
): TranscriptMessage[][] {
  const chunks: TranscriptMessage[][] = []
  let chunkTokens = 0
  for (const message of messages) {
    const tokens = estimateTokens(message)
    const chunk = chunks.at(-1)
    if (chunk && (chunks.length >= maxChunks || chunkTokens + tokens <= maxTokens)) {
      chunk.push(message)
      chunkTokens += tokens
    } else {
      chunks.push([message])
      chunkTokens = tokens
    }
  }
  return chunks
}

export function getLastMessages(messages: readonly TranscriptMessage[], count: number): TranscriptMessage[] {
  return count > 0 ? messages.slice(-count) : []
}

export function getFirstMessages(messages: readonly TranscriptMessage[], count: number): TranscriptMessage[] {
  return messages.slice(0, Math.max(0, count))
}

/** The newest messages that fit; the very newest one also when it doesn't. */
export function getLastMessagesByTokens(
  messages: readonly TranscriptMessage[],
  maxTokens: number,
): TranscriptMessage[] {
  if (maxTokens <= 0) return []
  let start = messages.length
  let tokens = 0
  while (start > 0) {
    tokens += estimateTokens(messages[start - 1])
    if (tokens > maxTokens && start < messages.length) break
    start -= 1
  }
  return messages.slice(start)
}

export function getChunkStats(chunks: readonly (readonly TranscriptMessage[])[]): ChunkStats {
  const chunkTokens = chunks.map((chunk) => estimateMessagesTokens(chunk))
  return {
    totalChunks: chunks.length,
    chunkSizes: chunks.map((chunk) => chunk.length),
    chunkTokens,
    totalMessages: chunks.flat().length,
    totalTokens: chunkTokens.reduce((sum, tokens) => sum + tokens, 0),
  }
}

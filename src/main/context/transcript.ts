import type { TranscriptMessage } from '#main/agent-loop/contract.ts'
import { isRealUserRoundMessage } from './history-rules.ts'

/** Where the newest round begins. What stands before it is history; a transcript without rounds has none. */
export function findCurrentRoundStart(messages: readonly TranscriptMessage[]): number {
  return Math.max(0, messages.findLastIndex(isRealUserRoundMessage))
}

/**
 * What a tool call and its result have in common. The responses format joins the service's item id to the call's
 * own with a "|".
 */
export function getCallId(toolCallId: string | undefined): string | undefined {
  return toolCallId?.split('|', 1)[0]
}

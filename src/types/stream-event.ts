import type { ExecutionStep } from './execution-step.ts'

/** One piece of agent output, pushed to the page and to listeners inside the host. `sessionId` is the tab's id. */
export interface StreamEvent {
  sessionId: string
  messageId: string
  content: string
  /** False on pieces of an answer; true on its closing event and on everything about a user message. */
  done: boolean
  /** Present on events about a user message only. */
  role?: 'user'
  /** The event only tells the round number of a user message that was shown before. */
  metadataOnly?: boolean
  roundN?: number
  skipLoading?: boolean
  isSubAgentResult?: boolean
  subAgentTask?: string
  executionSteps?: ExecutionStep[]
  totalDuration?: number
  sentAt?: number
  modelId?: string
  cacheHitRate?: number
}

export interface StreamError {
  sessionId: string
  /** A text for the user. */
  error: string
  /** The answer that failed, for listeners inside the host. None when the message got no answer at all. */
  messageId?: string
}

/** The whole list of a run's steps so far. */
export interface ExecutionStepUpdate {
  sessionId: string
  messageId: string
  executionSteps: ExecutionStep[]
  roundN?: number
}

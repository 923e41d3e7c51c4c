import type { ExecutionStep } from '#types/execution-step.ts'

/** One line of a tab's conversation history, as stored. */
export interface SessionMessage {
  /** The id under which the message was streamed. Lines of older versions have none. */
  id?: string
  role: 'user' | 'assistant' | 'system'
  content: string
  timestamp: number
  /** When the user sent the round's question; its answers carry the same value. */
  sentAt?: number
  /** Shared by a question and its answers; system lines have none. */
  roundN?: number
  executionSteps?: ExecutionStep[]
  totalDuration?: number
  modelId?: string
  /** Percent, with one decimal. */
  cacheHitRate?: number
  /** `error` on an answer cut short by a model error. */
  stopReason?: string
}

/** What is stored of an answer besides its text. */
export type AnswerRecord = Omit<SessionMessage, 'role' | 'content' | 'timestamp'>

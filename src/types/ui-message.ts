import type { ExecutionStep } from './execution-step.ts'

/** One message of a conversation as the page shows it. */
export interface UIMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  timestamp: number
  roundN?: number
  executionSteps?: ExecutionStep[]
  totalDuration?: number
  sentAt?: number
  modelId?: string
  cacheHitRate?: number
  /** The answer is still being written, and not yet in the history. */
  isStreaming?: boolean
}

import type { McpToolTaskScope } from '#main/agent-runtime/contract.ts'
import type { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import type { SendMessageOptions } from '#main/base/gateway.ts'
import type { AnswerRun } from './answer-run.ts'

export interface Message {
  /** For the agent, with everything that its sender appended. */
  content: string
  options: SendMessageOptions
  /** When it came. */
  startedAt: number
}

/** One message on its way, from its admission to the end of its last try. */
export class MessageTurn {
  readonly tabId: string
  readonly message: Message
  /** Whether it had to wait for others. */
  readonly isQueued: boolean
  /** Other messages to the tab wait from then on. */
  hasBegun: boolean

  /** The agent that answers; a new one after a lost connection. */
  runtime: AgentRuntime | undefined
  /** The latest try, and the MCP tools that it had found. */
  run: AnswerRun | undefined
  mcpScope: McpToolTaskScope | undefined

  /** Between two tries, when the old agent may be gone and the new one not there yet. */
  isRecovering = false
  isTextComplete = false
  isStopped = false
  /** The conversation was closed or emptied: what the message still brings belongs nowhere. */
  isDiscarded = false

  constructor(tabId: string, message: Message, isQueued = false) {
    this.tabId = tabId
    this.message = message
    this.isQueued = isQueued
    this.hasBegun = isQueued
  }

  get isGivenUp(): boolean {
    return this.isStopped || this.isDiscarded
  }

  /** Also true before there is an agent. */
  get isAnswering(): boolean {
    if (this.isTextComplete || this.isGivenUp) return false
    return this.isRecovering || !this.runtime?.isRuntimeDestroyed()
  }
}

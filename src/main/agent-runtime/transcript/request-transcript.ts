import type { AgentLoop, TranscriptMessage } from '#main/agent-loop/contract.ts'
import { type ContextRequest, manageContext } from '#main/context/context-manager.ts'
import { getCallId } from '#main/context/transcript.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Context Manager')

/**
 * The agent's transcript during one model run. The model may get a shortened one, and a user message that says more
 * than the user did; `close` undoes both and keeps what the run has added.
 */
export class RequestTranscript {
  readonly #agent: AgentLoop
  readonly #userText: string | undefined
  /** The whole transcript, where the agent has a shortened one. */
  readonly #canonical: TranscriptMessage[] | undefined
  /** Where the run's own messages begin. */
  #start: number
  #isClosed = false

  /** `userText` replaces the text of the run's user message afterwards. */
  constructor(agent: AgentLoop, limits: Omit<ContextRequest, 'messages'>, userText?: string) {
    const { messages } = agent.state
    const result = manageContext({ ...limits, messages })
    if (result.compressed) {
      logger.info('📊 本轮临时压缩统计:', result.stats)
      this.#canonical = messages
      agent.state.messages = result.messages
    }
    this.#agent = agent
    this.#start = agent.state.messages.length
    this.#userText = userText
  }

  get newMessages(): TranscriptMessage[] {
    return this.#agent.state.messages.slice(this.#start)
  }

  /** Does nothing the second time. */
  close(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    const { newMessages } = this
    if (this.#userText !== undefined) replaceUserText(newMessages, this.#userText)
    removeThinking(newMessages)
    if (this.#canonical) {
      this.#agent.state.messages = [...this.#canonical, ...newMessages]
      this.#start = this.#canonical.length
    }
  }
}

function replaceUserText(messages: TranscriptMessage[], text: string): void {
  const message = messages.findLast(({ role }) => role === 'user')
  if (message) message.content = [{ type: 'text', text }]
}

/**
 * The model's thinking serves only the run in which it came. The ids of the service's items go with it: the service
 * refuses an item that comes back without the thinking that led to it.
 */
function removeThinking(messages: TranscriptMessage[]): void {
  for (const message of messages) {
    if (message.role === 'toolResult') message.toolCallId = getCallId(message.toolCallId)!
    if (message.role !== 'assistant') continue
    message.content = message.content.filter((part) => part.type !== 'thinking')
    for (const part of message.content) {
      if (part.type === 'toolCall') part.id = getCallId(part.id)!
      else if (part.type === 'text') delete part.textSignature
    }
  }
}

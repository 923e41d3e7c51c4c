import { AgentApiError } from '#main/agent-api/errors.ts'
import type { Gateway } from '#main/base/gateway.ts'
import { stripAgentMarkers } from '#shared/utils/agent-markers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { getTerminalTaskFailure } from '#shared/utils/terminal-failure.ts'
import type { ExecutionStepUpdate, StreamError, StreamEvent } from '#types/stream-event.ts'

type AgentEventSource = Pick<Gateway, 'on' | 'off'>

/** What happens in the run of a request's message. */
export type RequestEvent =
  | ({ type: 'message:stream' } & StreamEvent)
  | ({ type: 'execution-step:update' } & ExecutionStepUpdate)
  | { type: 'message:error'; failure: AgentApiError }

export type RequestEventHandler = (event: RequestEvent) => void

interface StreamRequest {
  requestId: string
  tabId: string
  handle: RequestEventHandler
  /** The answer to the request's message. None while that waits for others. */
  answerId?: string
  /** The answer's text so far. */
  answer: string
}

/**
 * Hands each request the answer to its own message. It goes by the answer's id: the agent may be busy with somebody
 * else's message, and a stopped answer ends only after the next one has begun.
 */
export class AgentApiRequestStreamManager {
  readonly #events: AgentEventSource
  readonly #logger
  readonly #requests = new Map<string, StreamRequest>()
  #isClosed = false

  constructor({ emitter, logPrefix }: { emitter: AgentEventSource; logPrefix: string }) {
    this.#events = emitter
    this.#logger = createLogger(logPrefix)
    emitter.on('message_stream', this.#routeMessage)
    emitter.on('execution_step_update', this.#routeSteps)
    emitter.on('message_error', this.#routeError)
  }

  /** To be called before the message is handed over. */
  registerRequestHandler(tabId: string, requestId: string, handle: RequestEventHandler): void {
    if (this.#isClosed) throw new Error('SSE 流路由注册失败')
    this.#requests.set(requestId, { requestId, tabId, handle, answer: '' })
  }

  /** A second try at an answer has another id. */
  bindAnswer(requestId: string, answerId: string): void {
    const request = this.#requests.get(requestId)
    if (request) request.answerId = answerId
  }

  /** The handler hears nothing more. The message is answered all the same. */
  cancelRequest(requestId: string): void {
    this.#requests.delete(requestId)
  }

  closeAll(): void {
    this.#isClosed = true
    this.#events.off('message_stream', this.#routeMessage)
    this.#events.off('execution_step_update', this.#routeSteps)
    this.#events.off('message_error', this.#routeError)
    for (const request of this.#requests.values()) this.#fail(request, 'Korvane 流服务已关闭')
  }

  readonly #routeMessage = (event: StreamEvent) => {
    const request = this.#findByAnswer(event.messageId)
    if (!request) return
    request.answer += event.content
    // Blanks at the ends of a piece belong to the text.
    const content = stripAgentMarkers(event.content, { trim: false })
    const routed = { type: 'message:stream', ...event, content } as const
    if (!event.done) {
      request.handle(routed)
      return
    }
    // People read it in the text, programs don't.
    const error = getTerminalTaskFailure(request.answer)
    if (error) this.#fail(request, error)
    else this.#finish(request, routed)
  }

  readonly #routeSteps = (update: ExecutionStepUpdate) => {
    this.#findByAnswer(update.messageId)?.handle({ type: 'execution-step:update', ...update })
  }

  readonly #routeError = ({ messageId, error }: StreamError) => {
    const request = messageId && this.#findByAnswer(messageId)
    if (request) this.#fail(request, error)
  }

  #findByAnswer(answerId: string): StreamRequest | undefined {
    return [...this.#requests.values()].find((request) => request.answerId === answerId)
  }

  #fail(request: StreamRequest, error: string): void {
    const failure = new AgentApiError('AGENT_ERROR', error || 'Agent 执行出错')
    this.#finish(request, { type: 'message:error', failure })
  }

  #finish(request: StreamRequest, event: RequestEvent): void {
    const { requestId, tabId, handle } = request
    this.#requests.delete(requestId)
    handle(event)
    this.#logger.info(`request 已结束 requestId=${requestId} tabId=${tabId}`)
  }
}

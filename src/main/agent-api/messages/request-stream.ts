import type { Gateway } from '#main/base/gateway.ts'
import { stripAgentMarkers } from '#shared/utils/agent-markers.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ExecutionStepUpdate, StreamError, StreamEvent } from '#types/stream-event.ts'

export type AgentEventSource = Pick<Gateway, 'on' | 'off'>

/** What happens in the run of a request's message. */
export type RequestEvent =
  | ({ type: 'message:stream' } & StreamEvent)
  | ({ type: 'execution-step:update' } & ExecutionStepUpdate)
  | ({ type: 'message:error' } & StreamError)

export type RequestEventHandler = (event: RequestEvent) => void

interface StreamRequest {
  tabId: string
  handle: RequestEventHandler
  /** The answer to the request's message. None while that waits for others. */
  answerId?: string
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
    this.#requests.set(requestId, { tabId, handle })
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
    for (const [requestId, { tabId }] of this.#requests) {
      this.#finish(requestId, { type: 'message:error', error: 'Korvane 流服务已关闭', sessionId: tabId })
    }
  }

  readonly #routeMessage = (event: StreamEvent) => {
    const requestId = this.#findByAnswer(event.messageId)
    if (!requestId) return
    // Blanks at the ends of a piece belong to the text.
    const content = stripAgentMarkers(event.content, { trim: false })
    const routed = { type: 'message:stream', ...event, content } as const
    if (event.done) this.#finish(requestId, routed)
    else this.#requests.get(requestId)?.handle(routed)
  }

  readonly #routeSteps = (update: ExecutionStepUpdate) => {
    const requestId = this.#findByAnswer(update.messageId)
    if (requestId) this.#requests.get(requestId)?.handle({ type: 'execution-step:update', ...update })
  }

  readonly #routeError = (error: StreamError) => {
    const requestId = error.messageId && this.#findByAnswer(error.messageId)
    if (requestId) this.#finish(requestId, { type: 'message:error', ...error })
  }

  #findByAnswer(answerId: string): string | undefined {
    for (const [requestId, request] of this.#requests) if (request.answerId === answerId) return requestId
    return undefined
  }

  #finish(requestId: string, event: RequestEvent): void {
    const request = this.#requests.get(requestId)
    this.#requests.delete(requestId)
    request?.handle(event)
    this.#logger.info(`request 已结束 requestId=${requestId} tabId=${request?.tabId}`)
  }
}

import type { MessageHandlerHost } from '#main/gateway/contract.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ExecutionStepUpdate, StreamEvent } from '#types/stream-event.ts'

const logger = createLogger('MessageHandler')

/** Tells of a run in two places at once: in the page, and inside the host, where a page may be missing. */
export class AnswerEvents {
  readonly #host: Pick<MessageHandlerHost, 'pageEvents' | 'emitter'>

  constructor(host: Pick<MessageHandlerHost, 'pageEvents' | 'emitter'>) {
    this.#host = host
  }

  sendStream(event: StreamEvent): void {
    this.#host.pageEvents.send('message:stream', event)
    this.#host.emitter.emit('message_stream', event)
  }

  sendSteps(update: ExecutionStepUpdate): void {
    this.#host.pageEvents.send('message:execution-step-update', update)
    this.#host.emitter.emit('execution_step_update', update)
  }

  /** The text is shown to the user. */
  sendError(error: string, sessionId: string, messageId?: string): void {
    logger.error(`❌ ${sessionId}: ${error}`)
    this.#host.pageEvents.send('message:error', { error, sessionId })
    this.#host.emitter.emit('message_error', { error, sessionId, messageId })
  }
}

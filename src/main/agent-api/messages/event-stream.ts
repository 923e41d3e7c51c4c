import type { Response } from 'express'
import type { AgentApiError } from '#main/agent-api/errors.ts'
import { createTimeoutError } from './reply.ts'

const KEEP_ALIVE_INTERVAL = 15_000

/** In bytes. The system takes some more. */
const MAX_UNREAD = 1024 * 1024

interface EventStreamOptions {
  /** In milliseconds. */
  limit: number
  /** The event that tells a failure. */
  describeFailure(failure: AgentApiError): object
  /** Also called when the client leaves. */
  onEnd(): void
}

/** An answer as server-sent events. Once it is open, failures are events too. */
export class EventStream {
  readonly #response: Response
  readonly #options: EventStreamOptions
  readonly #keepAlive: NodeJS.Timeout
  readonly #limit: NodeJS.Timeout
  #isOpen = true

  constructor(response: Response, options: EventStreamOptions) {
    this.#response = response
    this.#options = options
    response.status(200).set({
      'Content-Type': 'text/event-stream; charset=utf-8',
      'Cache-Control': 'no-cache, no-transform',
      Connection: 'keep-alive',
      'X-Accel-Buffering': 'no',
    })
    response.flushHeaders()
    this.#keepAlive = setInterval(() => response.write(': keep-alive\n\n'), KEEP_ALIVE_INTERVAL)
    this.#limit = setTimeout(() => this.fail(createTimeoutError(options.limit)), options.limit)
    response.once('close', () => this.#close())
  }

  /** The client reads more slowly than events come, or not at all. */
  get isBehind(): boolean {
    return this.#response.writableLength > MAX_UNREAD
  }

  /** Does nothing once the stream has ended. */
  send(event: object): void {
    if (this.#isOpen) this.#response.write(`data: ${JSON.stringify(event)}\n\n`)
  }

  /** With a last event, if there is one. */
  end(event?: object): void {
    if (event) this.send(event)
    if (this.#close()) this.#response.end('data: [DONE]\n\n')
  }

  fail(failure: AgentApiError): void {
    this.end(this.#options.describeFailure(failure))
  }

  #close(): boolean {
    if (!this.#isOpen) return false
    this.#isOpen = false
    clearInterval(this.#keepAlive)
    clearTimeout(this.#limit)
    this.#options.onEnd()
    return true
  }
}

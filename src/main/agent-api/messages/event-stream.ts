import type { Response } from 'express'

const KEEP_ALIVE_INTERVAL = 15_000

/** In bytes. The system takes some more. */
const MAX_UNREAD = 1024 * 1024

/** An answer as server-sent events. Once it is open, failures are events too. */
export class EventStream {
  readonly #response: Response
  readonly #keepAlive: NodeJS.Timeout
  #isOpen = true

  constructor(response: Response, onClientGone: () => void) {
    this.#response = response
    response.status(200).set({
      'Content-Type': 'text/event-stream; charset=utf-8',
      'Cache-Control': 'no-cache, no-transform',
      Connection: 'keep-alive',
      'X-Accel-Buffering': 'no',
    })
    response.flushHeaders()
    this.#keepAlive = setInterval(() => response.write(': keep-alive\n\n'), KEEP_ALIVE_INTERVAL)
    response.once('close', () => {
      if (this.#close()) onClientGone()
    })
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

  #close(): boolean {
    const wasOpen = this.#isOpen
    this.#isOpen = false
    clearInterval(this.#keepAlive)
    return wasOpen
  }
}

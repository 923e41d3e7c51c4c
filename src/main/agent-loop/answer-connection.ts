/** For the rest of an answer, and for services that end the connection themselves, which can then be used again. */
const PATIENCE_MS = 1000

/**
 * The clients take an answer for complete when its connection ends, which some services keep open. This one ends soon
 * after the last event.
 */
export class AnswerConnection {
  readonly #send: typeof fetch
  #body: TransformStreamDefaultController | undefined
  #end: NodeJS.Timeout | undefined

  constructor(send: typeof fetch = globalThis.fetch) {
    this.#send = send
  }

  readonly fetch: typeof fetch = async (input, init) => {
    const response = await this.#send(input, init)
    if (!response.ok || !response.body) return response
    const ending = new TransformStream({
      start: (controller) => {
        this.#body = controller
      },
    })
    return new Response(response.body.pipeThrough(ending), response)
  }

  /** To be called with every event: some services mark each one as the last. */
  noteEvent(isLast: boolean): void {
    clearTimeout(this.#end)
    if (isLast) this.#end = setTimeout(() => this.#body?.terminate(), PATIENCE_MS).unref()
  }
}

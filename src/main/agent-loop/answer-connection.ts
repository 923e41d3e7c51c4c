/** For the rest of an answer, and for services that end the connection themselves, which can then be used again. */
const PATIENCE_MS = 300

/**
 * The clients take an answer for complete when its connection ends, which some services keep open. This one ends soon
 * after `expectEnd`.
 */
export class AnswerConnection {
  readonly #send: typeof fetch
  #body: TransformStreamDefaultController | undefined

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

  expectEnd(): void {
    setTimeout(() => this.#body?.terminate(), PATIENCE_MS).unref()
  }
}

import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { DevToolsEvent, PageSession, RemoteObject } from './devtools.ts'
import type { PageSource } from './page-requests.ts'
import { type BinaryText, createPlainDataFormat } from './plain-data.ts'

/** What the page asks of the host; `id` is there when it waits for an answer. */
type PageMessage =
  | { kind: 'invoke'; id: number; channel: string; values: unknown[] }
  | { kind: 'locate'; id: number }
  | { kind: 'open'; address: string }
  | { kind: 'state'; isVisible: boolean; isFocused: boolean }

export interface PageServices {
  invoke(channel: string, values: unknown[]): unknown
  openExternal(address: string): void
}

/** From this length on, a message travels faster as the answer to a request of the page. */
const LONG_MESSAGE = 50_000
const BINDING = '__korvanePost'
const transportScript = readFileSync(path.join(import.meta.dirname, 'page-transport.js'), 'utf8')

const binaryText: BinaryText = {
  toText: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  toBytes: (text) => Buffer.from(text, 'base64'),
}
/** The same in the words of browsers. */
const pageBinaryText = `{
  toText: (bytes) => bytes.toBase64(),
  toBytes: (text) => Uint8Array.fromBase64(text),
}`
const { encode, decode } = createPlainDataFormat(binaryText)
const logger = createLogger('Shell')

/** The road between the host and its page: requests with their answers, events, and the paths of picked files. */
export class PageConnection {
  isVisible = true
  isFocused = false
  readonly #send: PageSession
  readonly #source: PageSource
  readonly #services: PageServices
  /** The object in the page that takes answers and events. Every load of the page brings a new one. */
  #port?: { objectId: string; contextId: number }

  constructor(send: PageSession, source: PageSource, services: PageServices) {
    this.#send = send
    this.#source = source
    this.#services = services
  }

  /** Has every page that is loaded from now on connect before its own scripts run. */
  async prepare(title: string, bridgeScript: string): Promise<void> {
    const { address, folder } = this.#source
    const settings = { title, address, development: !folder, platform: process.platform }
    await Promise.all([
      this.#send('Runtime.enable'),
      this.#send('Runtime.addBinding', { name: BINDING }),
      this.#send('Page.addScriptToEvaluateOnNewDocument', {
        source: buildStartScript(settings, bridgeScript),
        includeCommandLineAPI: true,
      }),
    ])
  }

  receive(event: DevToolsEvent): void {
    if (event.method === 'Runtime.inspectRequested') {
      const { object, executionContextId: contextId } = event.params
      if (object.objectId) this.#port = { objectId: object.objectId, contextId }
      this.#source.messages.clear()
    } else if (event.method === 'Runtime.bindingCalled') {
      // Frames inside the page have no port, and nothing to say here.
      if (event.params.executionContextId !== this.#port?.contextId) return
      try {
        this.#take(decode(event.params.payload) as PageMessage)
      } catch (error) {
        logger.warn('无法理解页面的消息:', getErrorMessage(error))
      }
    }
  }

  announce(event: string, payload: unknown[]): void {
    if (this.#port) this.#post(encode({ event, payload }))
  }

  #take(message: PageMessage) {
    switch (message.kind) {
      case 'state':
        this.isVisible = message.isVisible
        this.isFocused = message.isFocused
        break
      case 'open':
        if (!message.address.startsWith(this.#source.address)) this.#services.openExternal(message.address)
        break
      case 'locate':
        void this.#answer(message.id, () => this.#locateFile(message.id))
        break
      case 'invoke':
        void this.#answer(message.id, () => this.#services.invoke(message.channel, message.values))
    }
  }

  async #answer(id: number, work: () => unknown) {
    const port = this.#port
    let answer: string
    try {
      answer = encode({ id, value: await work() })
    } catch (error) {
      answer = encode({ id, error: getErrorMessage(error) })
    }
    // A page that was loaded anew meanwhile knows nothing of the request.
    if (port === this.#port) this.#post(answer)
  }

  #post(message: string) {
    let text = message
    if (message.length >= LONG_MESSAGE) {
      text = `${this.#source.address}${randomUUID()}`
      this.#source.messages.set(text, message)
    }
    // It fails only when the page is closing.
    this.#call('receive', text).catch(() => {})
  }

  async #locateFile(id: number) {
    const { objectId } = (await this.#call('fileOf', id)).result
    const file = await this.#send<{ path: string }>('DOM.getFileInfo', { objectId })
    await this.#send('Runtime.releaseObject', { objectId })
    return file.path
  }

  /** Calls a function of the page's port. */
  async #call(name: 'receive' | 'fileOf', value: unknown): Promise<{ result: RemoteObject }> {
    if (!this.#port) throw new Error('The page is not connected')
    return await this.#send('Runtime.callFunctionOn', {
      objectId: this.#port.objectId,
      functionDeclaration: `function (value) { return this.${name}(value) }`,
      arguments: [{ value }],
    })
  }
}

/** Runs in every new document. Only the page itself is connected; frames inside it lose their way to the host. */
function buildStartScript(settings: { address: string }, bridgeScript: string) {
  return `{
    const post = globalThis.${BINDING}
    delete globalThis.${BINDING}
    const settings = ${JSON.stringify(settings)}
    if (window === top && location.href.startsWith(settings.address)) {
      const inspect = globalThis.inspect;
      (() => {
        const format = (${createPlainDataFormat})(${pageBinaryText})
        ${transportScript}
      })();
      (() => {
        ${bridgeScript}
      })()
    }
  }`
}

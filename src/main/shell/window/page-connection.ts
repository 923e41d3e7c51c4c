import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { LocalFile } from '#main/base/local-file.ts'
import type { WindowOptions } from '#main/shell/desktop-shell.ts'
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
  /** Holds the messages that travel as files. */
  messageFolder: string
}

interface WaitingMessage {
  write(): string
  files: string[]
  resolve(sent: Promise<unknown>): void
}

/** From this length on, a message travels faster as a file. Far longer ones would even end the browser. */
const LONG_MESSAGE = 50_000
/** Many minutes of an agent's work. A page that hangs would fill the memory with more. */
const MAX_UNHEARD_EVENTS = 10_000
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
  /** Messages behind one that travels as a file: they wait, so that all arrive in order. */
  readonly #waiting: WaitingMessage[] = []
  #isFileUnderway = false
  /** Events that are on their way or wait. */
  #unheardCount = 0
  #hasMissedEvents = false
  readonly #findSubject: NonNullable<WindowOptions['findSubject']>
  /** By subject, the newest event that waits. */
  readonly #newest = new Map<string, unknown[]>()

  constructor(
    send: PageSession,
    source: PageSource,
    services: PageServices,
    findSubject: WindowOptions['findSubject'] = () => undefined,
  ) {
    this.#send = send
    this.#source = source
    this.#services = services
    this.#findSubject = findSubject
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
    if (!this.#port) return
    if (this.#unheardCount === MAX_UNHEARD_EVENTS) {
      this.#hasMissedEvents = true
      return
    }
    const subject = this.#findSubject(event, payload)
    const sent =
      subject === undefined
        ? this.#post(encode({ event, payload }))
        : this.#postNewest(subject, event, payload)
    this.#unheardCount++
    const noteHeard = () => {
      this.#unheardCount--
      if (this.#unheardCount === 0 && this.#hasMissedEvents) this.#reload()
    }
    // It fails only when the page is closing.
    sent.then(noteHeard, noteHeard)
  }

  /** The page then asks for all that it has missed. */
  #reload(): void {
    this.#hasMissedEvents = false
    this.#send('Page.reload').catch(() => {})
  }

  /** The event takes the place of the one that waits, if there is any: a page that is behind would fill the memory. */
  async #postNewest(subject: string, event: string, payload: unknown[]): Promise<void> {
    const isWaiting = this.#newest.has(subject)
    this.#newest.set(subject, payload)
    if (isWaiting) return
    await this.#enqueue(() => {
      const newest = this.#newest.get(subject)
      this.#newest.delete(subject)
      return encode({ event, payload: newest })
    })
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
    // A page that was loaded anew meanwhile knows nothing of the request.
    const post = async (answer: string, files?: string[]) => {
      if (port === this.#port) await this.#post(answer, files)
    }
    try {
      const files: string[] = []
      const nameFile = (object: object) =>
        object instanceof LocalFile ? `${files.push(object.path) - 1}` : undefined
      await post(encode({ id, value: await work() }, nameFile), files)
    } catch (error) {
      await post(encode({ id, error: getErrorMessage(error) })).catch(() => {})
    }
  }

  #post(message: string, files?: string[]): Promise<unknown> {
    return this.#enqueue(() => message, files)
  }

  /** `write` is called when the message's turn has come. */
  #enqueue(write: () => string, files: string[] = []): Promise<unknown> {
    const { promise, resolve } = Promise.withResolvers<unknown>()
    this.#waiting.push({ write, files, resolve })
    this.#sendWaiting()
    return promise
  }

  #sendWaiting(): void {
    while (!this.#isFileUnderway) {
      const next = this.#waiting.shift()
      if (!next) return
      const message = next.write()
      if (message.length < LONG_MESSAGE && next.files.length === 0) {
        next.resolve(this.#call('receive', { value: message }))
        continue
      }
      this.#isFileUnderway = true
      const sent = this.#postAsFile(message, next.files)
      next.resolve(sent)
      const goOn = () => {
        this.#isFileUnderway = false
        this.#sendWaiting()
      }
      sent.then(goOn, goOn)
    }
  }

  /** Puts the message, and the files that it names, into a file input of the page, as if its user had chosen them. */
  async #postAsFile(message: string, files: string[]) {
    const messageFile = path.join(this.#services.messageFolder, randomUUID())
    try {
      await writeFile(messageFile, message, { mode: 0o600 })
      const { objectId } = (await this.#call('createFileInput')).result
      await this.#send('DOM.setFileInputFiles', { files: [messageFile, ...files], objectId })
      await this.#call('receiveFiles', { objectId })
    } finally {
      await rm(messageFile, { force: true })
    }
  }

  async #locateFile(id: number) {
    const { objectId } = (await this.#call('fileOf', { value: id })).result
    const file = await this.#send<{ path: string }>('DOM.getFileInfo', { objectId })
    await this.#send('Runtime.releaseObject', { objectId })
    return file.path
  }

  /** Calls a function of the page's port. */
  async #call(
    name: 'receive' | 'createFileInput' | 'receiveFiles' | 'fileOf',
    value?: RemoteObject,
  ): Promise<{ result: RemoteObject }> {
    if (!this.#port) throw new Error('The page is not connected')
    return await this.#send('Runtime.callFunctionOn', {
      objectId: this.#port.objectId,
      functionDeclaration: `function (value) { return this.${name}(value) }`,
      arguments: value && [value],
      awaitPromise: true,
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

/*
 * Carries commands, answers and events between the host and a browser as JSON messages, each ended
 * by a zero byte. `send` writes a command under a fresh number and keeps a promise for it in a
 * map. The reader on `output` cuts the stream into messages, then settles the promise with the
 * same number or hands the message to the listeners of `events`. Once `output` closes, commands
 * that still wait are rejected and later ones fail at once.
 */
import type { Readable, Writable } from 'node:stream'
import { Listeners } from '#shared/utils/listeners.ts'

/** A value that lives in the page; `objectId` is there for objects and functions only. */
export interface RemoteObject {
  objectId?: string
  value?: unknown
  description?: string
}

export interface PausedRequest {
  requestId: string
  frameId: string
  resourceType: string
  request: { url: string }
}

/** Sends a command to one page. */
export type PageSession = <Result>(method: string, params?: object) => Promise<Result>

/**
 * A promise to the compiler only: received JSON isn't checked against it, and an event that isn't
 * listed here reaches the listeners all the same.
 */
interface EventParameters {
  'Target.attachedToTarget': {
    sessionId: string
    targetInfo: { targetId: string; type: string; url: string }
  }
  'Target.detachedFromTarget': { sessionId: string }
  'Fetch.requestPaused': PausedRequest
  'Page.frameNavigated': { frame: { parentId?: string; url: string } }
  'Page.loadEventFired': object
  'Inspector.targetCrashed': object
  'Runtime.inspectRequested': { object: RemoteObject; executionContextId: number }
  'Runtime.bindingCalled': { payload: string; executionContextId: number }
  'Runtime.consoleAPICalled': {
    type: string
    args: RemoteObject[]
    stackTrace?: { callFrames: { url: string; lineNumber: number }[] }
  }
  'Runtime.exceptionThrown': {
    exceptionDetails: { text: string; exception?: RemoteObject; url?: string; lineNumber: number }
  }
}

/** An event of the browser, or with `sessionId` one of the page that this session is attached to. */
export type DevToolsEvent = {
  /**
   * One member for each method, joined to a union by the index below, so comparing `method` also
   * settles the type of `params`.
   */
  [Method in keyof EventParameters]: {
    method: Method
    params: EventParameters[Method]
    sessionId?: string
  }
}[keyof EventParameters]

interface Answer {
  id: number
  result?: unknown
  error?: { message: string; data?: string }
}

/** Speaks the DevTools protocol over the two pipes that a browser was started with. */
export class DevTools {
  readonly events = new Listeners<[DevToolsEvent]>()
  readonly #input: Writable
  readonly #requests = new Map<number, PromiseWithResolvers<unknown>>()
  #lastId = 0
  #ended = false

  constructor(input: Writable, output: Readable) {
    this.#input = input
    // A browser that ends closes both pipes; `output` tells of it.
    input.on('error', () => {})
    output.on('error', () => {})
    output.on('close', () => this.#end())

    // The start of a message whose zero byte hasn't come yet, kept from chunk to chunk. After the
    // chunks `{"id":1` and `}\0{`, the message `{"id":1}` has been received and `{` waits here.
    let parts: Buffer[] = []
    output.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end))
        // Decoded only when joined, since a chunk may end in the middle of a character that takes
        // several bytes.
        const message = Buffer.concat(parts).toString()
        parts = []
        start = end + 1
        this.#receive(JSON.parse(message))
      }
      parts.push(chunk.subarray(start))
    })
  }

  async send<Result>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    // `#end` empties the map just once, so a request entered after it would wait forever.
    if (this.#ended) throw new Error(`${method}: the browser has ended`)
    const id = ++this.#lastId
    const request = Promise.withResolvers<unknown>()
    this.#requests.set(id, request)
    // JSON escapes control characters, so a zero byte can't occur inside the message. Without a
    // `sessionId` the key is left out.
    this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return (await request.promise) as Result
  }

  #receive(message: Answer | DevToolsEvent) {
    // Answers repeat the number of their command; events have none.
    if (!('id' in message)) return this.events.call(message)
    const request = this.#requests.get(message.id)
    this.#requests.delete(message.id)
    if (message.error)
      request?.reject(new Error([message.error.message, message.error.data].join(' ').trim()))
    else request?.resolve(message.result)
  }

  #end() {
    this.#ended = true
    for (const request of this.#requests.values()) request.reject(new Error('The browser has ended'))
    this.#requests.clear()
  }
}

/*
 * Drives the window's page over the browser's DevTools protocol: it loads the page, decides on its
 * requests and carries messages both ways. After open turns on automatic attachment, the first
 * page to attach becomes the target, is given the start script and is then navigated. The page
 * hands over an object through an inspect request, and this port is what the host calls for
 * answers and events; the page's own messages come through a binding. The target's session and the
 * port's context decide which events count, and a crash drops the port until a new document brings
 * another.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { getErrorMessage } from '#shared/utils/errors.ts'
import type { PageConsoleMessage, WindowOptions } from './desktop-shell.ts'
import type { DevTools, DevToolsEvent, RemoteObject } from './devtools.ts'
import { Listeners } from './listeners.ts'
import { readFileAsPage, readPageFile } from './page-files.ts'
import { type BinaryText, createPlainDataFormat } from './plain-data.ts'

/** The page's storage and permissions belong to this origin. Its requests never reach a network. */
const BUILT_PAGE_ADDRESS = 'https://korvane.localhost/'
/**
 * The start script takes the function of this name for itself and removes it from the global
 * object.
 */
const BINDING = '__korvanePost'
/** A page that crashes again within this time isn't loaded anew. */
const CRASH_INTERVAL = 10_000

const transportScript = readFileSync(path.join(import.meta.dirname, 'page-transport.js'), 'utf8')

const binaryText: BinaryText = {
  // An array may be a view of a larger buffer, so its offset and length go along; otherwise the
  // bytes around it would be encoded too.
  toText: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  toBytes: (text) => Buffer.from(text, 'base64'),
}
/** The same for a page, which has no `Buffer`. */
const pageBinaryText = `{
  toText(bytes) {
    let text = ''
    for (let i = 0; i < bytes.length; i += 32768) text += String.fromCharCode(...bytes.subarray(i, i + 32768))
    return btoa(text)
  },
  toBytes: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
}`
const { encode, decode } = createPlainDataFormat(binaryText)

/** What the page asks of the host; `id` is there when it waits for an answer. */
type PageMessage =
  | { kind: 'invoke'; id: number; channel: string; values: unknown[] }
  | { kind: 'locate'; id: number }
  | { kind: 'open'; address: string }
  | { kind: 'state'; isVisible: boolean; isFocused: boolean }

export interface PageServices {
  /**
   * The result may be a promise, and a thrown error reaches the page as the answer's message.
   */
  invoke(channel: string, values: unknown[]): unknown
  openExternal(address: string): void
}

/** One life of the window's page, from a browser's start until the user or the host closes it. */
export class WindowPage {
  readonly loaded = new Listeners()
  readonly failed = new Listeners<[string]>()
  readonly console = new Listeners<[PageConsoleMessage]>()
  isVisible = true
  isFocused = false

  readonly #devTools: DevTools
  readonly #options: WindowOptions
  readonly #services: PageServices
  readonly #address: string
  readonly #closed = Promise.withResolvers<void>()
  /**
   * It stays settled after the first connection or failed load, so later reloads don't affect
   * open.
   */
  readonly #connected = Promise.withResolvers<void>()
  #target?: { sessionId: string; targetId: string }
  /** The object in the page that takes answers and events. */
  #port?: { objectId: string; contextId: number }
  /**
   * With 0 the first crash lies far outside the interval and is followed by a reload.
   */
  #lastCrash = 0

  constructor(devTools: DevTools, options: WindowOptions, services: PageServices) {
    this.#devTools = devTools
    this.#options = options
    this.#services = services
    // A path in the development server's address is dropped, so both kinds of address end in a
    // slash and can be compared with requests as a whole.
    this.#address =
      'folder' in options.page ? BUILT_PAGE_ADDRESS : new URL('/', options.page.developmentServer).href
    // Listening starts before open sends a command, so the attachment can't be missed.
    devTools.events.add((event) => this.#receive(event))
  }

  /** Settles when the user closed the page, or the browser did. */
  get closed(): Promise<void> {
    return this.#closed.promise
  }

  /** Loads the page into the browser's first window. Resolves when it takes events, or has failed to load. */
  async open(): Promise<void> {
    const { origin } = new URL(this.#address)
    // Requests are intercepted before pages are attached, as attachment leads to the navigation
    // and its very first request must already be paused.
    await Promise.all([
      this.#devTools.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      this.#devTools.send('Browser.grantPermissions', {
        origin,
        permissions: ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite'],
      }),
      this.#devTools.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
    ])
    // A page that is closed before it connects would otherwise leave this waiting forever.
    await Promise.race([this.#connected.promise, this.#closed.promise])
  }

  send(event: string, payload: unknown[]): void {
    // An event sent while no page is connected is dropped, not kept for later.
    this.#call('announce', encode({ event, payload })).catch(() => {})
  }

  async focus(): Promise<void> {
    await this.#sendToPage('Page.bringToFront')
  }

  async minimize(): Promise<void> {
    await this.#setWindowState('minimized')
  }

  async restore(): Promise<void> {
    await this.#setWindowState('normal')
  }

  async #setWindowState(windowState: 'minimized' | 'normal') {
    const { windowId } = await this.#devTools.send<{ windowId: number }>('Browser.getWindowForTarget', {
      targetId: this.#target?.targetId,
    })
    await this.#devTools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }

  #sendToPage<Result>(method: string, params: object = {}): Promise<Result> {
    return this.#devTools.send<Result>(method, params, this.#target?.sessionId)
  }

  #receive(event: DevToolsEvent) {
    // These events are matched before the session is compared, because the commands that turn them
    // on are sent without a session.
    if (event.method === 'Target.attachedToTarget') return this.#attach(event.params)
    if (event.method === 'Fetch.requestPaused') return this.#answerRequest(event.params)
    if (event.method === 'Target.detachedFromTarget') {
      // The end of another session, such as that of the developer tools, doesn't close the page.
      if (event.params.sessionId === this.#target?.sessionId) this.#closed.resolve()
      return
    }
    if (event.sessionId !== this.#target?.sessionId) return
    switch (event.method) {
      case 'Runtime.inspectRequested': {
        const { object, executionContextId: contextId } = event.params
        // A new document hands over a new object, which replaces the former port. The context is
        // kept to tell the page's messages from those of its frames.
        if (object.objectId) this.#port = { objectId: object.objectId, contextId }
        this.#connected.resolve()
        break
      }
      case 'Runtime.bindingCalled':
        // Frames inside the page have no port of their own, and nothing to say here.
        if (event.params.executionContextId === this.#port?.contextId) this.#take(event.params.payload)
        break
      case 'Page.loadEventFired':
        // Nothing to go back to.
        this.#sendToPage('Page.resetNavigationHistory').catch(() => {})
        // A document that finishes loading before there is a port isn't reported as the loaded
        // page.
        if (this.#port) this.loaded.call()
        break
      case 'Inspector.targetCrashed':
        this.#recover()
        break
      case 'Runtime.consoleAPICalled': {
        const { type, args, stackTrace } = event.params
        const { url = '', lineNumber = 0 } = stackTrace?.callFrames[0] ?? {}
        this.console.call({
          level: type,
          text: args.map(({ value, description }) => value ?? description).join(' '),
          source: url,
          line: lineNumber + 1,
        })
        break
      }
      case 'Runtime.exceptionThrown': {
        const { text, exception, url = '', lineNumber } = event.params.exceptionDetails
        // For an error object the description holds the message and stack; the general text serves
        // when what was thrown has none.
        this.console.call({
          level: 'error',
          text: exception?.description ?? text,
          source: url,
          line: lineNumber + 1,
        })
      }
    }
  }

  #attach({ sessionId, targetInfo }: { sessionId: string; targetInfo: { targetId: string; url: string } }) {
    if (this.#target) {
      // The window is the only one, its developer tools aside.
      if (!targetInfo.url.startsWith('devtools:')) {
        this.#devTools.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {})
      }
      return
    }
    // The target is set before the preparation starts, since the commands to the page take their
    // session from it. If preparing fails, the page counts as closed.
    this.#target = { sessionId, targetId: targetInfo.targetId }
    this.#prepare().catch(() => this.#closed.resolve())
  }

  async #prepare() {
    // All of this must be done before the navigation: the script runs just in documents created
    // after it was added, and it needs the binding there. The command line API is what gives it
    // inspect.
    await Promise.all([
      this.#sendToPage('Page.enable'),
      this.#sendToPage('Runtime.enable'),
      this.#sendToPage('Runtime.addBinding', { name: BINDING }),
      this.#sendToPage('Page.addScriptToEvaluateOnNewDocument', {
        source: this.#startScript(),
        includeCommandLineAPI: true,
      }),
    ])
    await this.#load()
  }

  async #load() {
    const { errorText } = await this.#sendToPage<{ errorText?: string }>('Page.navigate', {
      url: this.#address,
    })
    // A failed navigation comes back as a text, not as a rejection. It also settles the
    // connection, so that open returns.
    if (!errorText) return
    this.failed.call(`${errorText} (${this.#address})`)
    this.#connected.resolve()
  }

  async #recover() {
    // Without its port the crashed page gets no more calls, and answers still in work are
    // discarded.
    this.#port = undefined
    this.failed.call('The page has crashed')
    // The time is noted for repeated crashes too. After crashes at 50 and 55 seconds the second
    // brings no reload, but one at 70 seconds does, being 15 seconds after the last.
    const isRepeated = Date.now() - this.#lastCrash < CRASH_INTERVAL
    this.#lastCrash = Date.now()
    if (!isRepeated) await this.#load().catch(() => {})
  }

  /** The script for each new document: in the page itself it ends with the bridge, in frames it only tidies up. */
  #startScript() {
    const settings = {
      platform: process.platform,
      title: this.#options.title,
      address: this.#address,
      development: 'developmentServer' in this.#options.page,
    }
    // The binding is removed in frames as well, before their own scripts run. The outer braces
    // keep post and inspect out of the global scope, yet both inner functions can use them. The
    // data format is inserted as the source text of its function, so that function must not use
    // anything from its module.
    return `{
      const post = globalThis.${BINDING}
      delete globalThis.${BINDING}
      if (window === top && location.href.startsWith(${JSON.stringify(this.#address)})) {
        const inspect = globalThis.inspect;
        (() => {
          const settings = ${JSON.stringify(settings)}
          const format = (${createPlainDataFormat})(${pageBinaryText})
          ${transportScript}
        })();
        (() => {
          ${this.#options.bridgeScript}
        })()
      }
    }`
  }

  async #answerRequest(request: Extract<DevToolsEvent, { method: 'Fetch.requestPaused' }>['params']) {
    const { requestId, resourceType, frameId } = request
    const { protocol, origin, pathname, href } = new URL(request.request.url)
    // A paused request waits until it is answered under its id. It may be gone by then, and such
    // an error has no consequence.
    const answer = (method: string, details: object = {}) =>
      this.#devTools.send(`Fetch.${method}`, { requestId, ...details }).catch(() => {})
    // Without a file the answer is a 404 with no body. Nothing is stored, so a reload reads the
    // folder again.
    const fulfill = (file: Awaited<ReturnType<typeof readPageFile>>) =>
      answer('fulfillRequest', {
        responseCode: file ? 200 : 404,
        responseHeaders: [
          { name: 'Content-Type', value: file?.contentType ?? 'text/plain' },
          { name: 'Cache-Control', value: 'no-store' },
        ],
        body: file?.content.toString('base64'),
      })

    // The page's own data and blobs, and the browser's developer tools.
    if (!['http:', 'https:', 'file:'].includes(protocol)) return answer('continueRequest')

    const { page, icon } = this.#options
    // The main frame has the same id as its target, which sets the window's own navigation apart
    // from documents in frames.
    const isPageItself = frameId === this.#target?.targetId && resourceType === 'Document'
    // The query and fragment don't count: the address followed by ?a=1 passes, while a further
    // path such as other.html is aborted.
    if (isPageItself && href.split(/[?#]/)[0] !== this.#address) {
      // The window then stays where it is.
      return answer('failRequest', { errorReason: 'Aborted' })
    }
    if (origin === new URL(this.#address).origin) {
      // The window's icon takes precedence over one in the folder or on the development server.
      if (pathname === '/favicon.ico' && icon) return fulfill(await readFileAsPage(icon))
      if (!('folder' in page)) return answer('continueRequest')
      const file = await readPageFile(page.folder, href)
      // A missing main document has to fail: the navigation then returns an error text that is
      // reported, whereas a 404 would count as a page that loaded. Other missing files get the
      // 404.
      return isPageItself && !file ? answer('failRequest', { errorReason: 'Failed' }) : fulfill(file)
    }
    // Messages show images and videos from the web.
    const isShown = protocol !== 'file:' && ['Image', 'Media'].includes(resourceType)
    // An image from another web origin goes through, but a script, a fetch or a frame's document
    // from there is blocked, and so is an image from a file address.
    return isShown ? answer('continueRequest') : answer('failRequest', { errorReason: 'BlockedByClient' })
  }

  async #take(text: string) {
    const message = decode(text) as PageMessage
    switch (message.kind) {
      case 'state':
        // The host doesn't ask for these two; they hold what the page last reported.
        this.isVisible = message.isVisible
        this.isFocused = message.isFocused
        break
      case 'open':
        this.#services.openExternal(message.address)
        break
      case 'locate':
        // The id has two uses here: it marks the answer, and it tells the page which file is
        // meant.
        await this.#answer(message.id, () => this.#locateFile(message.id))
        break
      case 'invoke':
        await this.#answer(message.id, () => this.#services.invoke(message.channel, message.values))
    }
  }

  async #answer(id: number, work: () => unknown) {
    // The port is remembered before the work starts, to notice afterwards whether the page was
    // replaced.
    const port = this.#port
    let answer: string
    try {
      // The encoding is inside the try, so a value that can't be encoded is answered as an error
      // instead of leaving the page waiting.
      answer = encode({ id, value: await work() })
    } catch (error) {
      answer = encode({ id, error: getErrorMessage(error) })
    }
    // A page that was loaded anew meanwhile knows nothing of the request.
    if (port === this.#port) await this.#call('answer', answer).catch(() => {})
  }

  async #locateFile(id: number) {
    // The page's file comes back as a handle, and the browser tells the path behind it.
    const { result } = await this.#call('fileOf', id)
    const { path: file } = await this.#sendToPage<{ path: string }>('DOM.getFileInfo', {
      objectId: result.objectId,
    })
    // A handle keeps its object in the page's memory until it is released.
    await this.#sendToPage('Runtime.releaseObject', { objectId: result.objectId })
    return file
  }

  /** Calls a function of the page's port. */
  async #call(name: 'answer' | 'announce' | 'fileOf', value: unknown): Promise<{ result: RemoteObject }> {
    if (!this.#port) throw new Error('The page is not connected')
    // The value travels as an argument and isn't part of the function's text, so its content can't
    // change what runs. The result is left as a handle, which the search for a file's path depends
    // on.
    return await this.#sendToPage('Runtime.callFunctionOn', {
      objectId: this.#port.objectId,
      functionDeclaration: `function (value) { return this.${name}(value) }`,
      arguments: [{ value }],
    })
  }
}

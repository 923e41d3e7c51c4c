import type { EditCommand, PageConsoleMessage, WindowOptions } from '#main/shell/desktop-shell.ts'
import { Listeners } from '#shared/utils/listeners.ts'
import type { DevTools, DevToolsEvent, PageSession } from './devtools.ts'
import { PageConnection, type PageServices } from './page-connection.ts'
import { answerRequest, type PageSource } from './page-requests.ts'

/**
 * The page's storage and permissions belong to this origin. Its requests never reach a network. Names below
 * `localhost` count as secure also without https, which would keep out images from http addresses.
 */
const BUILT_PAGE_ADDRESS = 'http://korvane.localhost/'
/** A page that crashes again within this time isn't loaded anew. */
const CRASH_INTERVAL = 10_000

/** One life of the window's page, from a browser's start until the user or the host closes it. */
export class WindowPage {
  readonly loaded = new Listeners()
  readonly failed = new Listeners<[string]>()
  readonly console = new Listeners<[PageConsoleMessage]>()
  readonly #devTools: DevTools
  readonly #options: WindowOptions
  readonly #services: PageServices
  readonly #source: PageSource
  readonly #opened = Promise.withResolvers<void>()
  readonly #closed = Promise.withResolvers<void>()
  #target?: { targetId: string; sessionId: string; connection: PageConnection }
  /** False while the browser shows its first, empty page or an error. */
  #showsPage = false
  #lastCrash = 0

  constructor(devTools: DevTools, options: WindowOptions, services: PageServices) {
    this.#devTools = devTools
    this.#options = options
    this.#services = services
    const { page, icon } = options
    const place =
      'folder' in page
        ? { address: BUILT_PAGE_ADDRESS, folder: page.folder }
        : { address: new URL('/', page.developmentServer).href }
    this.#source = { ...place, icon }
    // Whoever waits for it learns of a failure; there may be nobody.
    this.#opened.promise.catch(() => {})
    devTools.events.add((event) => this.#receive(event))
  }

  /** Settles when the window was closed by its user. */
  get closed(): Promise<void> {
    return this.#closed.promise
  }

  get isVisible(): boolean {
    return this.#target?.connection.isVisible !== false
  }

  get isFocused(): boolean {
    return this.#target?.connection.isFocused === true
  }

  /** Loads the page into the browser's first window. Resolves when it hears events, has failed or was closed. */
  async open(): Promise<void> {
    await Promise.all([
      this.#devTools.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      this.#devTools.send('Browser.grantPermissions', {
        origin: new URL(this.#source.address).origin,
        permissions: ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite'],
      }),
      this.#devTools.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
    ])
    await Promise.race([this.#opened.promise, this.#closed.promise])
  }

  announce(event: string, payload: unknown[]): void {
    this.#target?.connection.announce(event, payload)
  }

  /** Resolves as soon as the page does anything at all. */
  async respond(): Promise<void> {
    await this.#sendToPage('Runtime.evaluate', { expression: '0' })
  }

  /** A key that only runs the command. */
  async edit(command: EditCommand): Promise<void> {
    await this.#sendToPage('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
  }

  async readImage(address: string): Promise<Uint8Array> {
    const resource = { frameId: this.#target?.targetId, url: address }
    const { content, base64Encoded } = await this.#sendToPage<{ content: string; base64Encoded: boolean }>(
      'Page.getResourceContent',
      resource,
    )
    return Buffer.from(content, base64Encoded ? 'base64' : 'utf8')
  }

  async focus(): Promise<void> {
    await this.#sendToPage('Page.bringToFront')
  }

  async setWindowState(windowState: 'minimized' | 'normal'): Promise<void> {
    const { windowId } = await this.#devTools.send<{ windowId: number }>('Browser.getWindowForTarget', {
      targetId: this.#target?.targetId,
    })
    await this.#devTools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }

  #sendToPage<Result>(method: string, params?: object): Promise<Result> {
    return this.#devTools.send<Result>(method, params, this.#target?.sessionId)
  }

  #receive(event: DevToolsEvent) {
    switch (event.method) {
      case 'Target.attachedToTarget':
        return this.#attach(event.params.targetInfo, event.params.sessionId)
      case 'Target.detachedFromTarget':
        if (event.params.sessionId === this.#target?.sessionId) this.#closed.resolve()
        return
      case 'Fetch.requestPaused':
        return void answerRequest(this.#devTools, event.params, this.#source, this.#target?.targetId)
    }
    if (!this.#target || event.sessionId !== this.#target.sessionId) return
    this.#target.connection.receive(event)

    switch (event.method) {
      case 'Runtime.inspectRequested':
        this.#opened.resolve()
        break
      case 'Page.frameNavigated': {
        const { parentId, url } = event.params.frame
        if (!parentId) this.#showsPage = url.startsWith(this.#source.address)
        break
      }
      case 'Page.loadEventFired':
        if (!this.#showsPage) break
        // There is nothing to go back to.
        this.#sendToPage('Page.resetNavigationHistory').catch(() => {})
        this.loaded.call()
        this.#opened.resolve()
        break
      case 'Inspector.targetCrashed':
        this.#recover()
        break
      case 'Runtime.consoleAPICalled': {
        const { type, args, stackTrace } = event.params
        const { url = '', lineNumber = 0 } = stackTrace?.callFrames[0] ?? {}
        const text = args.map(({ value, description }) => value ?? description).join(' ')
        this.console.call({ level: type, text, source: url, line: lineNumber + 1 })
        break
      }
      case 'Runtime.exceptionThrown': {
        const { text, exception, url = '', lineNumber } = event.params.exceptionDetails
        const description = exception?.description ?? text
        this.console.call({ level: 'error', text: description, source: url, line: lineNumber + 1 })
      }
    }
  }

  #attach({ targetId, url }: { targetId: string; url: string }, sessionId: string) {
    if (!this.#target) {
      const send: PageSession = (method, params) => this.#devTools.send(method, params, sessionId)
      const connection = new PageConnection(send, this.#source, this.#services, this.#options.findSubject)
      this.#target = { targetId, sessionId, connection }
      this.#start(connection).catch(this.#opened.reject)
    } else if (!url.startsWith('devtools:')) {
      // The window has no other beside it but its developer tools.
      this.#devTools.send('Target.closeTarget', { targetId }).catch(() => {})
    }
  }

  async #start(connection: PageConnection) {
    const { title, bridgeScript } = this.#options
    await Promise.all([this.#sendToPage('Page.enable'), connection.prepare(title, bridgeScript)])
    await this.#load()
  }

  async #load() {
    const { address } = this.#source
    const { errorText } = await this.#sendToPage<{ errorText?: string }>('Page.navigate', { url: address })
    if (!errorText) return
    this.failed.call(`${errorText} (${address})`)
    this.#opened.resolve()
  }

  #recover() {
    this.failed.call('The page has crashed')
    const isRepeated = Date.now() - this.#lastCrash < CRASH_INTERVAL
    this.#lastCrash = Date.now()
    if (!isRepeated) this.#load().catch(() => {})
  }
}

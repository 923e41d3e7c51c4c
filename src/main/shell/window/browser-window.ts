import type {
  CancelableEvent,
  EditCommand,
  PageConsoleMessage,
  ShellWindow,
  WindowOptions,
} from '#main/shell/desktop-shell.ts'
import { hasDisplay } from '#main/shell/display.ts'
import { isAllowed } from '#main/shell/is-allowed.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { Listeners } from '#shared/utils/listeners.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withTimeout } from '#shared/utils/waiting.ts'
import { type BrowserProcess, startBrowser } from './browser-process.ts'
import { messageFolderOf, prepareProfile } from './browser-profile.ts'
import { requireRecentBrowser } from './find-browser.ts'
import type { PageServices } from './page-connection.ts'
import { WindowPage } from './window-page.ts'

const logger = createLogger('Shell')
const LONGEST_TIMER = 2 ** 31 - 1
/** A browser's first start from a slow disk takes a while. */
const OPEN_TIMEOUT = 30_000
/** A browser that doesn't answer for so long hangs. */
const ANSWER_TIMEOUT = 5000

export interface BrowserWindowServices extends Omit<PageServices, 'messageFolder'> {
  /** The browser's program file. */
  browser: string
  profileFolder: string
}

/** The window as a browser in app mode, which runs only while the window is shown. */
export class BrowserWindow implements ShellWindow {
  readonly #options: WindowOptions
  readonly #services: BrowserWindowServices
  readonly #closeRequested = new Listeners<[CancelableEvent]>()
  readonly #destroyed = new Listeners()
  readonly #pageLoaded = new Listeners()
  readonly #pageFailed = new Listeners<[string]>()
  readonly #pageConsole = new Listeners<[PageConsoleMessage]>()
  /** A hidden window may be all that the host has, and the host must go on. */
  readonly #keepAlive = setInterval(() => {}, LONGEST_TIMER)
  #shown?: { browser: BrowserProcess; page: WindowPage; isOnDisplay: boolean }
  #destruction?: Promise<void>
  #lastStep: Promise<unknown> = Promise.resolve()

  constructor(options: WindowOptions, services: BrowserWindowServices) {
    this.#options = options
    this.#services = services
  }

  /** A browser that doesn't start is logged, and leaves the window hidden. */
  show(): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#destruction || (await this.#isUsable())) return
      await this.#endBrowser()
      let browser: BrowserProcess | undefined
      try {
        browser = await this.#startBrowser()
        await this.#openPage(browser)
      } catch (error) {
        const isHiddenMeanwhile = browser && !this.#shown
        if (isHiddenMeanwhile) return
        await this.#endBrowser()
        logger.error('窗口无法打开:', getErrorMessage(error), (await browser?.ended) ?? '')
      }
    })
  }

  /** The user can't even close the window of a browser or page that hangs, nor see one that began without a display. */
  async #isUsable(): Promise<boolean> {
    if (!this.#shown) return false
    if (hasDisplay() && !this.#shown.isOnDisplay) return false
    try {
      await withTimeout(this.#shown.page.respond(), ANSWER_TIMEOUT)
      return true
    } catch (error) {
      logger.warn('窗口没有响应，重新启动:', getErrorMessage(error))
      return false
    }
  }

  async #openPage(browser: BrowserProcess) {
    const page = new WindowPage(browser.devTools, this.#options, {
      ...this.#services,
      messageFolder: messageFolderOf(this.#services.profileFolder),
    })
    page.loaded.add(() => this.#pageLoaded.call())
    page.failed.add((description) => this.#pageFailed.call(description))
    page.console.add((message) => this.#pageConsole.call(message))
    this.#shown = { browser, page, isOnDisplay: hasDisplay() }
    void page.closed.then(() => this.#handleClosed(page))
    void browser.ended.then((lastWords) => this.#handleEnded(page, lastWords))
    const opening = Promise.all([requireRecentBrowser(browser.devTools), page.open()])
    const opened = Promise.race([opening, browser.ended])
    await withTimeout(opened, OPEN_TIMEOUT, '浏览器没有响应，或不允许远程调试')
  }

  async hide(): Promise<void> {
    // At once: the window may still be waiting for its page.
    const ending = this.#endBrowser()
    await this.#inTurn(async () => {
      await ending
      await this.#endBrowser()
    })
  }

  async #endBrowser() {
    const { browser } = this.#shown ?? {}
    this.#shown = undefined
    await browser?.end()
  }

  destroy(): Promise<void> {
    this.#destruction ??= this.#destroy()
    return this.#destruction
  }

  async #destroy() {
    await this.hide()
    clearInterval(this.#keepAlive)
    this.#destroyed.call()
  }

  focus(): Promise<void> {
    return this.#withPage((page) => page.focus())
  }

  minimize(): Promise<void> {
    return this.#withPage((page) => page.setWindowState('minimized'))
  }

  restore(): Promise<void> {
    return this.#withPage((page) => page.setWindowState('normal'))
  }

  edit(command: EditCommand): Promise<void> {
    return this.#withPage((page) => page.edit(command))
  }

  async readImage(address: string): Promise<Uint8Array> {
    if (!this.#shown) throw new Error('The window is hidden')
    return await this.#shown.page.readImage(address)
  }

  isVisible(): boolean {
    return this.#shown !== undefined
  }

  isMinimized(): boolean {
    return this.#shown?.page.isVisible === false
  }

  isFocused(): boolean {
    return this.#shown?.page.isFocused === true
  }

  isDestroyed(): boolean {
    return this.#destruction !== undefined
  }

  send(channel: string, ...payload: unknown[]): void {
    this.#shown?.page.announce(channel, payload)
  }

  onCloseRequested(listener: (event: CancelableEvent) => void) {
    return this.#closeRequested.add(listener)
  }

  onDestroyed(listener: () => void) {
    return this.#destroyed.add(listener)
  }

  onPageLoaded(listener: () => void) {
    return this.#pageLoaded.add(listener)
  }

  onPageFailed(listener: (description: string) => void) {
    return this.#pageFailed.add(listener)
  }

  onPageConsole(listener: (message: PageConsoleMessage) => void) {
    return this.#pageConsole.add(listener)
  }

  /** One browser must have left the profile before the next may use it. */
  #inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
    const result = this.#lastStep.then(step)
    this.#lastStep = result.catch(() => {})
    return result
  }

  /** A window that closes meanwhile has nothing left to do. */
  async #withPage(action: (page: WindowPage) => Promise<void>) {
    if (this.#shown) await action(this.#shown.page).catch(() => {})
  }

  async #startBrowser() {
    const { title, backgroundColor, width, height, page } = this.#options
    const { profileFolder, browser } = this.#services
    const { knowsWindowPlace } = await prepareProfile(profileFolder)
    const browserArguments = [`--user-data-dir=${profileFolder}`, `--class=${title}`]
    if (!knowsWindowPlace) browserArguments.push(`--window-size=${width},${height}`)
    if ('developmentServer' in page) browserArguments.push('--auto-open-devtools-for-tabs')
    const debuggingPort = process.env.KORVANE_WINDOW_DEBUGGING_PORT
    if (debuggingPort) browserArguments.push(`--remote-debugging-port=${debuggingPort}`)

    // Nothing can answer for the page yet; until then the window shows its colour. At the very first its title is this
    // address up to the question mark, which is hidden in the colour.
    const colors = `bgcolor="${backgroundColor}" text="${backgroundColor}"`
    const firstPage = encodeURIComponent(`<title>${title}</title><body ${colors}>`)
    if (hasDisplay()) browserArguments.push(`--app=data:text/html,?${firstPage}`)
    else browserArguments.push('--headless', 'about:blank')
    return startBrowser(browser, browserArguments)
  }

  /** The user closed the window, so its page is gone already. */
  async #handleClosed(page: WindowPage) {
    if (this.#shown?.page !== page) return
    const isAccepted = isAllowed(this.#closeRequested)
    if (isAccepted) await this.destroy()
    else await this.hide()
  }

  #handleEnded(page: WindowPage, lastWords: string) {
    if (this.#shown?.page !== page) return
    this.#shown = undefined
    logger.error('窗口的浏览器意外结束，下次显示窗口时重新启动:', lastWords)
  }
}

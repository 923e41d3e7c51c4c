/*
 * Looks for new versions, fetches them and restarts the program into them, telling the page about
 * finds, progress and failures. Check, download and install all run through #tellFailure, which
 * reports an error and passes it on. A download remembers its version for install and, unless
 * something fails meanwhile, starts the installation itself shortly after. setupAutoUpdater
 * registers the page's handlers and plans the first check.
 */
import { fileURLToPath } from 'node:url'
import type { DesktopShell } from '#main/shell/desktop-shell.ts'
import type { PageEvents } from '#main/utils/page-events.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { sleep } from '#shared/utils/waiting.ts'
import type { DesktopContext } from './desktop.ts'
import { findGitReleases, type Releases } from './git-releases.ts'

const logger = createLogger('Updater')
/**
 * Ends with a separator, as the URL resolves to a folder: from /k/src/main/app/updater.ts it gives
 * /k/. The script path given to restart relies on that.
 */
const PROJECT_FOLDER = fileURLToPath(new URL('../../..', import.meta.url))
const FIRST_CHECK_DELAY = 10_000
/** The page hears of the finished download before it ends. */
const INSTALL_DELAY = 150

/** Brings new versions: looks for them by itself, downloads and installs them when the user says so. */
export class Updater {
  readonly #releases: Releases
  readonly #desktop: Pick<DesktopContext, 'shell' | 'setQuitting'>
  readonly #pageEvents: PageEvents
  #downloadedVersion?: string
  /**
   * Set when a download starts and cleared by a failure of any operation, even a check running at
   * the same time.
   */
  #installAfterDownload = false
  #isRestarting = false

  constructor(
    releases: Releases,
    desktop: Pick<DesktopContext, 'shell' | 'setQuitting'>,
    pageEvents: PageEvents,
  ) {
    this.#releases = releases
    this.#desktop = desktop
    this.#pageEvents = pageEvents
  }

  check(): Promise<{ isUpdateAvailable: boolean; updateInfo: { version: string } }> {
    return this.#tellFailure(async () => {
      logger.info('正在检查更新...')
      const { version, isNewer } = await this.#releases.findLatest()
      if (!isNewer) logger.info('已是最新版本:', version)
      this.#pageEvents.send(isNewer ? 'update-available' : 'update-not-available', { version })
      return { isUpdateAvailable: isNewer, updateInfo: { version } }
    })
  }

  /** Ends with the download; the installation follows by itself. */
  download(): Promise<void> {
    return this.#tellFailure(async () => {
      this.#installAfterDownload = true
      // Asked anew, so the version fetched can be newer than the one that check() announced.
      const { version } = await this.#releases.findLatest()
      await this.#releases.download(version, (percent) =>
        this.#pageEvents.send('update-download-progress', { percent }),
      )
      this.#downloadedVersion = version
      this.#pageEvents.send('update-downloaded', undefined)
      // Not awaited, so the download's promise settles before the installation begins. The empty
      // catch loses nothing: install() has already logged the error and told the page.
      if (this.#installAfterDownload) void sleep(INSTALL_DELAY).then(() => this.install().catch(() => {}))
    })
  }

  install(): Promise<void> {
    return this.#tellFailure(async () => {
      if (this.#isRestarting) return
      if (!this.#downloadedVersion) throw new Error('没有已下载的更新')
      // Set before the first await, so a second call in the meantime returns at once; after a
      // failed installation it is cleared to allow another try.
      this.#isRestarting = true
      try {
        await this.#releases.install(this.#downloadedVersion)
      } catch (error) {
        this.#isRestarting = false
        throw error
      }
      this.#desktop.setQuitting(true)
      this.#desktop.shell.restart([`${PROJECT_FOLDER}scripts/setup.js`, 'start'])
    })
  }

  async #tellFailure<Result>(action: () => Promise<Result>): Promise<Result> {
    try {
      return await action()
    } catch (error) {
      this.#installAfterDownload = false
      const message = getErrorMessage(error)
      logger.error('错误:', message)
      this.#pageEvents.send('update-error', { message: message || '更新失败' })
      throw error
    }
  }
}

/** In development, and where Korvane doesn't run in a clone, there are no updates: the operations answer nothing. */
export function setupAutoUpdater(desktop: DesktopContext, pageEvents: PageEvents): void {
  const releases = process.env.KORVANE_DEVELOPMENT_SERVER ? undefined : findGitReleases(PROJECT_FOLDER)
  const updater = releases && new Updater(releases, desktop, pageEvents)
  registerUpdateIpcHandlers(desktop.shell, updater)
  const checkFirst = () =>
    updater?.check().catch((error) => logger.error('启动自动检查失败:', getErrorMessage(error)))
  // unref() keeps this timer from holding the process open for ten seconds.
  setTimeout(checkFirst, FIRST_CHECK_DELAY).unref()
}

function registerUpdateIpcHandlers(shell: Pick<DesktopShell, 'handle'>, updater?: Updater): void {
  shell.handle('update:check', () => updater?.check())
  shell.handle('update:download', () => updater?.download())
  shell.handle('update:install', () => updater?.install())
}

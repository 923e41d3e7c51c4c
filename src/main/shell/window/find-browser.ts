/*
 * Picks the browser program for the window and checks that it is recent enough. A path set in the
 * environment decides alone; otherwise the platform gives a list of candidate paths, best first,
 * and the first that exists wins. If none does, the error carries an install command that suits
 * the system. The version is checked separately, by asking a browser that already runs.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { DevTools } from './devtools.ts'

/** The page uses what came with this version. */
const OLDEST_VERSION = 140

const LINUX_BROWSERS = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
]
const MAC_BROWSERS = ['Google Chrome', 'Chromium', 'Microsoft Edge']
const WINDOWS_BROWSERS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
]

const LINUX_INSTALL_COMMANDS = {
  'apt-get': 'sudo apt-get install chromium',
  dnf: 'sudo dnf install chromium',
  pacman: 'sudo pacman -S chromium',
  zypper: 'sudo zypper install chromium',
}

/** The window can't be shown: no browser is installed, or the one that the settings name isn't there. */
export class BrowserMissingError extends Error {
  override name = 'BrowserMissingError'
}

/**
 * Whatever is left out comes from the running process and the real disk.
 */
export interface BrowserSearch {
  platform?: NodeJS.Platform
  environment?: NodeJS.ProcessEnv
  exists?: (file: string) => boolean
}

/** The program file of an installed browser that can show the window. */
export function findBrowser({
  platform = process.platform,
  environment = process.env,
  exists = existsSync,
}: BrowserSearch = {}): string {
  const configured = environment.KORVANE_BROWSER_PATH
  if (configured) {
    if (exists(configured)) return configured
    throw new BrowserMissingError(`KORVANE_BROWSER_PATH 指定的浏览器不存在: ${configured}`)
  }
  // With the PATH `/usr/local/bin:/usr/bin`, `chromium` gives `/usr/local/bin/chromium`, then
  // `/usr/bin/chromium`.
  const searchPath = (program: string) =>
    (environment.PATH ?? '').split(':').map((folder) => path.posix.join(folder, program))

  const browser = browserFiles(platform, environment, searchPath).find(exists)
  if (browser) return browser

  let command = 'sudo apt-get install chromium'
  if (platform === 'darwin') command = 'brew install --cask google-chrome'
  else if (platform === 'win32') command = 'winget install Google.Chrome'
  else {
    for (const [program, install] of Object.entries(LINUX_INSTALL_COMMANDS)) {
      // The last package manager found wins; with none, the command for `apt-get` stays.
      if (searchPath(program).some(exists)) command = install
    }
  }
  throw new BrowserMissingError(
    `窗口需要 Chrome、Chromium 或 Edge，但未找到。请安装: ${command}（或用 KORVANE_BROWSER_PATH 指定其路径）`,
  )
}

export async function requireRecentBrowser(devTools: Pick<DevTools, 'send'>): Promise<void> {
  const { product } = await devTools.send<{ product: string }>('Browser.getVersion')
  // `Edg/99.0.1150.30` loses all up to the slash and is read as 99, which is too old. A product
  // without a number gives NaN, which fails the comparison and is refused too.
  if (Number.parseInt(product.replace(/^.*\//, ''), 10) >= OLDEST_VERSION) return
  throw new Error(`浏览器版本过旧（${product}），请更新到 ${OLDEST_VERSION} 或更新版本`)
}

function browserFiles(
  platform: NodeJS.Platform,
  environment: NodeJS.ProcessEnv,
  searchPath: (program: string) => string[],
): string[] {
  if (platform === 'darwin') {
    // Names go before folders: Chrome in the user's own folder is preferred to Chromium in the
    // shared one.
    return MAC_BROWSERS.flatMap((name) =>
      ['/Applications', `${environment.HOME}/Applications`].map(
        (folder) => `${folder}/${name}.app/Contents/MacOS/${name}`,
      ),
    )
  }
  if (platform === 'win32') {
    // A variable may be unset, and `join` throws on undefined, hence the filter below.
    const folders = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA]
    return WINDOWS_BROWSERS.flatMap((file) =>
      folders.filter((folder) => folder !== undefined).map((folder) => path.win32.join(folder, file)),
    )
  }
  // Here too the name counts first, so a better browser late in the PATH beats a lesser one early
  // in it.
  return LINUX_BROWSERS.flatMap(searchPath)
}

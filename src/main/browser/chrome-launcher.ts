/*
 * Looks for an installed Chrome or Chromium and starts it with a remote debugging port. The search
 * lists candidate files, the fixed install locations before the folders of `PATH`, and takes the
 * first that exists. Platform, environment and existence check can be passed in, so the search for
 * one system can run on another; the launch uses the defaults.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import path from 'node:path'
import { getUserHomeDir, pathRules } from '#main/base/paths.ts'
import { createLogger } from '#shared/utils/logger.ts'

const LINUX_NAMES = ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser']

const logger = createLogger('Browser')

export interface ChromeSearch {
  platform?: NodeJS.Platform
  environment?: NodeJS.ProcessEnv
  exists?: (file: string) => boolean
}

export interface ChromeLaunch {
  chromePath: string
  userDataDir: string
  args: string[]
}

/** The user's Chrome: where it is usually installed, else on the search path. */
export function findChromeExecutable({
  platform = process.platform,
  environment = process.env,
  exists = existsSync,
}: ChromeSearch = {}): string | undefined {
  const rules = pathRules(platform)
  const names = platform === 'win32' ? ['chrome.exe'] : LINUX_NAMES
  const folders = (environment.PATH ?? '').split(rules.delimiter).filter(Boolean)
  // Names come before folders: `google-chrome` in the last folder wins over `chromium` in the
  // first.
  const onPath = names.flatMap((name) => folders.map((folder) => rules.join(folder, name)))
  return [...getChromeExecutableCandidates(platform, environment), ...onPath].find(exists)
}

function getChromeExecutableCandidates(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): string[] {
  if (platform === 'darwin') return ['/Applications/Google Chrome.app/Contents/MacOS/Google Chrome']
  if (platform !== 'win32') return LINUX_NAMES.map((name) => `/usr/bin/${name}`)
  const { PROGRAMFILES, LOCALAPPDATA, USERPROFILE = 'C:\\Users\\Default' } = environment
  return [
    PROGRAMFILES || 'C:\\Program Files',
    environment['PROGRAMFILES(X86)'] || 'C:\\Program Files (x86)',
    LOCALAPPDATA || path.win32.join(USERPROFILE, 'AppData\\Local'),
  ].map((folder) => path.win32.join(folder, 'Google\\Chrome\\Application\\chrome.exe'))
}

/**
 * Starts a Chrome that agents can drive, with a profile of its own beside the user's. It outlives the host, and doesn't
 * listen yet when this returns.
 */
export function launchChromeWithDebugging(port: number): ChromeLaunch {
  const chromePath = findChromeExecutable()
  if (!chromePath) {
    throw new Error('Chrome 浏览器未安装或不在默认路径，请安装 Google Chrome，或确认 chrome.exe 已加入 PATH')
  }
  const userDataDir = path.join(getUserHomeDir(), '.korvane', 'browser-profile')
  const args = [
    `--remote-debugging-port=${port}`,
    `--user-data-dir=${userDataDir}`,
    '--no-first-run',
    '--no-default-browser-check',
  ]
  const chrome = spawn(chromePath, args, { detached: true, stdio: 'ignore' })
  // A failed start is reported only after this function has returned, so it can't be thrown to the
  // caller. Without a listener the `error` event would become an uncaught exception in the host.
  chrome.on('error', (error) => logger.error('Chrome 启动失败:', error.message))
  // Together with `detached` and the ignored streams, this lets the host exit while the browser
  // runs on.
  chrome.unref()
  return { chromePath, userDataDir, args }
}

import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { DevTools } from './devtools.ts'

/** How long a browser may take to end before it is killed. */
const END_TIMEOUT = 3000
/** How much of its error output tells why a browser ended. */
const LONGEST_LAST_WORDS = 2000

/** No address answers here: what the browser would fetch for itself stays unfetched. */
const NOWHERE = 'https://127.0.0.1:9'

const SWITCHES = [
  '--remote-debugging-pipe',
  // Without the bars that warn of other switches here or of missing keys for the browser maker's services.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--use-mock-keychain',
  '--ozone-platform-hint=auto',
  // A covered window goes on working, and counts as visible.
  '--disable-backgrounding-occluded-windows',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-url=${NOWHERE}`,
  // The sound of a notice must not wait for the first click.
  '--autoplay-policy=no-user-gesture-required',
  // Images of the web may come from the web alone, not from this machine or its network.
  '--enable-features=LocalNetworkAccessChecks',
  `--disable-features=${[
    'CalculateNativeWinOcclusion',
    'NetworkTimeServiceQuerying',
    'OptimizationGuideModelDownloading',
    'OptimizationHints',
    'Translate',
  ].join()}`,
]

export interface BrowserProcess {
  readonly devTools: DevTools
  /** Settles when the process has ended, with what it said last. */
  readonly ended: Promise<string>
  /** Ends the browser, by force if it doesn't end by itself. */
  end(): Promise<void>
}

export function startBrowser(program: string, browserArguments: string[]): BrowserProcess {
  const isRoot = process.getuid?.() === 0
  const child = spawn(
    program,
    // Root can't use the sandbox.
    [...SWITCHES, ...(isRoot ? ['--no-sandbox'] : []), ...browserArguments],
    // In a process group of its own: Ctrl+C in a terminal is for the host, which then ends its browser.
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: process.platform !== 'win32' },
  )
  const [, , errorOutput, input, output] = child.stdio
  const devTools = new DevTools(input as Writable, output as Readable)

  let errorText = ''
  errorOutput?.on('data', (chunk) => {
    errorText = `${errorText}${chunk}`.slice(-LONGEST_LAST_WORDS)
  })
  const ended = new Promise<string>((resolve) => {
    child.once('error', (error) => resolve(error.message))
    child.once('exit', (code, signal) => resolve(signal ?? explainEnd(code, errorText)))
  })

  killWithHost(child)

  return {
    devTools,
    ended,
    async end() {
      const timer = setTimeout(() => child.kill('SIGKILL'), END_TIMEOUT)
      devTools.send('Browser.close').catch(() => {})
      await ended
      clearTimeout(timer)
    },
  }
}

function explainEnd(code: number | null, errorText: string): string {
  if (errorText.includes('platform failed to initialize')) {
    const { WAYLAND_DISPLAY, DISPLAY } = process.env
    return `无法连接显示器 ${WAYLAND_DISPLAY || DISPLAY}`
  }
  return `exit code ${code}\n${errorText.trimEnd()}`
}

/** A browser that hangs doesn't notice the end of its host; a shell that waits for that then kills it. */
function killWithHost(browser: ChildProcess): void {
  if (process.platform === 'win32' || !browser.pid) return
  const script = 'read -r end; sleep 3; kill -s KILL -- "-$0"'
  const guard = spawn('/bin/sh', ['-c', script, `${browser.pid}`], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  })
  guard.on('error', () => {})
  browser.once('exit', () => guard.kill('SIGKILL'))
}

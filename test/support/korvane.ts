import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright-core'
import { expect, onTestFailed, onTestFinished } from 'vitest'

/** For whatever a test waits for in a page. */
const PAGE_TIMEOUT = 60_000

/** A user's home folder, in which a test starts the real program as often as it likes. */
export interface KorvaneHome extends AsyncDisposable {
  folder: string
  start(environment?: Record<string, string>): Promise<RunningKorvane>
  /** Everything that runs with this home folder; known on Linux only. */
  processes(): number[]
}

export interface RunningKorvane {
  /** The page in the program's window, once it is there. */
  page(): Promise<Page>
  /** What it has printed so far. */
  output(): string
  /** As when its terminal is closed. */
  closeOutput(): void
  /** Sends a signal, if one is given, and waits for the end. Answers the exit code, null when a signal killed the host. */
  end(signal?: NodeJS.Signals): Promise<number | null>
}

/** When the test fails, it shows what the program printed. */
export function createKorvaneHome(): KorvaneHome {
  const outputs: (() => string)[] = []
  onTestFailed(() => {
    for (const output of outputs) console.error(`Korvane printed:\n${output()}`)
  })
  // The program goes on after a fault that it hasn't caught.
  onTestFinished(() => {
    for (const output of outputs) expect(output()).not.toContain('未捕获的错误')
  })
  return openKorvaneHome((korvane) => outputs.push(korvane.output))
}

/** The same outside tests. */
export function openKorvaneHome(onStart: (korvane: RunningKorvane) => void = () => {}): KorvaneHome {
  const folder = mkdtempSync(join(tmpdir(), 'korvane-home-'))
  const hosts: ChildProcess[] = []

  return {
    folder,
    async start(environment) {
      const host = spawn(process.execPath, ['src/main/index.ts'], {
        env: { ...userEnvironment(folder), KORVANE_WINDOW_DEBUGGING_PORT: '0', ...environment },
        stdio: ['ignore', 'pipe', 'pipe'],
      })
      hosts.push(host)
      let output = ''
      for (const stream of [host.stdout, host.stderr]) {
        stream.setEncoding('utf8').on('data', (text: string) => {
          output += text
        })
      }
      const korvane: RunningKorvane = {
        page: () => findPage(host, folder),
        output: () => output,
        closeOutput() {
          host.stdout.destroy()
          host.stderr.destroy()
        },
        async end(signal) {
          if (signal) host.kill(signal)
          if (host.exitCode === null && host.signalCode === null) await once(host, 'exit')
          return host.exitCode
        },
      }
      onStart(korvane)
      return korvane
    },
    processes: () => findProcesses(folder),
    async [Symbol.asyncDispose]() {
      for (const host of hosts) host.kill('SIGKILL')
      for (const id of findProcesses(folder)) kill(id)
      await rm(folder, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

/** Nothing of the developer's own settings and services reaches the program. */
function userEnvironment(home: string): NodeJS.ProcessEnv {
  const { PATH, SystemRoot, DISPLAY } = process.env
  return {
    PATH,
    SystemRoot,
    DISPLAY,
    HOME: home,
    USERPROFILE: home,
    KORVANE_AGENT_API_PORT: '0',
    APPDATA: join(home, 'AppData', 'Roaming'),
    LOCALAPPDATA: join(home, 'AppData', 'Local'),
    TEMP: tmpdir(),
    NODE_COMPILE_CACHE: resolve('node_modules/.cache/host'),
  }
}

async function findPage(host: ChildProcess, home: string): Promise<Page> {
  const deadline = Date.now() + PAGE_TIMEOUT
  while (Date.now() < deadline) {
    if (host.exitCode !== null) throw new Error(`Korvane ended with code ${host.exitCode}.`)
    const browser = await connectToWindow(home).catch(() => undefined)
    const page = browser?.contexts()[0]?.pages()[0]
    if (page) {
      page.setDefaultTimeout(PAGE_TIMEOUT)
      await page.locator('#root > *').first().waitFor()
      return page
    }
    await browser?.close()
    await delay(50)
  }
  throw new Error('The window shows no page.')
}

/** The browser's own note tells its port and a path that no other browser answers to. */
async function connectToWindow(home: string): Promise<Browser> {
  const dataFolder = { darwin: 'Library/Application Support', win32: 'AppData/Roaming' }[
    process.platform as string
  ]
  const note = join(home, dataFolder ?? '.config', 'korvane', 'window', 'DevToolsActivePort')
  const [port, path] = readFileSync(note, 'utf8').split('\n')
  return await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`)
}

function findProcesses(home: string): number[] {
  if (process.platform !== 'linux') return []
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(Number)
    .filter((id) => {
      try {
        return readFileSync(`/proc/${id}/environ`, 'utf8').includes(`HOME=${home}\0`)
      } catch {
        return false // It has ended, or belongs to another user.
      }
    })
}

function kill(id: number) {
  try {
    process.kill(id, 'SIGKILL')
  } catch {
    // It has ended.
  }
}

// How long the program takes from its start to its loaded page, beside a bare browser that loads the same page. All
// have run before, as on any day but the first. Aim: 1.3 times the browser.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '#main/shell/window/find-browser.ts'
import { readPageFile } from '#main/shell/window/page-files.ts'
import { setup, teardown } from '#test/support/display.ts'

/**
 * Round 0 starts each program once without keeping its time, so the kept rounds find whatever it
 * left in the shared home folder. With 1 and 5, each program starts six times and keeps five
 * times.
 */
const WARM_UPS = 1
const STARTS = 5

const home = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
const server = createServer(async ({ url = '/' }, response) => {
  // The page reports its own load event through this path, and the server passes it on as an event
  // that `browser` waits for.
  if (url === '/loaded') server.emit('loaded')
  const file = await readPageFile('dist', `http://localhost${url}`)
  response.setHeader('Content-Type', file?.contentType ?? 'text/plain')
  response.write(file?.content ?? '')
  // Only the page itself gets the script, behind its own content; its assets are sent unchanged.
  response.end(url === '/' ? '<script>addEventListener("load", () => fetch("/loaded"))</script>' : '')
})

/** Each starts the program and answers once its page is loaded. */
const programs = {
  async browser() {
    const { port } = server.address() as AddressInfo
    const switches = [
      '--no-first-run',
      '--disable-background-networking',
      '--disable-sync',
      '--disable-extensions',
    ]
    // Chromium refuses to start as root while its sandbox is on.
    if (process.getuid?.() === 0) switches.push('--no-sandbox')
    const profile = `--user-data-dir=${join(home, 'browser')}`
    const browser = start(findBrowser(), [...switches, profile, `--app=http://127.0.0.1:${port}/`])
    // Nothing is awaited between the start and this line, so the page can't report before someone
    // listens.
    await once(server, 'loaded')
    return browser
  },
  'node src/main/index.ts': () => startKorvane(process.execPath, 'src/main/index.ts'),
  'npm start': () => startKorvane('npm', 'start'),
}

async function startKorvane(program: string, ...programArguments: string[]): Promise<ChildProcess> {
  const korvane = start(program, programArguments)
  // Output is read only up to the line that tells of the loaded page. If it ends earlier, the loop
  // runs out and the error below stops the benchmark.
  for await (const text of korvane.stdout ?? []) if (`${text}`.includes('窗口加载完成')) return korvane
  throw new Error(`${program} ended before its page was loaded.`)
}

function start(program: string, programArguments: string[]): ChildProcess {
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: '' }
  // In a group of its own, so that npm's programs end with it.
  return spawn(program, programArguments, { env, stdio: ['ignore', 'pipe', 'ignore'], detached: true })
}

const times = new Map<string, number[]>()
try {
  await setup()
  // Port 0 lets the system pick a free one. `browser` reads it from the server's address, so
  // listening has to come before the first round.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  for (let round = 0; round < WARM_UPS + STARTS; round++) {
    for (const [name, startProgram] of Object.entries(programs)) {
      const startedAt = performance.now()
      const program = await startProgram()
      const time = performance.now() - startedAt
      if (round >= WARM_UPS) times.set(name, [...(times.get(name) ?? []), time])
      // A negative number signals the whole process group, which exists because of `detached`.
      // Under `npm start` the spawned process is npm, and the program runs beneath it.
      process.kill(-program.pid!, 'SIGTERM')
      // A process that already ended with a code won't emit `exit` again, and waiting for it would
      // never finish. Otherwise the wait keeps this process from overlapping with the next start.
      if (program.exitCode === null) await once(program, 'exit')
    }
  }
} finally {
  server.close()
  teardown()
  // Only the first process of each group was waited for. Others may still be writing here, hence
  // the retries.
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
}

/**
 * Sorts the given array in place. Of five values it takes index 2, the middle one.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!
const browserTime = median(times.get('browser')!)
// The browser is listed as well, with a ratio of 1.00, as it is measured against itself.
for (const [name, values] of times) {
  const time = median(values)
  console.log(`${name}: ${time.toFixed(0)} ms (× ${(time / browserTime).toFixed(2)})`)
}

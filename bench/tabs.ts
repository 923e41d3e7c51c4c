// What stored tabs cost at the start, each with a history. Aim: 200 of them at most twice as much as one.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { GatewayTabManager } from '#main/gateway-tab/gateway-tab-manager.ts'
import { SessionManager } from '#main/session/session-manager.ts'
import { PageEvents } from '#main/utils/page-events.ts'

const TABS = 200
const STARTS = 7

interface Start {
  /** Of the processor, since the waits of the start are the same for all. */
  milliseconds: number
  /**
   * The peak of the whole process, not what it holds at the end; `maxRSS` counts in kilobytes.
   */
  megabytes: number
}

/**
 * Storing and starting both go through here, so the measured start opens its tabs with the same
 * setup that stored them.
 */
function openTabs(): { manager: GatewayTabManager; sessions: SessionManager } {
  const sessions = new SessionManager(SystemConfigStore.getInstance().getWorkspaceSettings().sessionDir)
  const pageEvents = new PageEvents()
  const manager = new GatewayTabManager({
    pageEvents,
    getSessionManager: () => sessions,
    getRunningAnswer: () => undefined,
    destroySessionRuntime: async () => {},
  })
  manager.createDefaultTab()
  return { manager, sessions }
}

/**
 * Creates the given number of tabs besides the default one, each with one question and an answer
 * of 60 short sentences.
 */
async function storeTabs(count: number): Promise<void> {
  const { manager, sessions } = openTabs()
  for (let tab = 0; tab < count; tab++) {
    const { id } = await manager.createTab()
    await sessions.saveUserMessage(id, 'A question')
    await sessions.saveAssistantMessage(id, 'A paragraph of the answer. '.repeat(60))
  }
}

async function start(): Promise<void> {
  const { manager } = openTabs()
  manager.loadPersistentTabs()
  // Counts from the beginning of the process, so loading the modules is included. The values are
  // microseconds: 180,000 and 20,000 together give 200 ms.
  const { user, system } = process.cpuUsage()
  const usage: Start = {
    milliseconds: (user + system) / 1000,
    megabytes: process.resourceUsage().maxRSS / 1024,
  }
  console.log(JSON.stringify(usage))
}

/** In a process of its own, as the host starts. */
function runInProcess(home: string, ...values: string[]): string {
  // Runs this same file again, with the mode as its first argument. A child that fails makes this
  // throw, which ends the comparison. The home folder goes in through the environment, so parent
  // and user settings stay out of it.
  return execFileSync(process.execPath, [import.meta.filename, ...values], {
    env: { ...process.env, HOME: home, USERPROFILE: home },
    stdio: ['ignore', 'pipe', 'ignore'],
  }).toString()
}

/**
 * All starts use the same stored home. The memory reported belongs to the start with the least
 * processor time; it isn't a minimum of its own.
 */
function measureStart(home: string): Start {
  const starts = Array.from({ length: STARTS }, (): Start => {
    // Only the last line is the result, as the loaded code may print lines of its own before it.
    const lines = runInProcess(home, 'start').trimEnd().split('\n')
    return JSON.parse(lines.at(-1) ?? '')
  })
  // The least disturbed one.
  return starts.reduce((best, start) => (start.milliseconds < best.milliseconds ? start : best))
}

function compareStarts(folder: string): void {
  // Each number of tabs gets its own folder, `1` or `200`, so the stores don't mix. Storing has to
  // come first, in a process that has ended before the first start is measured.
  const measure = (tabs: number) => {
    const home = path.join(folder, `${tabs}`)
    runInProcess(home, 'store', `${tabs}`)
    return measureStart(home)
  }
  const [one, many] = [measure(1), measure(TABS)]
  console.log(`a start with ${TABS} stored tabs beside one with a single tab:`)
  for (const [name, unit] of [
    ['milliseconds', 'ms of processor time'],
    ['megabytes', 'MB'],
  ] as const) {
    // With 300 ms for many tabs and 200 ms for one, this prints 1.50.
    const ratio = (many[name] / one[name]).toFixed(2)
    console.log(`  ${ratio.padStart(7)} ×  (${many[name].toFixed(0)} : ${one[name].toFixed(0)} ${unit})`)
  }
}

/**
 * Without an argument the process is the parent that compares; `store` and `start` are what it
 * passes to its children.
 */
const [mode, count] = process.argv.slice(2)
if (mode === 'store') await storeTabs(Number(count))
else if (mode === 'start') await start()
else {
  const folder = mkdtempSync(path.join(tmpdir(), 'korvane-tabs-'))
  try {
    compareStarts(folder)
  } finally {
    // The comparison is synchronous throughout, so no child is still using the folder by now.
    rmSync(folder, { recursive: true })
  }
}

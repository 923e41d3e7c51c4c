// Exports and imports a large agent and prints the longest pause of the host meanwhile. Aim: 50 ms at most.
// `node bench/agent-packages.ts 100 2000` takes 100 MB of history and 2,000 files instead of more.
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { agentPackageOperations } from '#main/operations/agent-packages.ts'
import { writeHistory } from '#main/session/shard-writer.ts'
import { PageEvents } from '#main/utils/page-events.ts'

/**
 * Builds a home folder with one large agent, then exports that agent to an archive and imports it
 * again, watching how long the main thread is kept busy. The script runs in two roles: started
 * without a home folder, it makes a temporary one and starts itself again with that folder as
 * third argument. That second process only fills the folder and ends. The first one then opens the
 * same folder with a gateway of its own, measures, and removes the folder.
 */
const [megabytes = 1024, fileCount = 20_000] = process.argv.slice(2, 4).map(Number)
const TITLE = 'Large'
const context = { source: 'desktop', admin: true, messageSource: 'desktop' } as const

async function* createRounds(project: string): AsyncGenerator<SessionMessage> {
  const answer = `Read ${project}/folder-1/file-1.ts. ${'A paragraph of the answer. '.repeat(200)}`
  // The prose alone has 5,400 characters, and 200 more are reckoned for the rest of both messages.
  // So 1024 MB make roughly 190,000 rounds, which are generated one by one and never held
  // together.
  const count = (megabytes * 1024 * 1024) / (answer.length + 200)
  for (let roundN = 1; roundN <= count; roundN++) {
    yield { id: `question-${roundN}`, role: 'user', content: `Question ${roundN}`, timestamp: roundN, roundN }
    yield { id: `answer-${roundN}`, role: 'assistant', content: answer, timestamp: roundN, roundN }
  }
}

function writeProject(folder: string): void {
  for (let file = 0; file < fileCount; file++) {
    const parent = path.join(folder, `folder-${file % 100}`)
    // The first hundred files create the folders that later ones share: file 0 makes folder-0, and
    // file 100 goes there too.
    if (file < 100) mkdirSync(parent, { recursive: true })
    writeFileSync(path.join(parent, `file-${file}.ts`), `export const value${file} = ${file}\n`.repeat(100))
  }
}

async function measure<Answer extends { success: boolean }>(
  name: string,
  task: () => Promise<Answer>,
): Promise<Extract<Answer, { success: true }>> {
  // In processor time, and apart from the system's: a busy machine lets the host wait whatever it does.
  const longest = { user: 0, system: 0 }
  let last = process.threadCpuUsage()
  // While the thread is busy this timer can't fire, so the processor time since the last tick is
  // the length of the pause. The usage comes in microseconds. User and system maxima are kept
  // apart and may stem from different ticks.
  const timer = setInterval(() => {
    const { user, system } = process.threadCpuUsage(last)
    longest.user = Math.max(longest.user, user / 1000)
    longest.system = Math.max(longest.system, system / 1000)
    last = process.threadCpuUsage()
  }, 1)
  const start = performance.now()
  const answer = await task()
  // Taken before the wait below, which belongs to the watched pauses but not to the duration.
  const seconds = (performance.now() - start) / 1000
  // The engine gives back the memory of a thread eight seconds after its end.
  await delay(9000)
  clearInterval(timer)
  if (!answer.success) throw new Error(JSON.stringify(answer))
  const pause = `${longest.user.toFixed(0)} ms (in the system ${longest.system.toFixed(0)} ms)`
  process.stdout.write(`  ${name}: ${seconds.toFixed(1)} s, longest pause ${pause}\n`)
  return answer as Extract<Answer, { success: true }>
}

async function startGateway(): Promise<Gateway> {
  const gateway = new Gateway(new PageEvents())
  // The package operations are handed no gateway as an argument, so it is registered globally
  // before they are called.
  setGlobalGatewayInstance(gateway)
  return gateway
}

async function prepare(home: string): Promise<void> {
  const gateway = await startGateway()
  const project = path.join(home, 'project')
  writeProject(project)
  const { id } = await gateway.createTab({ title: TITLE, boundFolder: project })
  const history = gateway.getSessionManager().getSessionFilePath(id)
  await mkdir(history, { recursive: true })
  await writeHistory(history, createRounds(project))
  await gateway.destroyAsync()
}

async function run(home: string): Promise<void> {
  // In a process of its own, whose garbage would otherwise be removed during the measurement.
  execFileSync(process.execPath, [import.meta.filename, `${megabytes}`, `${fileCount}`, home])
  const gateway = await startGateway()
  const getTab = () => gateway.getAllTabs().find(({ title }) => title === TITLE)
  // The constructor returns before the stored tabs can be relied on, so this polls until the
  // prepared one appears.
  while (!getTab()) await delay(10)
  process.stdout.write(`an agent with ${megabytes} MB of history and ${fileCount} files:\n`)
  const request = { tabId: getTab()!.id, includeHistory: true, includeProjectDirectory: true }
  const savePath = path.join(home, 'large.zip')
  const { zipPath } = await measure('export', () =>
    agentPackageOperations['tab:export-agent']({ ...request, savePath }, context),
  )
  process.stdout.write(`  (the archive has ${(statSync(zipPath).size / 1024 / 1024).toFixed(0)} MB)\n`)
  // Needs the export's archive, so the order is fixed. A failed export throws in measure and never
  // gets here.
  await measure('import', () => agentPackageOperations['tab:import-agent']({ zipPath }, context))
  await gateway.destroyAsync()
}

const home = process.argv[4] ?? mkdtempSync(path.join(tmpdir(), 'korvane-packages-'))
// Node takes the home folder from HOME on POSIX systems and from USERPROFILE on Windows. Set
// before a gateway is created, so that the user's own folder isn't the one in use.
Object.assign(process.env, { HOME: home, USERPROFILE: home })
// Keeps the program's own messages out of the report, which is written straight to stdout.
for (const method of ['log', 'warn'] as const) console[method] = () => {}
if (process.argv[4]) await prepare(home)
else {
  try {
    await run(home)
  } finally {
    rmSync(home, { recursive: true })
  }
}

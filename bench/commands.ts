// What an agent's command costs beside the same one in a bare `sh -c`, and what memory a gigabyte of output takes.
// Aim: less than 5 ms of our own.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { findCommandPathOutsideBoundary } from '#main/tools/command-boundary.ts'
import { createBashTool } from '#main/tools/exec-tool/exec-tool.ts'

const RUNS = 50
const COMMAND = 'cat a.txt | wc -l'
const WRITING_COMMAND = `${COMMAND} > b.txt`

const home = mkdtempSync(path.join(tmpdir(), 'korvane-commands-'))
process.env.HOME = process.env.USERPROFILE = home
const { log } = console
console.log = () => {}
const tool = createBashTool(home)

async function runTool(command: string): Promise<void> {
  await findCommandPathOutsideBoundary(command, home, null)
  await tool.execute('bench', { command })
}

async function runPlainly(command: string): Promise<void> {
  const child = spawn('sh', ['-c', command], { cwd: home, stdio: ['ignore', 'pipe', 'pipe'] })
  child.stdout.resume()
  child.stderr.resume()
  await once(child, 'close')
}

/** The medians of runs that take turns, so that whatever else the machine does meets both. */
async function compare(command: string): Promise<string> {
  const times: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    for (const [index, task] of [runTool, runPlainly].entries()) {
      const start = performance.now()
      await task(command)
      times[index]?.push(performance.now() - start)
    }
  }
  const [own = 0, plain = 0] = times.map((values) => values.sort((a, b) => a - b)[RUNS / 2])
  return `${own.toFixed(1)} ms, plainly ${plain.toFixed(1)} ms: ${(own - plain).toFixed(1)} ms of our own`
}

try {
  await runPlainly('seq 1000 > a.txt')
  await runTool(COMMAND)
  log(`  ${COMMAND}: ${await compare(COMMAND)}`)
  log(`  ${WRITING_COMMAND}: ${await compare(WRITING_COMMAND)}`)

  const before = process.memoryUsage.rss()
  const start = performance.now()
  await runTool('yes | head -c 1000000000')
  const megabytes = (process.resourceUsage().maxRSS / 1024 - before / 1024 ** 2).toFixed(0)
  log(`  1 GB of output: ${(performance.now() - start).toFixed(0)} ms, ${megabytes} MB more memory at most`)
} finally {
  SystemConfigStore.resetInstance()
  rmSync(home, { recursive: true })
}

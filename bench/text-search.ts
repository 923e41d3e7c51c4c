// What the text search costs beside plain `rg` on a tree of 20,000 files, and what it costs without any such program.
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createTextSearchTool } from '#main/tools/text-search/text-search-tool.ts'

const FOLDERS = 400
const FILES_PER_FOLDER = 50
const RUNS = 15
const CANCEL_DELAY = 50

/** Files of about 5 kB. Every two hundredth holds the text that is searched for. */
function writeTree(folder: string): void {
  const lines = Array.from(
    { length: 100 },
    (_, index) => `  const value${index} = compute(${index}, 'some text')\n`,
  )
  for (let number = 0; number < FOLDERS; number++) {
    const files = path.join(folder, `folder-${number % 20}`, `folder-${number}`)
    mkdirSync(files, { recursive: true })
    for (let file = 0; file < FILES_PER_FOLDER; file++) {
      const needle = (number * FILES_PER_FOLDER + file) % 200 ? '' : 'the needle\n'
      writeFileSync(path.join(files, `file-${file}.ts`), lines.join('') + needle)
    }
  }
}

/** The fastest runs of tasks that take turns: whatever else the machine does only slows them down. */
async function measure(...tasks: (() => unknown)[]): Promise<number[]> {
  const times = tasks.map(() => Number.POSITIVE_INFINITY)
  for (let run = 0; run < RUNS; run++) {
    for (const [index, task] of tasks.entries()) {
      const start = performance.now()
      await task()
      times[index] = Math.min(times[index] ?? 0, performance.now() - start)
    }
  }
  return times
}

const folder = mkdtempSync(path.join(tmpdir(), 'korvane-search-'))
const { log } = console
// The search tells of itself there.
console.log = () => {}
console.error = () => {}
try {
  writeTree(folder)
  const tool = createTextSearchTool(folder)
  const search = (engine: string, signal?: AbortSignal) => {
    process.env.KORVANE_TEXT_SEARCH_ENGINE = engine
    return tool.execute('bench', { patterns: ['needle'], paths: ['.'] }, signal)
  }
  const searchPlainly = () => execFileSync('rg', ['--line-number', '--fixed-strings', 'needle', folder])

  log(`a search through ${FOLDERS * FILES_PER_FOLDER} files beside plain rg:`)
  for (const engine of ['rg', 'grep', 'node']) {
    const [time = 0, plain = 0] = await measure(() => search(engine), searchPlainly)
    const ratio = (time / plain).toFixed(2)
    log(`  ${engine.padEnd(6)}${ratio.padStart(6)} ×  (${time.toFixed(1)} ms : ${plain.toFixed(1)} ms)`)
  }
  const [cancelled = 0] = await measure(async () => {
    const controller = new AbortController()
    const answer = search('node', controller.signal)
    setTimeout(() => controller.abort(), CANCEL_DELAY)
    await answer
  })
  log(`  a cancel ends the built-in search within ${(cancelled - CANCEL_DELAY).toFixed(1)} ms`)
} finally {
  rmSync(folder, { recursive: true })
}

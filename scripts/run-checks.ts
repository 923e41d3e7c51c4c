// Runs every check, or those whose names are given, and closes with what all of them counted together.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

interface Counts {
  passed: number
  failed: number
  skipped: number
}

interface Check {
  name: string
  /** A script and its arguments. */
  command: string[]
  /** The command is Vitest and counts its tests; any other counts as one check. */
  tests?: boolean
}

const vitest = ['node_modules/vitest/vitest.mjs', 'run', '--silent=passed-only', '--reporter=dot']
const quickChecks: Check[] = [
  { name: 'types', command: ['node_modules/typescript/bin/tsc', '-p', '.'] },
  { name: 'page-types', command: ['node_modules/typescript/bin/tsc', '-p', 'src/renderer'] },
  { name: 'lint', command: ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'] },
  { name: 'lint-layers', command: ['scripts/check-layers.ts'] },
  { name: 'unit-tests', command: [...vitest, '--project=!end-to-end'], tests: true },
]
const endToEndTests: Check = {
  name: 'end-to-end-tests',
  command: [...vitest, '--project=end-to-end'],
  tests: true,
}

async function run(check: Check): Promise<Counts> {
  const started = performance.now()
  const folder = mkdtempSync(join(tmpdir(), 'korvane-checks-'))
  try {
    const report = join(folder, 'report.json')
    const [program = '', ...values] = check.command
    if (check.tests) values.push('--reporter=json', `--outputFile=${report}`)
    const { code, output } = await execute(program, values)

    const counts = check.tests
      ? readTestCounts(report)
      : { passed: code === 0 ? 1 : 0, failed: 0, skipped: 0 }
    // A runner that crashed, or found nothing to run, has reported no failure of its own.
    if (counts.failed === 0 && (code !== 0 || counts.passed === 0)) counts.failed = 1

    const seconds = ((performance.now() - started) / 1000).toFixed(1)
    if (counts.failed > 0) console.log(`\n${output.trimEnd()}\n`)
    console.log(`${counts.failed > 0 ? '✗' : '✓'} ${check.name}: ${describe(counts)} (${seconds} s)`)
    return counts
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function execute(program: string, values: string[]): Promise<{ code: number | null; output: string }> {
  const colors = process.stdout.isTTY ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' }
  const env = { ...process.env, ...colors }
  const child = spawn(process.execPath, [program, ...values], { env, stdio: ['ignore', 'pipe', 'pipe'] })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
  }
  return new Promise((resolve, reject) => {
    child.on('error', reject)
    child.on('close', (code) => resolve({ code, output }))
  })
}

function readTestCounts(report: string): Counts {
  try {
    const result: {
      numPassedTests: number
      numFailedTests: number
      numPendingTests: number
      numTodoTests: number
      testResults: { status: string; assertionResults: { status: string }[] }[]
    } = JSON.parse(readFileSync(report, 'utf8'))
    // A file can fail without a failed test: it didn't load, or one of its hooks threw.
    const failedFiles = result.testResults.filter(
      (file) => file.status === 'failed' && !file.assertionResults.some((test) => test.status === 'failed'),
    )
    return {
      passed: result.numPassedTests,
      failed: result.numFailedTests + failedFiles.length,
      skipped: result.numPendingTests + result.numTodoTests,
    }
  } catch {
    return { passed: 0, failed: 1, skipped: 0 }
  }
}

function describe({ passed, failed, skipped }: Counts): string {
  return `${passed} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`
}

const names = process.argv.slice(2)
/** `lint` wants `lint-layers` too. */
const isWanted = (check: Check) =>
  names.length === 0 || names.some((name) => `${check.name}-`.startsWith(`${name}-`))

const results = await Promise.all(quickChecks.filter(isWanted).map(run))
// On their own: they start whole programs, whose time-outs shouldn't depend on what else runs.
if (isWanted(endToEndTests)) results.push(await run(endToEndTests))

const total = { passed: 0, failed: 0, skipped: 0 }
for (const counts of results) {
  total.passed += counts.passed
  total.failed += counts.failed
  total.skipped += counts.skipped
}
console.log(`\n${describe(total)}`)
process.exitCode = total.failed > 0 || total.passed === 0 ? 1 : 0

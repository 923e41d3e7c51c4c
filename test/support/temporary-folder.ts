import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

let folder: string

/** What the tests write lies in one folder, which goes with all that was written after a test's end. */
export function setup() {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-'))
  // The first counts on macOS and Linux, the others on Windows.
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder
}

export function teardown() {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}

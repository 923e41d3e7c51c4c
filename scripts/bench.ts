// Runs every benchmark, one after the other so that none disturbs another.
import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'

const files = globSync('bench/*.ts').sort()
if (files.length === 0) console.log('There are no benchmarks in bench/.')
for (const file of files) {
  console.log(`\n${file}`)
  if (spawnSync(process.execPath, [file], { stdio: 'inherit' }).status !== 0) process.exitCode = 1
}

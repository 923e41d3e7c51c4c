// Runs the benchmarks, or those whose files contain the given name, one after the other so that none disturbs another.
import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'

const [name = ''] = process.argv.slice(2)
const files = globSync('bench/*.ts').filter((file) => file.includes(name))
if (files.length === 0) {
  console.error(`There is no benchmark with "${name}" in its name in bench/.`)
  process.exitCode = 1
}
for (const file of files.sort()) {
  console.log(`\n${file}`)
  if (spawnSync(process.execPath, [file], { stdio: 'inherit' }).status !== 0) process.exitCode = 1
}

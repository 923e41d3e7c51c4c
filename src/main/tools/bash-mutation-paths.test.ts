/*
 * Checks which files `extractBashMutationPaths` finds in a command line, and that long repetitive
 * input stays cheap. The first test resolves the expected names against a work folder inside a
 * temporary home, the second measures CPU time only.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { cpuTime } from '#test/support/cpu-time.ts'
import { extractBashMutationPaths } from './bash-mutation-paths.ts'

const home = provideTemporaryHome()

test('finds the files that a command plainly names as written', () => {
  const folder = path.join(home.folder, 'work')
  // Only `dir` exists, so a copy to `dir/` gets the source's name appended. A bare `dir` has
  // neither separator nor extension and counts as uncertain.
  mkdirSync(path.join(folder, 'dir'), { recursive: true })
  const cases: [string, string[]][] = [
    ['echo hi > out.txt', ['out.txt']],
    ['cd sub && echo hi >> notes.md', ['sub/notes.md']],
    ['cd ~/proj; echo x > a.txt', ['../proj/a.txt']],
    ['cd $DIR && echo x > a.txt', ['a.txt']],
    ['cmd > out.txt 2>&1', ['out.txt']],
    ['cmd 2>err.log; echo x > err.log', ['err.log']],
    ['cat a | tee -a log.txt other.txt', ['log.txt']],
    ['cp a.txt dir/; mv old.txt "new.txt"', ['dir/a.txt', 'new.txt']],
    ['cp a.txt dir; cp a.txt b.txt c/', []],
    ["sed -i '' 's/a/b/' a.txt; sed -i.bak -e 's/a/b/' b.txt", ['a.txt', 'b.txt']],
    ["perl -i -pe 's/a/b/' a.txt; awk -i inplace '{print}' b.txt", ['a.txt', 'b.txt']],
    ["perl -pi -e 's/a/b/' a.txt; sed 's/a/b/' a.txt", []],
    ['echo x > "$HOME/x.txt"; echo x > *.log; echo x > ../up.txt; echo x > out; echo x > /dev/null', []],
    ['echo x > /tmp/../etc/motd.txt', ['/etc/motd.txt']],
    // Quotes around the sign aren't understood: better one file too many.
    ['echo "a > b.txt"', ['b.txt']],
  ]
  for (const [command, files] of cases) {
    // `toEqual` also checks the order. An absolute expectation such as `/etc/motd.txt` passes
    // through `path.resolve` without the folder.
    expect(extractBashMutationPaths(command, folder), command).toEqual(
      files.map((file) => path.resolve(folder, file)),
    )
  }
})

test('a long hostile command takes no time to speak of', () => {
  const start = cpuTime()
  // Each part is a beginning that the patterns or the tokenizer could try again from every
  // position, which would make the time grow with the square of the length.
  for (const part of ['> ', '>"a', 'tee ', 'tee -a ', 'cp a.b ', '> a.b;', "'"]) {
    extractBashMutationPaths(part.repeat(10_000), '/')
  }
  expect(cpuTime() - start).toBeLessThan(3000)
})

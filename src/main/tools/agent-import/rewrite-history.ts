import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { readLines } from '#main/base/history-lines.ts'
import { type PathReplacement, replaceImportedProjectPathsInValue } from './project-path-replacement.ts'

/** Copies a file of a history with its project's new path. A line that is no JSON stays as it is. */
export async function copyHistoryShard(
  source: string,
  target: string,
  pairs: readonly PathReplacement[],
  counts: number[],
  newProjectPath: string,
  onBytes: (count: number) => void,
): Promise<void> {
  async function* rewriteLines() {
    for await (const line of readLines(source)) {
      onBytes(line.length)
      yield rewriteLine(line, (value) =>
        replaceImportedProjectPathsInValue(value, pairs, counts, newProjectPath),
      )
      yield '\n'
    }
  }
  await pipeline(Readable.from(rewriteLines()), createWriteStream(target, { mode: 0o600 }))
}

function rewriteLine(line: Buffer, rewrite: (value: unknown) => unknown): Buffer | string {
  let value: unknown
  try {
    value = JSON.parse(line.toString())
  } catch {
    return line
  }
  return JSON.stringify(rewrite(value))
}

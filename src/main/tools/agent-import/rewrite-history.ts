import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { readLines } from '#main/base/history-lines.ts'
import { type PathReplacement, replaceImportedProjectPathsInValue } from './project-path-replacement.ts'

const LINE_FEED = Buffer.from('\n')
/** Written one by one, the lines would take several times as long. */
const BLOCK_BYTES = 1024 * 1024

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
    let block: Buffer[] = []
    let blockBytes = 0
    for await (const line of readLines(source)) {
      onBytes(line.length)
      const rewritten = rewriteLine(line, (value) =>
        replaceImportedProjectPathsInValue(value, pairs, counts, newProjectPath),
      )
      block.push(rewritten, LINE_FEED)
      blockBytes += rewritten.length
      if (blockBytes < BLOCK_BYTES) continue
      yield Buffer.concat(block)
      block = []
      blockBytes = 0
    }
    yield Buffer.concat(block)
  }
  await pipeline(Readable.from(rewriteLines()), createWriteStream(target, { mode: 0o600 }))
}

function rewriteLine(line: Buffer, rewrite: (value: unknown) => unknown): Buffer {
  let value: unknown
  try {
    value = JSON.parse(line.toString())
  } catch {
    return line
  }
  return Buffer.from(JSON.stringify(rewrite(value)))
}

// What a conversation history costs: reading its newest rounds when it is large, and saving a message.
// `node bench/history.ts 1024` takes a history of 1024 MB instead of a smaller one.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { appendFile, mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { SessionMessage } from '#main/base/session-message.ts'
import { writeHistory } from '#main/session/history-shards.ts'
import { SessionStore } from '#main/session/session-store.ts'

const MEGABYTE = 1024 * 1024
const SMALL_MEGABYTES = 1
const LARGE_MEGABYTES = 256
const ROUNDS = 100
const APPENDS = 300

interface Reading {
  milliseconds: number
  peakMegabytes: number
}

/** A round of about 6 kB: a question and an answer with one tool call. */
function createRound(roundN: number): SessionMessage[] {
  const timestamp = 1_700_000_000_000 + roundN
  const result = `${roundN} 工具的结果 with some text\n`.repeat(120)
  return [
    { id: `question-${roundN}`, role: 'user', content: `第 ${roundN} 个问题`, timestamp, roundN },
    {
      id: `answer-${roundN}`,
      role: 'assistant',
      content: 'A paragraph of the answer. '.repeat(60),
      timestamp,
      executionSteps: [{ id: `call-${roundN}`, toolName: 'read', status: 'success', timestamp, result }],
      roundN,
    },
  ]
}

async function writeRounds(folder: string, megabytes: number): Promise<void> {
  async function* createRounds() {
    let bytes = 0
    // High numbers, so that the lines of all histories are of one length.
    for (let roundN = 1_000_000; bytes < megabytes * MEGABYTE; roundN++) {
      const round = createRound(roundN)
      bytes += Buffer.byteLength(JSON.stringify(round))
      yield* round
    }
  }
  await mkdir(folder)
  await writeHistory(folder, createRounds())
}

/** In a process of its own, whose peak of memory is the reading's alone. */
function readInProcess(sessionDir: string, tabId: string): Reading {
  const output = execFileSync(process.execPath, [import.meta.filename, 'read', sessionDir, tabId])
  return JSON.parse(output.toString())
}

async function read(sessionDir: string, tabId: string): Promise<Reading> {
  const store = new SessionStore(sessionDir)
  const times: number[] = []
  for (let run = 0; run < 100; run++) {
    const start = performance.now()
    await store.loadRecentMessages(tabId, ROUNDS)
    times.push(performance.now() - start)
  }
  return { milliseconds: getMedian(times), peakMegabytes: process.resourceUsage().maxRSS / 1024 }
}

function getMedian(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}

async function measureAppends(append: (message: SessionMessage) => Promise<unknown>): Promise<number> {
  const messages = Array.from({ length: APPENDS / 2 }, (_, index) => createRound(index + 1)).flat()
  const start = performance.now()
  for (const message of messages) await append(message)
  return (performance.now() - start) / messages.length
}

async function run(sessionDir: string, megabytes: number): Promise<void> {
  const store = new SessionStore(sessionDir)
  await writeRounds(store.getSessionStoragePath('small'), SMALL_MEGABYTES)
  await writeRounds(store.getSessionStoragePath('large'), megabytes)
  const small = readInProcess(sessionDir, 'small')
  const large = readInProcess(sessionDir, 'large')
  console.log(`newest ${ROUNDS} rounds of ${megabytes} MB beside ${SMALL_MEGABYTES} MB:`)
  report('time', large.milliseconds, small.milliseconds, 'ms')
  report('peak memory', large.peakMegabytes, small.peakMegabytes, 'MB')

  const saved = await measureAppends((message) => store.appendMessage('appends', message))
  const file = path.join(sessionDir, 'plain.jsonl')
  const plain = (flush: boolean) =>
    measureAppends((message) => appendFile(file, `${JSON.stringify(message)}\n`, { flush }))
  console.log('saving a message beside writing the same line to a file:')
  report('flushed to disk', saved, await plain(true), 'ms')
  report('not flushed', saved, await plain(false), 'ms')
}

function report(name: string, value: number, reference: number, unit: string): void {
  const ratio = (value / reference).toFixed(2)
  console.log(
    `  ${name.padEnd(16)}${ratio.padStart(7)} ×  (${value.toFixed(2)} ${unit} : ${reference.toFixed(2)} ${unit})`,
  )
}

const [first, ...rest] = process.argv.slice(2)
if (first === 'read') {
  console.log(JSON.stringify(await read(rest[0] ?? '', rest[1] ?? '')))
} else {
  const sessionDir = mkdtempSync(path.join(tmpdir(), 'korvane-history-'))
  try {
    await run(sessionDir, Number(first ?? LARGE_MEGABYTES))
  } finally {
    rmSync(sessionDir, { recursive: true })
  }
}

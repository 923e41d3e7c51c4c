// What the size of a conversation history costs, and what saving a message does.
// `node bench/history.ts 100` takes a history of 100 MB instead of a larger one.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { appendFile, copyFile, mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { syncToDisk } from '#main/base/durable-files.ts'
import type { SessionMessage } from '#main/base/session-message.ts'
import { SessionStore } from '#main/session/session-store.ts'
import { writeHistory } from '#main/session/shard-writer.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'

/**
 * Compares a small history with a large one: reading the newest rounds, then several kinds of
 * changes, and last the saving of messages beside plain appends to a file. Both histories consist
 * of rounds of the same shape, so that only their number differs. Reading happens in a child
 * process, for which the script starts itself with "read" as first argument and parses the JSON it
 * prints. The changes come after the readings, because they alter the histories. All data lies in
 * a temporary folder that is removed even after a failure.
 */
const MEGABYTE = 1024 * 1024
const SMALL_MEGABYTES = 1
const LARGE_MEGABYTES = 1024
const ROUNDS = 100
/**
 * Counts messages, not rounds: 300 messages are 150 rounds of two.
 */
const APPENDS = 300
const CHANGES = 9
/**
 * A multiple of 100, so the very first round changes a file, as do 1,000,100, 1,000,200 and so on.
 * The steps in saveFileChange follow the same numbers.
 */
const FIRST_ROUND = 1_000_000

interface Reading {
  milliseconds: number
  peakMegabytes: number
}

/** A round of about 6 kB: a question and an answer with one tool call. Every hundredth one changes a file. */
function createRound(roundN: number): SessionMessage[] {
  const timestamp = 1_700_000_000_000 + roundN
  return [
    { id: `question-${roundN}`, role: 'user', content: `第 ${roundN} 个问题`, timestamp, roundN },
    {
      id: `answer-${roundN}`,
      role: 'assistant',
      content: 'A paragraph of the answer. '.repeat(60),
      timestamp,
      executionSteps: [roundN % 100 ? createReadStep(roundN) : createFileStep(roundN)],
      roundN,
    },
  ]
}

function createReadStep(roundN: number): ExecutionStep {
  const result = `${roundN} 工具的结果 with some text\n`.repeat(120)
  return { id: `call-${roundN}`, toolName: 'read', status: 'success', timestamp: roundN, result }
}

function createFileStep(roundN: number): ExecutionStep {
  const filePath = `/file-${roundN}`
  // Serves as both before and after, which is enough for a record of realistic size: 500 lines of
  // 8 characters are the 4000 stated. No such file is created on disk.
  const snapshot = { exists: true, size: 4000, content: 'A line.\n'.repeat(500) }
  const fileChange: FileChange = {
    id: filePath,
    toolCallId: `call-${roundN}`,
    filePath,
    displayPath: filePath,
    status: 'modified',
    before: snapshot,
    after: snapshot,
    additions: 0,
    deletions: 0,
    createdAt: roundN,
  }
  return { id: `call-${roundN}`, toolName: 'write', status: 'success', timestamp: roundN, fileChange }
}

async function writeRounds(folder: string, megabytes: number): Promise<void> {
  async function* createRounds() {
    let bytes = 0
    // High numbers, so that the lines of all histories are of one length.
    for (let roundN = FIRST_ROUND; bytes < megabytes * MEGABYTE; roundN++) {
      const round = createRound(roundN)
      // Counts bytes instead of characters, since a Chinese character takes three in UTF-8. The
      // loop ends with the round that reaches the target, so a history can exceed it by less than
      // one round.
      bytes += Buffer.byteLength(JSON.stringify(round))
      yield* round
    }
  }
  await mkdir(folder)
  await writeHistory(folder, createRounds())
}

/** In a process of its own, whose peak of memory is the reading's alone. */
function readInProcess(sessionDir: string, tabId: string): Reading {
  // The child's whole output is parsed, so nothing but the JSON may be printed to stdout in that
  // mode.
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
  // On the platform's scale maxRSS is in kilobytes, hence one division. It is the peak of the
  // process since its start, including Node itself.
  return { milliseconds: getMedian(times), peakMegabytes: process.resourceUsage().maxRSS / 1024 }
}

function getMedian(values: number[]): number {
  // Sorts a copy. With 9 values it takes index 4, with 100 the upper of the two middle ones, and
  // with none it answers 0.
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}

async function measureAppends(append: (message: SessionMessage) => Promise<unknown>): Promise<number> {
  const messages = Array.from({ length: APPENDS / 2 }, (_, index) => createRound(index + 1)).flat()
  const start = performance.now()
  // One after another, so the result is the mean time of a single save and not of saves that share
  // their disk work.
  for (const message of messages) await append(message)
  return (performance.now() - start) / messages.length
}

/** The time of a change that is the first one after a start. */
async function measureChange(
  sessionDir: string,
  tabId: string,
  change: (store: SessionStore, index: number) => Promise<unknown>,
): Promise<number> {
  const times: number[] = []
  for (let index = 0; index < CHANGES; index++) {
    // A new store for every run, so that nothing an earlier one keeps in memory shortens the time.
    const store = new SessionStore(sessionDir)
    const start = performance.now()
    await change(store, index)
    times.push(performance.now() - start)
    // Work that goes on after the answer holds the lock. It is waited for outside the measured
    // time, so that it doesn't slow down the next run.
    while (existsSync(`${store.getSessionStoragePath(tabId)}.lock`)) await delay(1)
  }
  return getMedian(times)
}

/** Lets the file's earlier record be compacted too, which goes on behind the answer. */
async function saveFileChange(store: SessionStore, tabId: string, index: number): Promise<void> {
  // Index 3 gives round 1,000,300 and thus the path /file-1000300, the same that createRound gives
  // to that round.
  const executionSteps = [createFileStep(FIRST_ROUND + 100 * index)]
  const answer: SessionMessage = {
    role: 'assistant',
    content: 'Done.',
    timestamp: Date.now(),
    executionSteps,
  }
  await store.appendAssistantMessageWithCompaction(tabId, answer)
}

async function run(sessionDir: string, megabytes: number): Promise<void> {
  const store = new SessionStore(sessionDir)
  const tabs = { small: SMALL_MEGABYTES, large: megabytes }
  for (const [tabId, size] of Object.entries(tabs)) {
    await writeRounds(store.getSessionStoragePath(tabId), size)
  }
  console.log(`a history of ${megabytes} MB beside one of ${SMALL_MEGABYTES} MB:`)
  const small = readInProcess(sessionDir, 'small')
  const large = readInProcess(sessionDir, 'large')
  report(`newest ${ROUNDS} rounds`, large.milliseconds, small.milliseconds, 'ms')
  report('their peak memory', large.peakMegabytes, small.peakMegabytes, 'MB')

  const compareChange = async (
    name: string,
    change: (store: SessionStore, tabId: string, index: number) => Promise<unknown>,
  ) => {
    const measure = (tabId: string) =>
      measureChange(sessionDir, tabId, (store, index) => change(store, tabId, index))
    // Measured in turn: two histories changed at once would compete for the disk.
    const [small, large] = [await measure('small'), await measure('large')]
    report(name, large, small, 'ms')
  }
  await compareChange('first save', (store, tabId) =>
    store.appendMessage(tabId, { role: 'user', content: 'Next question', timestamp: Date.now() }),
  )
  // Deletes rounds 1,000,001 to 1,000,009, a different one in each run. None of them is a round
  // that changes a file.
  await compareChange('deleted round', (store, tabId, index) =>
    store.deleteRound(tabId, FIRST_ROUND + 1 + index),
  )
  await compareChange('changed file', saveFileChange)
  // Here the wait for the lock is inside the measured change, so the time includes the compaction
  // that "changed file" leaves out.
  await compareChange('… compacted', async (store, tabId, index) => {
    await saveFileChange(store, tabId, index)
    while (existsSync(`${store.getSessionStoragePath(tabId)}.lock`)) await delay(1)
  })

  // A yardstick for the changes above: what the disk alone needs to copy one shard of the large
  // history and flush it.
  const shard = path.join(store.getSessionStoragePath('large'), 'shard-000001.jsonl')
  const start = performance.now()
  await copyFile(shard, path.join(sessionDir, 'copy'))
  await syncToDisk(path.join(sessionDir, 'copy'))
  console.log(`  (copying one shard takes ${(performance.now() - start).toFixed(2)} ms)`)

  const saved = await measureAppends((message) => store.appendMessage('appends', message))
  const file = path.join(sessionDir, 'plain.jsonl')
  // With flush, Node syncs the file to disk after each append. Both runs add to the same file.
  const plain = (flush: boolean) =>
    measureAppends((message) => appendFile(file, `${JSON.stringify(message)}\n`, { flush }))
  console.log('saving a message beside writing the same line to a file:')
  report('flushed to disk', saved, await plain(true), 'ms')
  report('not flushed', saved, await plain(false), 'ms')
}

function report(name: string, value: number, reference: number, unit: string): void {
  // Above 1 the value is larger than its reference: 6 ms beside 4 ms prints 1.50.
  const ratio = (value / reference).toFixed(2)
  console.log(
    `  ${name.padEnd(16)}${ratio.padStart(7)} ×  (${value.toFixed(2)} ${unit} : ${reference.toFixed(2)} ${unit})`,
  )
}

const [first, ...rest] = process.argv.slice(2)
// The first argument is either the word "read", followed by folder and tab, or the size of the
// large history in megabytes.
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

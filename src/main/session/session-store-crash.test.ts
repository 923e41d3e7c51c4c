/*
 * Checks that a change of a history either happens or doesn't when the host crashes, a file
 * operation fails or the process is killed. The first two tests wrap the functions of
 * node:fs/promises, to copy the session folder before a step or to make the step fail; the third
 * kills real writer processes. The folders that result are opened with a new store and go through
 * checkHistories, which compares them with the predicted histories and then appends a question to
 * show that the history still works.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import fs from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { compactFileChangesInMessages, getStepFileChanges } from '#shared/file-change.ts'
import {
  createFileStep,
  type Histories,
  type HistoryChange,
  makeChange,
  predictChange,
} from '#test/support/history-changes.ts'
import type { HistoryWriterReport } from '#test/support/history-writer.ts'
import { SessionStore } from './session-store.ts'

/** More seconds kill the writer at more moments. */
const KILLING_SECONDS = Number(process.env.KORVANE_CRASH_TEST_SECONDS || 1)
/**
 * Each writer has a folder of its own, so they compete for the machine but not for a history.
 */
const PARALLEL_WRITERS = 4

/**
 * A crash or failure can be staged just before these functions. A store that changed files through
 * another function would pass that moment unnoticed, so the list has to follow what the store
 * uses.
 */
const STEPS = ['appendFile', 'copyFile', 'link', 'mkdir', 'rename', 'rm', 'truncate', 'writeFile'] as const
/**
 * The other steps, rename, rm and truncate, go on working when the disk is full.
 */
const NEEDS_SPACE = new Set(['appendFile', 'copyFile', 'link', 'mkdir', 'writeFile'])

/**
 * They all change tab a. Tab b is the source of the copy and must come out as it was.
 */
const CHANGES: HistoryChange[] = [
  { kind: 'question', tabId: 'a', content: '新的问题' },
  { kind: 'answer-with-file', tabId: 'a', content: '新的回答' },
  { kind: 'compact', tabId: 'a' },
  { kind: 'delete', tabId: 'a', roundN: 1 },
  { kind: 'clear', tabId: 'a' },
  { kind: 'copy', tabId: 'a', source: 'b' },
]

let root: string
let sessionDir: string
let before: Histories

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  root = mkdtempSync(path.join(tmpdir(), 'korvane-crash-'))
  sessionDir = path.join(root, 'sessions')
  before = {}
  for (const tabId of ['a', 'b']) {
    const source = path.join(root, tabId)
    mkdirSync(source)
    before[tabId] = [1, 2].flatMap((roundN) => {
      // Round 1 takes the file from 0 to 1 and round 2 from 1 to 2, in separate shards, so a
      // compaction has to merge them across shards into 0 → 2.
      const executionSteps = [createFileStep(`${roundN - 1}`, `${roundN}`, roundN)]
      const lines = [
        { role: 'user', content: `question in ${tabId}`, roundN },
        { role: 'assistant', content: `answer in ${tabId}`, executionSteps, roundN },
      ]
      writeFileSync(
        path.join(source, `shard-00000${roundN}.jsonl`),
        lines.map((line) => `${JSON.stringify(line)}\n`).join(''),
      )
      return lines.map(({ content }) => ({ content, roundN }))
    })
    await new SessionStore(sessionDir).importSessionDirectory(tabId, source)
  }
})

afterEach(() => {
  vi.restoreAllMocks()
  // Named imports of a built-in module see a replaced or restored function only after this call.
  syncBuiltinESMExports()
  rmSync(root, { recursive: true })
})

/** Calls `step` before every change of a file or folder that the task makes. */
async function interceptSteps(
  step: (name: string, file: string, data: unknown) => void,
  task: () => Promise<unknown>,
): Promise<void> {
  // A `step` that throws rejects the call before the real function has run, which is how a failure
  // is staged.
  const spies = STEPS.map((name) => {
    const original = fs[name] as (...values: unknown[]) => Promise<unknown>
    return vi.spyOn(fs, name).mockImplementation(async (...values: unknown[]) => {
      step(name, String(values[0]), values[1])
      return original(...values) as never
    })
  })
  syncBuiltinESMExports()
  await task()
  for (const spy of spies) spy.mockRestore()
  syncBuiltinESMExports()
}

/**
 * Uses the synchronous function, which isn't intercepted. The cut goes by bytes and may fall
 * inside a Chinese character.
 */
function appendHalf(file: string, data: unknown): void {
  const bytes = Buffer.from(String(data))
  appendFileSync(file, bytes.subarray(0, bytes.length / 2))
}

/**
 * Stands for a folder whose removal was broken off: its first shard is gone and the rest is still
 * there. Does nothing when that shard doesn't exist, as when a single file is removed.
 */
function removeHalf(folder: string): void {
  const shard = path.join(folder, 'shard-000001.jsonl')
  if (existsSync(shard)) rmSync(shard)
}

test.each(CHANGES)('a crash between any two steps of "$kind" undoes or ends it', async (change) => {
  const images: string[] = []
  const takeImage = () => {
    const image = path.join(root, `image-${images.length}`)
    cpSync(sessionDir, image, { recursive: true })
    images.push(image)
    return image
  }
  await interceptSteps(
    (name, file, data) => {
      // One image shows the crash before the step. An append or a removal gets a second one in
      // which the step itself is half done; the real folder isn't touched by that.
      takeImage()
      if (name === 'appendFile') appendHalf(file.replace(sessionDir, takeImage()), data)
      if (name === 'rm') removeHalf(file.replace(sessionDir, takeImage()))
    },
    () => makeChange(new SessionStore(sessionDir), change),
  )

  // Without this the test would also pass if the store's calls went past the spies.
  expect(images.length).toBeGreaterThan(2)
  for (const image of images) {
    await checkHistories(image, before, change)
    if (change.kind === 'compact') expect(await readFileChanges(image)).toEqual(['0 → 2'])
  }
  // Without a crash the change must have happened; the state before it no longer counts as right.
  expect(await readHistories(sessionDir)).toEqual(predictChange(before, change))
})

test.each(CHANGES)(
  'a failure of any step of "$kind", with a full disk from then on, loses nothing',
  async (change) => {
    // The run in which nothing fails is the last. If a change takes three steps, runs 1 to 3 fail
    // at that step, and run 4 sees three steps, fewer than four, and ends the loop.
    for (let failing = 1, hasFailed = true; hasFailed; failing++) {
      const folder = path.join(root, `failing-${failing}`)
      cpSync(sessionDir, folder, { recursive: true })
      let steps = 0
      let wasReported = false
      await interceptSteps(
        (name, file, data) => {
          steps++
          // With `failing` at 2, step 1 passes and step 2 fails whatever it is. After that a
          // rename still works, but an append doesn't.
          if (steps < failing || (steps > failing && !NEEDS_SPACE.has(name))) return
          if (name === 'appendFile') appendHalf(file, data)
          throw new Error('ENOSPC')
        },
        () =>
          makeChange(new SessionStore(folder), change).catch(() => {
            wasReported = true
          }),
      )
      hasFailed = steps >= failing
      // A question or answer that was reported as failed must not be stored, or saving it again
      // would double it. The other kinds may have happened or not.
      if (wasReported && 'content' in change) expect(await readHistories(folder)).toEqual(before)
      await checkHistories(folder, before, change)
    }
  },
)

test('a writer killed at random moments loses nothing that it acknowledged', {
  timeout: (KILLING_SECONDS + 30) * 1000,
}, async () => {
  const end = Date.now() + KILLING_SECONDS * 1000
  await Promise.all(
    Array.from({ length: PARALLEL_WRITERS }, async (_, index) => {
      const folder = path.join(root, `killed-${index}`)
      let histories: Histories = { a: [], b: [] }
      // The folder is kept between rounds, so the next writer starts from what the killed one
      // left, plus the question that checkHistories appended.
      do {
        const { acknowledged, unfinished } = await writeUntilKilled(folder)
        histories = await checkHistories(folder, acknowledged.reduce(predictChange, histories), unfinished)
      } while (Date.now() < end)
    }),
  )
})

async function writeUntilKilled(folder: string) {
  const program = path.resolve('test/support/history-writer.ts')
  const writer = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  let output = ''
  writer.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text
  })
  // Listening starts before the kill so that the event can't be missed. It comes once the output
  // has ended too, so no report is lost.
  const closed = once(writer, 'close')
  await once(writer.stdout, 'data')
  await sleep(Math.random() * 100)
  writer.kill('SIGKILL')
  await closed

  const acknowledged: HistoryChange[] = []
  let unfinished: HistoryChange | undefined
  // What follows the last line feed was being told when the writer died.
  for (const line of output.split('\n').slice(0, -1)) {
    const report: HistoryWriterReport = JSON.parse(line)
    // Reports come in pairs: "begins" names a change and the next report acknowledges it. After
    // begins A, done, begins B, the result is A acknowledged and B unfinished.
    if ('begins' in report) unfinished = report.begins
    else if (unfinished) {
      acknowledged.push(unfinished)
      unfinished = undefined
    }
  }
  return { acknowledged, unfinished }
}

/** Whatever was acknowledged is there, the unfinished change has happened or not, and the histories can go on. */
async function checkHistories(
  folder: string,
  acknowledged: Histories,
  unfinished?: HistoryChange,
): Promise<Histories> {
  const found = await readHistories(folder)
  const allowed = [acknowledged]
  if (unfinished) allowed.push(predictChange(acknowledged, unfinished))
  if (unfinished?.kind === 'copy') {
    // Copies are made in place, so this one may have come to any line.
    const { tabId, source } = unfinished
    // If the source has four messages and three are found, the first three of the source are
    // allowed, but no other three.
    const copied = acknowledged[source]?.slice(0, found[tabId]?.length) ?? []
    allowed.push({ ...acknowledged, [tabId]: copied })
  }
  expect(allowed).toContainEqual(found)

  const next: HistoryChange = { kind: 'question', tabId: 'a', content: 'next' }
  await makeChange(new SessionStore(folder), next)
  const continued = predictChange(found, next)
  expect(await readHistories(folder)).toEqual(continued)
  return continued
}

/** The cumulative ones, whether the history holds them so or not. */
async function readFileChanges(folder: string): Promise<string[]> {
  const messages = await new SessionStore(folder).loadRecentMessages('a')
  // Merging again makes both states comparable: 0 → 1 and 1 → 2 give 0 → 2, and a history already
  // compacted keeps its 0 → 2.
  const steps = compactFileChangesInMessages(messages).flatMap(({ executionSteps = [] }) => executionSteps)
  return steps.flatMap(getStepFileChanges).map(({ before, after }) => `${before.content} → ${after.content}`)
}

async function readHistories(folder: string): Promise<Histories> {
  const store = new SessionStore(folder)
  const histories: Histories = {}
  for (const tabId of ['a', 'b']) {
    const messages = await store.getRoundRange(tabId, 1, Number.MAX_SAFE_INTEGER)
    histories[tabId] = messages.map(({ content, roundN }) => ({ content, roundN }))
    expect(await store.getMessageCount(tabId)).toBe(messages.length)

    // The files are looked at after the store has read them, so a half-written line from the crash
    // must be gone by now.
    const tabFolder = store.getSessionStoragePath(tabId)
    const names = existsSync(tabFolder) ? readdirSync(tabFolder) : []
    for (const name of names.filter((name) => name.endsWith('.jsonl'))) {
      const lines = readFileSync(path.join(tabFolder, name), 'utf8').split('\n')
      // The last piece is empty when the file ends with a line break, and also when the file is
      // empty.
      expect(lines.pop()).toBe('')
      for (const line of lines) JSON.parse(line)
    }
  }
  return histories
}

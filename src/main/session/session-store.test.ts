/*
 * Exercises SessionStore against real files, from numbering and shards to repair, conversion,
 * copying and concurrent use. A test starts with an empty temporary folder; many write shards,
 * manifests or older layouts by hand with writeLines, call the store, and compare what it returns
 * with what then lies on disk. Where timing matters, a rewrite is held up at its first hard link,
 * or a second store or process works on the same folder. Compaction and the removal of leftovers
 * may end after the call that started them, so their results are polled for.
 */
import { execFile } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import fs from 'node:fs/promises'
import { createServer, get } from 'node:http'
import { syncBuiltinESMExports } from 'node:module'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { PassThrough, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SessionMessage } from '#main/base/session-message.ts'
import { PageEvents, setPageEvents } from '#main/utils/page-events.ts'
import { createFileStep } from '#test/support/history-changes.ts'
import { SessionStore } from './session-store.ts'
import { SESSION_SHARD_TARGET_BYTES } from './shard-writer.ts'
import { convertToUIMessages } from './ui-messages.ts'

let root: string
let store: SessionStore

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  root = mkdtempSync(path.join(tmpdir(), 'korvane-session-'))
  // The sessions folder isn't created here: the store makes it when it first needs it, and the
  // test of wrong tab ids relies on the root staying empty.
  store = new SessionStore(path.join(root, 'sessions'))
})

afterEach(() => {
  vi.restoreAllMocks()
  syncBuiltinESMExports()
  setPageEvents(undefined)
  rmSync(root, { recursive: true })
})

/**
 * An undefined round number is dropped by JSON.stringify, so a line written without one lacks the
 * field, as in older histories.
 */
const user = (content: string, roundN?: number): SessionMessage => ({
  role: 'user',
  content,
  timestamp: 1,
  roundN,
})
const assistant = (content: string, roundN?: number): SessionMessage => ({
  role: 'assistant',
  content,
  timestamp: 1,
  roundN,
})

/** Lines in the older one-file layout, in shards, or in a file to import. */
function writeLines(file: string, lines: (SessionMessage | string)[], lineEnd = '\n'): void {
  mkdirSync(path.dirname(file), { recursive: true })
  const texts = lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line)))
  writeFileSync(file, texts.map((line) => line + lineEnd).join(''))
}

const shardFile = (tabId: string, number = 1) =>
  path.join(store.getSessionStoragePath(tabId), `shard-${String(number).padStart(6, '0')}.jsonl`)
const readManifest = (tabId: string) => JSON.parse(readFileSync(store.getManifestPath(tabId), 'utf8'))
/**
 * The round number is put before the content so that a renumbered message shows as well as a lost
 * or moved one.
 */
const readAll = async (tabId: string) =>
  (await store.getRoundRange(tabId, 1, 1e9)).map(({ content, roundN }) => `${roundN} ${content}`)
const contents = (messages: SessionMessage[]) => messages.map(({ content }) => content).join(' ')

test('messages get an id and a round: answers share that of the latest question', async () => {
  const saved = [
    await store.appendMessage('a', assistant('greeting')),
    await store.appendMessage('a', { ...user('question'), id: 'streamed' }),
    await store.appendMessage('a', assistant('answer')),
    await store.appendMessage('a', { role: 'system', content: 'note', timestamp: 1 }),
  ]
  // The greeting comes before any question and still takes round 1, so the question gets 2 and its
  // answer shares it. A system message belongs to no round.
  expect(saved.map(({ roundN }) => roundN)).toEqual([1, 2, 2, undefined])
  expect(saved[1]?.id).toBe('streamed')
  expect(new Set(saved.map(({ id }) => id)).size).toBe(4)
  const lines = readFileSync(shardFile('a'), 'utf8').trimEnd().split('\n')
  expect(lines.map((line) => JSON.parse(line))).toEqual(saved)
  expect(readManifest('a')).toEqual({
    version: 1,
    format: 'korvane-session-shards',
    shards: [{ name: 'shard-000001.jsonl', size: readFileSync(shardFile('a')).length, messageCount: 4 }],
    updatedAt: expect.any(Number),
  })
})

test('the next question is numbered after the highest round that is left', async () => {
  for (let round = 1; round <= 3; round++) {
    await store.appendMessage('a', user(`q${round}`))
    await store.appendMessage('a', assistant(`a${round}`))
  }
  await store.writeTurnCount('a', 3)
  expect(await store.deleteRound('a', 9)).toBe(0)
  expect(await store.deleteRound('a', 1)).toBe(2)
  // Round 1 is gone, but 3 is still the highest, so the question becomes 4. Once that round is
  // deleted, 3 is the highest again and 4 is given a second time.
  expect((await store.appendMessage('a', user('q4'))).roundN).toBe(4)
  expect(await store.deleteRound('a', 4)).toBe(1)
  expect((await store.appendMessage('a', user('again'))).roundN).toBe(4)
  expect(await readAll('a')).toEqual(['2 q2', '2 a2', '3 q3', '3 a3', '4 again'])
  // This is the highest round number, not the number of rounds left, which is three.
  expect(await store.getTotalRounds('a')).toBe(4)
  expect(await store.readTurnCount('a')).toBe(3)
  for (const round of [0, 1.5])
    await expect(store.deleteRound('a', round)).rejects.toThrow(`无效轮次: ${round}`)
})

test('the newest rounds are taken from the highest numbers, over shards too', async () => {
  writeLines(shardFile('a'), [
    user('q1', 1),
    assistant('a1', 1),
    user('q2', 2),
    assistant('a2', 2),
    user('q3', 3),
  ])
  writeLines(shardFile('a', 2), [
    assistant('a3', 3),
    '{"damaged',
    { role: 'system', content: 'note', timestamp: 1 },
    user('q4', 4),
    user('q5', 5),
  ])
  // Rounds 3 to 5 are wanted. The question of round 3 ends the first shard and its answer begins
  // the second; the damaged line and the system message are passed over.
  expect(contents(await store.loadRecentMessages('a', 3))).toBe('q3 a3 q4 q5')
  // Only one round more than asked for is looked at.
  expect(contents(await store.loadContextMessages('a', 3))).toBe('q2 a2 q3 a3')
  // Rounds 5, 4 and 3 are looked at. The first two have no answer, so one round comes back
  // although two were asked for and round 2 has an answer.
  expect(contents(await store.loadContextMessages('a', 2))).toBe('q3 a3')
  expect(contents(await store.loadRecentMessages('a', 0.5))).toBe('q5')
  expect(await store.loadRecentMessages('never written')).toEqual([])
})

test('without round numbers a round begins with each question, and is deleted by the number shown', async () => {
  writeLines(shardFile('a'), [
    assistant('greeting'),
    ...Array.from({ length: 5 }, (_, index) => [user(`q${index + 1}`), assistant(`a${index + 1}`)]).flat(),
    user('open'),
  ])
  expect(contents(await store.loadRecentMessages('a', 2))).toBe('q5 a5 open')
  // The greeting opens a round of its own here, so seven rounds are the greeting, five answered
  // questions and the open one.
  expect(contents(await store.loadRecentMessages('a', 7))).toMatch(/^greeting q1 a1 .* open$/)
  // The open question is left out, and q5 gets number 5 from its place in the history. Deleting by
  // that number has to hit the same two lines, which themselves carry none.
  const [shown] = await store.loadContextMessages('a', 1)
  expect(shown).toMatchObject({ content: 'q5', roundN: 5 })
  expect(await store.deleteRound('a', 5)).toBe(2)
  expect(contents(await store.loadRecentMessages('a', 2))).toBe('q4 a4 open')
})

test.each(['\n', '\r\n', '\r'])(
  'lines ending in %j are read the same in both directions',
  async (lineEnd) => {
    // Longer and shorter than the blocks in which files are read, with line separators that JSON leaves as they are.
    const lines = [10, 200_000, 0, 87_000, 300, 5].map((length, index) =>
      user(`${index}\u2028${'长'.repeat(length)}\u2029`, index + 1),
    )
    // The blank lines belong to no message: six are read and counted, not eight.
    writeLines(shardFile('a'), [...lines.slice(0, 3), '', ' ', ...lines.slice(3)], lineEnd)
    const all = await store.getRoundRange('a', 1, 9)
    expect(all).toEqual(lines)
    expect(await store.loadRecentMessages('a')).toEqual(lines)
    expect(await store.getMessageCount('a')).toBe(6)
    // Whatever ended the lines before, the new one must stand on its own line, or round 7 couldn't
    // be read.
    await store.appendMessage('a', user('next'))
    expect(await store.getTotalRounds('a')).toBe(7)
  },
)

test('a shard is filled up to its limit, and a longer line lies alone', async () => {
  await store.appendMessage('a', user('first'))
  const [line = ''] = readFileSync(shardFile('a'), 'utf8').split('\n')
  const next = { ...user('next', 2), id: 'next' }
  // One byte more for the line break. The text is plain ASCII, so its length is its number of
  // bytes, and id and round are set beforehand so that the stored line is just as long.
  const lineBytes = JSON.stringify(next).length + 1
  for (const [free, shards] of [
    [lineBytes, 1],
    [lineBytes - 1, 2],
  ] as const) {
    // A hole in the file stands for the lines before.
    truncateSync(shardFile('a'), SESSION_SHARD_TARGET_BYTES - free - line.length - 2)
    writeFileSync(shardFile('a'), `\n${line}\n`, { flag: 'a' })
    await store.appendMessage('a', next)
    expect(readManifest('a').shards).toHaveLength(shards)
  }
})

test('a half-written last line is finished or cut off before the next one follows', async () => {
  const whole = JSON.stringify(user('whole', 2))
  // A whole line that lacks just its line break is kept, and its round 2 makes the next question
  // 3. A cut line and a run of zero bytes are dropped, so there the next question is 2.
  for (const [index, rest] of [whole, whole.slice(0, -5), '\0\0\0'].entries()) {
    writeLines(shardFile(`tab${index}`), [user('first', 1)])
    writeFileSync(shardFile(`tab${index}`), rest, { flag: 'a' })
    await store.appendMessage(`tab${index}`, user('next'))
  }
  expect(await readAll('tab0')).toEqual(['1 first', '2 whole', '3 next'])
  expect(await readAll('tab1')).toEqual(['1 first', '2 next'])
  expect(await readAll('tab2')).toEqual(['1 first', '2 next'])
})

test('a missing or wrong manifest is made anew from the shards', async () => {
  await store.appendMessage('a', user('first'))
  const good = readManifest('a')
  const [shard] = good.shards
  // In turn: no file, broken JSON, JSON that isn't an object, another version, another format, a
  // negative size, a name that isn't that of a shard and would lead out of the folder, a shard
  // listed twice, which breaks the ascending order, and an entry that can't be taken apart.
  const wrong = [
    undefined,
    '{"version": 1',
    'null',
    { ...good, version: 2 },
    { ...good, format: 'korvane-session-shard' },
    { ...good, shards: [{ ...shard, size: -1 }] },
    { ...good, shards: [{ ...shard, name: '../secret.jsonl' }] },
    { ...good, shards: [shard, shard] },
    { ...good, shards: [null] },
  ]
  for (const manifest of wrong) {
    rmSync(store.getManifestPath('a'))
    if (manifest)
      writeFileSync(
        store.getManifestPath('a'),
        typeof manifest === 'string' ? manifest : JSON.stringify(manifest),
      )
    expect(contents(await store.loadRecentMessages('a'))).toBe('first')
    // Reading is enough to write the manifest anew. It is made from file names and sizes, so the
    // count stays at 0, which stands for not counted.
    expect(readManifest('a').shards).toEqual([{ ...shard, messageCount: 0 }])
  }
  await store.appendMessage('a', user('second'))
  // The count must not become 1 by adding the new line to an unknown number, since the shard holds
  // two.
  expect(readManifest('a').shards).toMatchObject([{ messageCount: 0 }])
  expect(await store.getMessageCount('a')).toBe(2)

  // A shard without its file is forgotten, a file that isn't listed is left alone.
  const gone = { name: 'shard-000002.jsonl', size: 5, messageCount: 1 }
  // Shard 2 has no file, so the search for further shards stops there and doesn't get to shard 3,
  // whose text stays out of the history.
  writeFileSync(store.getManifestPath('a'), JSON.stringify({ ...good, shards: [shard, gone] }))
  writeLines(shardFile('a', 3), [user('stray')])
  await store.appendMessage('a', user('third'))
  expect(readManifest('a').shards).toHaveLength(1)
  expect(await readAll('a')).toEqual(['1 first', '2 second', '3 third'])
})

test.each([1, 7])(
  'a manifest from elsewhere that lists only shard %d hides and deletes nothing',
  async (number) => {
    for (const round of [1, 2, 3]) writeLines(shardFile('a', round), [user(`q${round}`, round)])
    // With 1 listed, shards 2 and 3 are found as the ones that follow. Shard 7 has no file, so the
    // list becomes empty and the search starts at 1. The size of 9 is wrong too, so the stated
    // count isn't used.
    const shards = [{ name: path.basename(shardFile('a', number)), size: 9, messageCount: 1 }]
    const manifest = { version: 1, format: 'korvane-session-shards', shards, updatedAt: 1 }
    writeFileSync(store.getManifestPath('a'), JSON.stringify(manifest))
    await store.appendAssistantMessageWithCompaction('a', assistant('a3'))
    expect(await readAll('a')).toEqual(['1 q1', '2 q2', '3 q3', '3 a3'])
  },
)

test('after a broken replacement the newest version is brought back, and no other tab is touched', async () => {
  const folder = store.getSessionStoragePath('a')
  // Makes a complete history under the name of a leftover folder by exporting a tab that exists
  // just for this.
  const leave = async (name: string, text: string) => {
    await store.appendMessage('source', user(text))
    await store.exportSessionDirectory('source', name)
    await store.clearSession('source')
  }
  // The second number tells the age: 5 is older than 10, although 99 is above 7.
  await leave(`${folder}.rewrite-99-5`, 'older')
  await leave(`${folder}.replaced-7-10`, 'newest')
  await leave(`${folder}.rewrite-7-20`, 'unfinished')
  // A folder without a manifest wasn't finished, so it must not win although its number is the
  // highest.
  rmSync(path.join(`${folder}.rewrite-7-20`, 'manifest.json'))
  // The folder of this tab is a.session.session. It begins with the name of tab a's folder, so
  // leftovers can't be told by that beginning alone.
  await store.appendMessage('a.session', user('other tab'))
  expect(await readAll('a')).toEqual(['1 newest'])
  // The others may hold deleted texts.
  await store.initialize()
  // The leftovers are removed in the background, hence the polling.
  await expect
    .poll(() => readdirSync(path.dirname(folder)).sort())
    .toEqual(['a.session', 'a.session.session'])
  await store.clearSession('a')
  expect(readdirSync(path.dirname(folder))).toEqual(['a.session.session'])

  // The older file may have grown since its conversion was broken off.
  await leave(`${folder}.migrating-7-30`, 'old')
  writeLines(store.getLegacySessionFilePath('a'), [user('old'), user('added')])
  // The older file still exists, so it decides, and the half-finished conversion with its single
  // line is ignored.
  expect(await readAll('a')).toEqual(['1 old', '2 added'])
})

test('a history of an older version is converted when it is first needed', async () => {
  const events: unknown[] = []
  setPageEvents(new PageEvents({ isDestroyed: () => false, send: (_name, payload) => events.push(payload) }))
  const large = user('x'.repeat(5 * 1024 * 1024))
  writeLines(store.getLegacySessionFilePath('a'), [
    assistant('early'),
    large,
    '{damaged',
    assistant('answer'),
  ])
  writeFileSync(store.getLegacyTurnCountFilePath('a'), '{"userTurns":7}')
  expect(await store.readTurnCount('a')).toBe(7)
  // The first answer has no question before it and stays without a number. The damaged line is
  // dropped.
  expect((await store.loadRecentMessages('a')).map(({ roundN }) => roundN)).toEqual([undefined, 1, 1])
  expect(readdirSync(path.join(root, 'sessions'))).toEqual(['a.session'])
  // Matching an array also compares its length, so the page is told of one conversion although two
  // calls needed the history.
  expect(events).toMatchObject([
    { status: 'migrating-history', sessionId: 'a', customText: '历史记录新格式转换中' },
    { status: 'processing', sessionId: 'a' },
  ])
})

// Empty names, dots, separators of both kinds and a zero byte. Changes are rejected, while reads
// answer as if the tab had no history, and not even the sessions folder is created.
test.each(['', '.', '..', '../other', 'a/b', 'a\\b', 'a\0'])(
  'the tab id %j reaches no file',
  async (tabId) => {
    await expect(store.appendMessage(tabId, user('x'))).rejects.toThrow('无效的会话 ID')
    await expect(store.clearSession(tabId)).rejects.toThrow('无效的会话 ID')
    await expect(store.copySession('a', tabId)).rejects.toThrow('无效的会话 ID')
    expect(await store.loadRecentMessages(tabId)).toEqual([])
    expect(await store.readTurnCount(tabId)).toBe(0)
    expect(readdirSync(root)).toEqual([])
  },
)

test('the turn count falls only when the context window was trimmed', async () => {
  const write = async (userTurns: number, allowPruneReset?: boolean) => {
    await store.writeTurnCount('a', userTurns, allowPruneReset)
    return store.readTurnCount('a')
  }
  // A turn count is kept only for a tab that has storage; for a closed one it would be dropped.
  await store.ensureStorage('a')
  expect(await write(19)).toBe(19)
  // Of the attempts to lower the count, just the step from 20 to 15 with the flag set is accepted.
  // From 19 to 15, from 20 to 14, or from 20 to 15 without the flag, the old count stays.
  expect(await write(15, true)).toBe(19)
  expect(await write(20)).toBe(20)
  expect(await write(15)).toBe(20)
  expect(await write(14, true)).toBe(20)
  expect(await write(15, true)).toBe(15)
  expect(console.warn).toHaveBeenCalledWith('[SessionStore] ⚠️ 忽略轮次回退: 19 -> 15')
  await store.clearRuntimeState('a')
  expect(await store.readTurnCount('a')).toBe(0)
})

test('what an answer still reads and counts after its tab was closed leaves nothing behind', async () => {
  await store.appendMessage('a', user('q'))
  await store.clearSession('a')
  expect(await store.readTurnCount('a')).toBe(0)
  // An answer that is still running may report its count after the tab was closed. Writing it must
  // not bring the folder back.
  await store.writeTurnCount('a', 1)
  expect(await readAll('a')).toEqual([])
  expect(existsSync(store.getSessionStoragePath('a'))).toBe(false)
})

test('a history is streamed as it is stored, with its number of lines', async () => {
  writeLines(shardFile('a'), [user('q', 1), '{damaged'])
  writeLines(shardFile('a', 2), [assistant('a', 1)])
  const output = Object.assign(new PassThrough(), { setHeader: vi.fn() })
  // Reading starts before the history is sent, so that the stream doesn't fill up and stall. It
  // ends when the output does.
  const received = text(output)
  // Two lines and one line, the damaged one included, since the stored bytes are passed on as they
  // are.
  expect(await store.streamMessages('a', output)).toBe(3)
  output.end()
  expect(await received).toBe(readFileSync(shardFile('a'), 'utf8') + readFileSync(shardFile('a', 2), 'utf8'))
  expect(output.setHeader).toHaveBeenCalledWith('X-Message-Count', '3')
})

test('a download whose client has gone away ends and frees the history', async () => {
  writeLines(
    shardFile('a'),
    Array.from({ length: 50 }, () => user('x'.repeat(200_000), 1)),
  )
  const { promise: download, resolve } = Promise.withResolvers<unknown>()
  const server = createServer((_request, response) => {
    // The error is turned into a result, so that it can be compared below and doesn't count as an
    // unhandled rejection.
    resolve(store.streamMessages('a', response).catch((error: unknown) => error))
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  const request = get({ port: (server.address() as AddressInfo).port }, (response) => {
    response.once('data', () => request.destroy())
  })
  // Destroying the request can raise an error event, which would end the process if nobody
  // listened.
  request.on('error', () => {})
  expect(await download).toBeInstanceOf(Error)
  server.close()

  // A stream that is already closed won't report that it can take more, so waiting for that would
  // last forever.
  const closed = new Writable()
  closed.destroy()
  await expect(store.streamMessages('a', closed)).rejects.toThrow()
  // This would hang if one of the two broken downloads still held the history.
  await store.appendMessage('a', user('next'))
})

test('two stores over one folder take turns', async () => {
  const other = new SessionStore(path.join(root, 'sessions'))
  await other.appendMessage('a', user('removed'))
  await store.deleteRound('a', 1)
  // The other store saved round 1 and then this one deleted it. Had the other relied on what it
  // remembered, the question would become round 2.
  await other.appendMessage('a', user('first'))
  await Promise.all(
    Array.from({ length: 20 }, (_, index) =>
      index % 2
        ? other.appendMessage('a', assistant(`${index}`))
        : store.appendAssistantMessageWithCompaction('a', assistant(`${index}`)),
    ),
  )
  // The answers have to lie in the order of the calls, although these alternate between the stores
  // and between the two ways to append.
  const numbers = Array.from({ length: 20 }, (_, index) => `1 ${index}`)
  expect(await readAll('a')).toEqual(['1 first', ...numbers])
})

test('two hosts over one folder take turns', async () => {
  const program = `
    import { SessionStore } from '#main/session/session-store.ts'
    const store = new SessionStore(process.argv[1])
    for (let round = 0; round < 10; round++) {
      await store.appendMessage('a', { role: 'user', content: 'question', timestamp: 1 })
      await store.appendAssistantMessageWithCompaction('a', { role: 'assistant', content: 'answer', timestamp: 1 })
    }`
  // With -e there is no script path in the arguments, so the folder is at index 1, where the
  // program reads it.
  const run = () =>
    promisify(execFile)(process.execPath, ['--input-type=module', '-e', program, path.join(root, 'sessions')])
  await Promise.all([run(), run()])
  const messages = await store.getRoundRange('a', 1, 1e9)
  const questions = messages.filter(({ role }) => role === 'user')
  expect(messages).toHaveLength(40)
  // Two hosts with ten questions each must give the numbers 1 to 20 without a gap or a repeat,
  // which fails if both read the highest number before one of them writes.
  expect(questions.map(({ roundN }) => roundN)).toEqual(Array.from({ length: 20 }, (_, index) => index + 1))
})

/** Holds up every rewrite before it reaches the first shard that it leaves as it is. */
function holdRewrites() {
  const { promise: released, resolve: release } = Promise.withResolvers<void>()
  // Taken before the spy replaces it, so that the held call can still make the real link.
  const { link } = fs
  const spy = vi.spyOn(fs, 'link').mockImplementation(async (...files) => {
    await released
    return link(...files)
  })
  syncBuiltinESMExports()
  return { release, begun: () => vi.waitFor(() => expect(spy).toHaveBeenCalled()) }
}

test('a deletion writes only the shards that change, and nobody waits to read', async () => {
  for (const round of [1, 2, 3]) {
    writeLines(shardFile('a', round), [user(`q${round}`, round), assistant(`a${round}`, round)])
  }
  // A shard that is linked into the new folder keeps its inode, while one written anew gets
  // another. That tells which files the deletion left alone.
  const inodes = () => [1, 2, 3].map((number) => statSync(shardFile('a', number)).ino)
  const before = inodes()
  const rewrite = holdRewrites()
  const deletion = store.deleteRound('a', 2)
  await rewrite.begun()
  // The rewrite is stopped halfway, yet the read returns at once and sees the whole old history.
  expect(contents(await store.loadRecentMessages('a'))).toBe('q1 a1 q2 a2 q3 a3')
  rewrite.release()
  expect(await deletion).toBe(2)
  expect(contents(await store.loadRecentMessages('a'))).toBe('q1 a1 q3 a3')
  // The remaining shards keep their names, so the numbers may have a gap: here 1 and 3.
  expect(readManifest('a').shards).toHaveLength(2)
  expect([1, 3].map((number) => statSync(shardFile('a', number)).ino)).toEqual([before[0], before[2]])
})

// In the second shard a2 follows q3, so a deletion that stopped at the next question would leave
// that answer behind.
test('a round is deleted whole when its answer came behind the next question', async () => {
  for (const round of [2, 3]) {
    writeLines(shardFile('a'), [user('q1', 1), assistant('a1', 1), user('q2', 2), user('q3', 3)])
    writeLines(shardFile('a', 2), [assistant('a2', 2), assistant('a3', 3)])
    expect(await store.deleteRound('a', round)).toBe(2)
    expect(contents(await store.loadRecentMessages('a'))).toBe(round === 2 ? 'q1 a1 q3 a3' : 'q1 a1 q2 a2')
    await store.clearSession('a')
  }
})

test('nobody waits for a compaction, which is made up for later', async () => {
  const answer = { ...assistant('first', 1), executionSteps: [createFileStep('a', 'b', 1)] }
  // The first answer's change goes away when it is merged into the second answer's. Shard 2 has
  // nothing to merge, so it is linked, and that is where the rewrite is held.
  writeLines(shardFile('a'), [answer])
  for (const round of [2, 3]) writeLines(shardFile('a', round), [user(`q${round}`, round)])
  const rewrite = holdRewrites()
  const executionSteps = [createFileStep('b', 'c', 2)]
  // Returning while the rewrite is still held shows that saving an answer doesn't wait for its
  // compaction.
  await store.appendAssistantMessageWithCompaction('a', { ...assistant('second'), executionSteps })
  await rewrite.begun()
  const question = store.appendMessage('a', user('next'))
  rewrite.release()
  await question
  const countChanges = async () =>
    (await store.getRoundRange('a', 1, 9)).filter(({ executionSteps }) => executionSteps?.[0]?.fileChange)
      .length
  // The question came during the rewrite, which is therefore given up: both changes are still
  // there. A later attempt merges them into one, without losing the question.
  expect(await countChanges()).toBe(2)
  await expect.poll(countChanges).toBe(1)
  expect(await readAll('a')).toEqual(['1 first', '2 q2', '3 q3', '3 second', '4 next'])
})

test('copies in opposite directions end, and a copy is exact', async () => {
  await store.appendMessage('a', user('in a'))
  await store.appendMessage('b', user('in b'))
  await store.writeTurnCount('b', 4)
  // Both copies need both tabs, so they would block each other if each took its own first and
  // waited for the second. The copy into a was called first, so both end up with the text of b.
  await Promise.all([store.copySession('b', 'a'), store.copySession('a', 'b')])
  expect(await readAll('a')).toEqual(['1 in b'])
  expect(await readAll('b')).toEqual(['1 in b'])
  expect(await store.readTurnCount('a')).toBe(4)
  expect((await store.appendMessage('a', user('next'))).roundN).toBe(2)

  // Copying a tab onto itself must not empty it before it is read.
  await store.copySession('a', 'a')
  expect(await store.getMessageCount('a')).toBe(2)
  // A copy replaces what the target had, so an empty source leaves neither messages nor a turn
  // count.
  await store.copySession('empty', 'a')
  expect([await store.sessionExists('a'), await store.readTurnCount('a')]).toEqual([false, 0])
})

test('an exported history can be imported elsewhere', async () => {
  const folder = path.join(root, 'export')
  writeLines(path.join(folder, 'kept'), ['text'])
  // Without a history nothing is exported, and the target folder keeps what it holds. A successful
  // export replaces the folder, so the kept file is missing from the list further down.
  expect(await store.exportSessionDirectory('a', folder)).toBe(false)
  expect(existsSync(path.join(folder, 'kept'))).toBe(true)
  await expect(store.importSessionDirectory('b', folder)).rejects.toThrow('无效的 Session 目录：缺少历史分片')

  await store.appendMessage('a', user('question'))
  await store.writeTurnCount('a', 1)
  expect(await store.exportSessionDirectory('a', folder)).toBe(true)
  expect(readdirSync(folder).sort()).toEqual(['manifest.json', 'shard-000001.jsonl', 'turn-count.json'])
  // The import can't use this manifest and has to go by the shards.
  writeFileSync(path.join(folder, 'manifest.json'), '{}')

  await store.appendMessage('b', user('replaced'))
  const bytes = readFileSync(shardFile('a')).length
  expect(await store.importSessionDirectory('b', folder)).toEqual({ messageCount: 1, shardCount: 1, bytes })
  expect(await readAll('b')).toEqual(['1 question'])
  expect(await store.readTurnCount('b')).toBe(1)
})

test('a message of another form takes no other one along', async () => {
  // One message has no content, the other has a list as content and a number in place of its
  // steps. They are shown with an empty text, for an error would cost the page the whole history.
  const strange = ['{"role":"assistant"}', '{"role":"user","content":["x"],"executionSteps":5}']
  writeLines(shardFile('a'), [user('q', 1), ...strange, assistant('a', 1)])
  const messages = convertToUIMessages(await store.loadRecentMessages('a'))
  expect(messages.map(({ content }) => content)).toEqual(['q', '', '', 'a'])
})

test('a history file is imported with round numbers and without its damaged lines', async () => {
  const file = path.join(root, 'session.json')
  writeLines(file, [user('q1'), '[]', assistant('a1'), '{', user('q7', 7), assistant('a7'), user('q8')])
  await store.appendMessage('a', user('replaced'))
  expect(await store.importHistoryFile('a', file)).toMatchObject({ messageCount: 5, shardCount: 1 })
  // q1 has no number and gets 1. The given 7 is kept, so a7 joins it and q8 becomes 8, one above
  // the highest so far.
  expect(await readAll('a')).toEqual(['1 q1', '1 a1', '7 q7', '7 a7', '8 q8'])
  expect((await store.appendMessage('a', user('next'))).roundN).toBe(9)
  await expect(store.importHistoryFile('a', path.join(root, 'none'))).rejects.toThrow()
  // The five imported messages and the next question: the failed import has left them as they
  // were.
  expect(await store.getMessageCount('a')).toBe(6)

  // Else the next question would join an older round.
  const falling = [user('q7', 7), assistant('a7', 7), user('q3', 3), assistant('a3', 3), user('q4', 4)]
  writeLines(file, falling)
  writeLines(path.join(root, 'export', 'shard-000001.jsonl'), falling)
  await store.importHistoryFile('a', file)
  await store.importSessionDirectory('b', path.join(root, 'export'))
  for (const tabId of ['a', 'b']) {
    expect(await readAll(tabId)).toEqual(['7 q7', '7 a7', '8 q3', '8 a3', '9 q4'])
    expect(await store.getTotalRounds(tabId)).toBe(9)
  }

  writeFileSync(file, '{"userTurns":3}')
  await store.importTurnCountFile('a', file)
  expect(await store.readTurnCount('a')).toBe(3)
})

test('clearing removes all that a tab has, in every layout', async () => {
  await store.appendMessage('a', user('question'))
  await store.appendMessage('other', user('question'))
  const folder = store.getSessionStoragePath('a')
  writeLines(store.getLegacySessionFilePath('a'), [user('old')])
  writeFileSync(store.getLegacyTurnCountFilePath('a'), '{}')
  // A leftover folder holds texts of the tab too, and could be brought back as its newest version
  // if it outlived the clearing.
  writeLines(path.join(`${folder}.rewrite-1-2`, 'shard-000001.jsonl'), [user('leftover')])
  await store.clearSession('a')
  expect(readdirSync(path.join(root, 'sessions'))).toEqual(['other.session'])
  // No old number may survive in any layout, so counting starts at 1 again.
  expect((await store.appendMessage('a', user('new'))).roundN).toBe(1)
})

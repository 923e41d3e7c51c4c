/*
 * Plays several hosts within one process, all competing for the lock of a temporary folder. The
 * cases cover a living holder that takes the notice, a simultaneous start, a holder that is ending
 * and the remains of a crash.
 */
import { linkSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { acquireSingleInstanceLock } from './single-instance.ts'

let root: string

beforeEach(() => {
  root = mkdtempSync(path.join(tmpdir(), 'korvane-instance-'))
})
afterEach(() => rmSync(root, { recursive: true }))

// Each '数据' takes 6 bytes in UTF-8, so 30 of them make 180, beyond the limit of 103; the socket is
// then reached through a short symlink.
test.each([
  ['a short path', 'data'],
  ['a path too long for a socket', '数据'.repeat(30)],
])('a second host tells the first and gets no lock until that one releases it: %s', async (_, name) => {
  const folder = path.join(root, name)
  const onSecondInstance = vi.fn(() => true)
  const first = await acquireSingleInstanceLock(folder, onSecondInstance)

  expect(await acquireSingleInstanceLock(folder, vi.fn(), 'display')).toBeUndefined()
  expect(onSecondInstance).toHaveBeenCalledExactlyOnceWith('display')

  first?.release()
  const next = await acquireSingleInstanceLock(folder, vi.fn())
  expect(next).toBeDefined()
  next?.release()
})

test('of hosts that start at the same moment one gets the lock, and hears of all others', async () => {
  const notices = vi.fn(() => true)
  // The seven losers return undefined only once the winner has taken their notice, so all calls
  // are counted by now.
  const locks = await Promise.all(Array.from({ length: 8 }, () => acquireSingleInstanceLock(root, notices)))
  const held = locks.filter(Boolean)
  expect(held).toHaveLength(1)
  expect(notices).toHaveBeenCalledTimes(7)
  held[0]?.release()
})

test('a host that is ending is waited for', async () => {
  // Answering false sends an empty reply, which does not count as taken, so the second host keeps
  // retrying until the release.
  const ending = await acquireSingleInstanceLock(root, () => {
    setImmediate(() => ending?.release())
    return false
  })
  const next = await acquireSingleInstanceLock(root, vi.fn())
  expect(next).toBeDefined()
  next?.release()
})

test('the socket file of a host that crashed is no obstacle', async () => {
  const folder = path.join(root, 'data')
  mkdirSync(folder)
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(path.join(root, 'socket'), resolve))
  // Closing a server removes its socket file, but this hard link remains: a socket on which nobody
  // listens, as after a crash.
  linkSync(path.join(root, 'socket'), path.join(folder, 'host.socket'))
  await new Promise((resolve) => server.close(resolve))

  const lock = await acquireSingleInstanceLock(folder, vi.fn())
  expect(lock).toBeDefined()
  lock?.release()
})

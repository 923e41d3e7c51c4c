import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import path from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { tryLockFile } from '#main/base/file-lock.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Shell')

/** How long a holder that neither takes a notice nor ends is waited for. */
const HOLDER_TIMEOUT = 10_000
const RETRY_INTERVAL = 25
const SOCKET_NAME = 'host.socket'
const NOTICE_TAKEN = 'taken'
/** The shortest limit of the supported systems is 104 bytes, its closing zero included. */
const LONGEST_SOCKET_PATH = 103

/**
 * Makes this process the only host that uses `folder`. When another living host is, that one gets the notice through
 * its `onSecondInstance`, and the answer, undefined, comes once it has taken it. One that is ending answers false
 * there, and is waited for.
 */
export async function acquireSingleInstanceLock(
  folder: string,
  onSecondInstance: (notice: string) => boolean,
  notice = '',
): Promise<{ release(): void } | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const deadline = Date.now() + HOLDER_TIMEOUT
  do {
    if (await notifyHolder(folder, notice)) return undefined
    const lock = tryLockFile(path.join(folder, 'host.lock'))
    if (lock) return await listen(folder, lock, onSecondInstance)
    // The other host holds the lock, but is just starting or ending.
    await delay(RETRY_INTERVAL)
  } while (Date.now() < deadline)
  logger.warn('另一个实例正在运行，但没有响应')
  return undefined
}

async function listen(folder: string, lock: DatabaseSync, onSecondInstance: (notice: string) => boolean) {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let notice = ''
    socket.on('error', () => {})
    socket.setEncoding('utf8').on('data', (part: string) => {
      notice += part
    })
    socket.on('end', () => socket.end(onSecondInstance(notice) ? NOTICE_TAKEN : ''))
  })
  server.once('close', () => lock.close())
  const release = () => {
    server.close()
    rmSync(path.join(folder, SOCKET_NAME), { force: true })
  }
  try {
    // Left by a host that crashed: nobody can be using it while this one holds the lock.
    rmSync(path.join(folder, SOCKET_NAME), { force: true })
    await atSocketAddress(folder, async (address) => {
      server.listen(address)
      await once(server, 'listening')
    })
  } catch (error) {
    release()
    throw error
  }
  server.unref()
  return { release }
}

/** False when nobody listens. */
function notifyHolder(folder: string, notice: string): Promise<boolean> {
  return atSocketAddress(folder, async (address) => {
    const socket = connect(address)
    socket.setTimeout(HOLDER_TIMEOUT, () => socket.destroy())
    socket.end(notice)
    return (await text(socket).catch(() => '')) === NOTICE_TAKEN
  })
}

/** Gives the socket's address to `use`; it holds only until `use` is done. */
async function atSocketAddress<T>(folder: string, use: (address: string) => Promise<T>): Promise<T> {
  if (process.platform === 'win32') {
    const name = createHash('sha256').update(path.resolve(folder).toLowerCase()).digest('hex')
    return await use(`\\\\.\\pipe\\korvane-${name}`)
  }
  const socket = path.resolve(folder, SOCKET_NAME)
  if (Buffer.byteLength(socket) <= LONGEST_SOCKET_PATH) return await use(socket)

  const shortcut = mkdtempSync('/tmp/korvane-')
  try {
    symlinkSync(path.resolve(folder), path.join(shortcut, 'folder'))
    return await use(path.join(shortcut, 'folder', SOCKET_NAME))
  } finally {
    rmSync(shortcut, { recursive: true, force: true })
  }
}

import { mkdirSync, rmSync, statSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { tryLockFile } from '#main/base/file-lock.ts'

const RETRY_INTERVAL = 5

interface Turn {
  finished: Promise<void>
  awaited: AbortController
}

/** Shared by all stores of the process: after a reload of the workspace two of them can cover the same folder. */
const lastInLine = new Map<string, Turn>()

/**
 * Runs the tasks of one folder one after the other, in the order in which they asked. Not re-entrant. The signal fires
 * as soon as somebody else asks for the folder: work that can wait then ends and asks again.
 */
export async function withFolderLock<T>(
  folder: string,
  task: (awaited: AbortSignal) => Promise<T>,
): Promise<T> {
  const previous = lastInLine.get(folder)
  const { promise: finished, resolve: finish } = Promise.withResolvers<void>()
  const turn: Turn = { finished, awaited: new AbortController() }
  lastInLine.set(folder, turn)
  previous?.awaited.abort()
  await previous?.finished
  try {
    using _lock = await lockOutOtherHosts(`${folder}.lock`)
    return await task(turn.awaited.signal)
  } finally {
    if (lastInLine.get(folder) === turn) lastInLine.delete(folder)
    finish()
  }
}

/** Ends when all that is being written is whole; work that can wait is given up. For the host's end. */
export async function finishFolderTasks(): Promise<void> {
  await Promise.all([...lastInLine.keys()].map((folder) => withFolderLock(folder, async () => {})))
}

/** Hosts of other users, or in containers, can be set to the same folder. The file is there only while it is locked. */
async function lockOutOtherHosts(file: string): Promise<Disposable | undefined> {
  try {
    mkdirSync(path.dirname(file), { recursive: true })
    while (true) {
      const inode = getInode(file)
      const lock = tryLockFile(file)
      // The previous holder has removed the file that it locked, and another host may have locked a new one since.
      if (lock && inode !== undefined && inode === getInode(file)) {
        return {
          [Symbol.dispose]() {
            removeOpenFile(file)
            lock.close()
          },
        }
      }
      lock?.close()
      if (!lock) await delay(RETRY_INTERVAL)
    }
  } catch {
    // What lies on a read-only or full disk can still be read.
    return undefined
  }
}

/** Windows keeps it; the next holder then locks the same one. */
function removeOpenFile(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch {}
}

function getInode(file: string): number | undefined {
  return statSync(file, { throwIfNoEntry: false })?.ino
}

import { DatabaseSync } from 'node:sqlite'

const BUSY = 5

/**
 * Undefined while another process, or another caller in this one, holds the lock. The system drops the locks of a
 * process that ends, however it ends. Node offers such locks through its database alone; nothing is ever stored in
 * this one.
 */
export function tryLockFile(file: string): DatabaseSync | undefined {
  const lock = new DatabaseSync(file)
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
    return lock
  } catch (error) {
    lock.close()
    if ((error as { errcode?: number }).errcode === BUSY) return undefined
    throw error
  }
}

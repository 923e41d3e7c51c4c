import { accessSync, chmodSync, constants, existsSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { getDbDir, isDockerMode } from '#main/base/container.ts'
import { ensureDirectoryExists } from '#main/base/files.ts'
import { getUserHomeDir } from '#main/base/paths.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { BUSY_TIMEOUT_MS, Database } from './database.ts'

const logger = createLogger('SystemConfigStore')
const STICKY_BIT = 0o1000
/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const DAMAGE_CODES = [11, 26]

export function getDatabasePath(fileName: string): string {
  const folder = isDockerMode() ? getDbDir() : path.join(getUserHomeDir(), '.korvane')
  return path.join(folder, fileName)
}

/** Opens a database that only its owner may reach. `initTables` makes what is missing in it. */
export function openPrivateDatabase(filePath: string, initTables: (db: Database) => void): Database {
  try {
    preparePrivateFile(filePath)
    return openDatabase(filePath, initTables)
  } catch (error) {
    const advice = isDamaged(error) ? '。请恢复备份，或移走该文件，从头开始' : ''
    throw new Error(`无法打开数据库 ${filePath}: ${getErrorMessage(error)}${advice}`, { cause: error })
  }
}

function openDatabase(filePath: string, initTables: (db: Database) => void): Database {
  const db = new Database(filePath)
  try {
    // Two first starts at once make the same tables: the second waits for the first.
    db.pragma('busy_timeout = 5000')
    db.pragma('journal_mode = WAL')
    initTables(db)
    db.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`)
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/** The file isn't a database, or no longer a whole one. */
function isDamaged(error: unknown): boolean {
  const { errcode = 0 } = error as { errcode?: number }
  return DAMAGE_CODES.includes(errcode & 0xff)
}

/**
 * Creates the folder and the file where they are missing. The tables hold keys in plain text, so only their owner
 * may reach them.
 */
function preparePrivateFile(filePath: string): void {
  const folder = path.dirname(filePath)
  ensureDirectoryExists(folder)
  // A container may keep the file right in `/tmp`, which must stay open to others.
  if (!(statSync(folder).mode & STICKY_BIT)) restrictAccess(folder, 0o700)

  // An existing file is never opened here: closing it would drop the locks that this process holds on it.
  if (!existsSync(filePath)) writeFileSync(filePath, '', { mode: 0o600, flag: 'a' })
  for (const file of [filePath, `${filePath}-wal`, `${filePath}-shm`]) {
    if (existsSync(file)) restrictAccess(file, 0o600)
  }
  // The engine wouldn't tell why it can't open a file of somebody else.
  accessSync(filePath, constants.R_OK | constants.W_OK)
}

function restrictAccess(target: string, mode: number): void {
  try {
    chmodSync(target, mode)
  } catch (error) {
    // A mounted folder may belong to somebody else.
    logger.warn(`⚠️ 无法限制访问权限: ${target}`, getErrorMessage(error))
  }
}

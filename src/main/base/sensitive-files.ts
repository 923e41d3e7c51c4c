import { statSync } from 'node:fs'
import path from 'node:path'
import { getDbDir, isDockerMode } from './container.ts'
import { canonicalizePathForBoundary, expandHomePath, getUserHomeDir } from './paths.ts'

/** Databases with keys and private texts. No agent may touch them, wherever they lie and whatever its access mode. */
export const SENSITIVE_FILE_PATTERNS: readonly string[] = [
  'system-config.db',
  'system-config.db-wal',
  'system-config.db-shm',
  'scheduled-tasks.db',
]

/** Finds the system's own databases, with the files that belong to them, under any name. */
export function isSensitivePath(target: string): boolean {
  const resolved = path.resolve(expandHomePath(target))
  return isSensitiveFile(resolved, canonicalizePathForBoundary(resolved), findOwnDatabases())
}

/**
 * For many checks in a row. The name of a database may stand before the end of the path: Windows opens the file as
 * `….db::$DATA` too, and macOS as `….db/..namedfork/data`.
 */
export function isSensitiveFile(
  resolved: string,
  canonical: string,
  ownDatabases: readonly string[],
): boolean {
  const names = `${resolved}/${canonical}`.toLowerCase().split(/[\\/:]/)
  if (names.some((name) => SENSITIVE_FILE_PATTERNS.includes(name))) return true

  const place = canonical.toLowerCase()
  const belongsTo = (database: string) =>
    place.startsWith(database.toLowerCase()) &&
    /^(?:-wal|-shm|-journal)?(?:[:\\/]|$)/.test(place.slice(database.length))
  return ownDatabases.some(belongsTo) || isHardLinkToOneOf(canonical, ownDatabases)
}

/** Their real paths, whether they exist or not. */
export function findOwnDatabases(): string[] {
  const skillDatabase = isDockerMode()
    ? '/data/skills/skills.db'
    : path.join(getUserHomeDir(), '.agents/skills.db')
  return [
    ...['system-config.db', 'scheduled-tasks.db'].map((name) => path.join(getDbDir(), name)),
    skillDatabase,
  ].map((database) => canonicalizePathForBoundary(database))
}

/** With the files that the database engine keeps beside them. */
export function listOwnDatabaseFiles(): string[] {
  return withCompanions(findOwnDatabases())
}

function withCompanions(databases: readonly string[]): string[] {
  return databases.flatMap((database) =>
    ['', '-wal', '-shm', '-journal'].map((companion) => database + companion),
  )
}

function isHardLinkToOneOf(file: string, databases: readonly string[]): boolean {
  const status = readStatus(file)
  if (!status?.isFile() || status.nlink < 2n) return false
  return withCompanions(databases)
    .map(readStatus)
    .some((database) => database?.dev === status.dev && database.ino === status.ino)
}

function readStatus(file: string) {
  try {
    return statSync(file, { bigint: true, throwIfNoEntry: false })
  } catch {
    return undefined
  }
}

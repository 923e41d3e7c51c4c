import type { Database, SqlValue } from '#main/database/database.ts'
import { replaceRow } from '#main/database/replace-row.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('SystemConfigStore')

// What the lists of model, image and video profiles have in common.

/** The profile with that id, else the default one, else the first. */
export function chooseProfile<Profile extends { id: string; isDefault: boolean }>(
  profiles: readonly Profile[],
  id?: string | null,
): Profile | null {
  return (
    (id && profiles.find((profile) => profile.id === id)) ||
    profiles.find((profile) => profile.isDefault) ||
    profiles[0] ||
    null
  )
}

/** The first flagged profile is the default, else the first one. */
export function findDefaultPosition(drafts: readonly { isDefault?: boolean }[]): number {
  return Math.max(
    0,
    drafts.findIndex((draft) => draft.isDefault),
  )
}

/** Puts the draft in the place of the profile with its id, or at the end, and answers what it put there. */
export function placeProfile<
  Draft extends { id?: string; sortOrder?: number; createdAt?: number; updatedAt?: number },
>(profiles: Draft[], draft: Draft, idPrefix: string) {
  const position = profiles.findIndex((profile) => profile.id === draft.id)
  const stored = profiles[position]
  const now = Date.now()
  const profile = {
    ...draft,
    id: draft.id || makeId(profiles, idPrefix, now),
    sortOrder: stored?.sortOrder ?? profiles.length,
    createdAt: stored?.createdAt ?? now,
    updatedAt: now,
  }
  profiles.splice(stored ? position : profiles.length, 1, profile)
  return profile
}

/** Two profiles that are added within one millisecond must not share an id: the second would replace the first. */
function makeId(profiles: readonly { id?: string }[], prefix: string, time: number): string {
  const id = `${prefix}${time}`
  return profiles.some((profile) => profile.id === id) ? makeId(profiles, prefix, time + 1) : id
}

/** Runs a change of a list, which takes effect whole or not at all. */
export function changeProfiles<Result>(db: Database, change: () => Result): Result {
  const result = db.transaction(change)()
  checkpoint(db)
  return result
}

/** Belongs inside `changeProfiles`: a failure half-way must not stand. */
export function replaceProfileRows(
  db: Database,
  tableName: string,
  rows: readonly Record<string, SqlValue | undefined>[],
): void {
  db.exec(`DELETE FROM ${tableName}`)
  for (const row of rows) replaceRow(db, tableName, row)
}

/** Copies what it can of the write-ahead log into the file. What was committed is safe without it. */
function checkpoint(db: Database): void {
  try {
    db.pragma('wal_checkpoint(PASSIVE)')
  } catch (error) {
    logger.warn('⚠️ WAL checkpoint 失败:', error)
  }
}

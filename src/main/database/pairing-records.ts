import { createLogger } from '#shared/utils/logger.ts'
import type { PairingRecord } from '#types/config.ts'
import type { Database } from './database.ts'

const logger = createLogger('SystemConfigStore')

interface PairingRow {
  connector_id: string
  user_id: string
  open_id: string | null
  user_name: string | null
  pairing_code: string
  approved: number
  is_admin: number
  created_at: number
  approved_at: number | null
}

function fromRow(row: PairingRow): PairingRecord {
  return {
    connectorId: row.connector_id,
    userId: row.user_id,
    openId: row.open_id ?? undefined,
    userName: row.user_name ?? undefined,
    pairingCode: row.pairing_code,
    approved: row.approved === 1,
    isAdmin: row.is_admin === 1,
    createdAt: row.created_at,
    approvedAt: row.approved_at,
  }
}

/**
 * Begins the user's pairing anew. Answers whether the connector had no record before: its first user becomes the
 * administrator. Fails when the code belongs to another user: replacing by code would delete that user's record, so
 * the caller draws another one.
 */
export function savePairingRecord(
  db: Database,
  connectorId: string,
  userId: string,
  pairingCode: string,
  userName?: string | null,
  openId?: string | null,
): boolean {
  const isFirst = db.transaction(() => {
    const other = db.prepare('SELECT 1 FROM connector_pairing WHERE connector_id = ?').get(connectorId)
    db.prepare(`
      INSERT INTO connector_pairing (connector_id, user_id, pairing_code, user_name, open_id, created_at)
      VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (connector_id, user_id) DO UPDATE SET pairing_code = excluded.pairing_code,
        user_name = excluded.user_name, open_id = excluded.open_id, created_at = excluded.created_at,
        approved = 0, approved_at = NULL, is_admin = 0
    `).run(connectorId, userId, pairingCode, userName, openId, Date.now())
    return other === undefined
  })()
  logger.info('✅ Pairing 记录已保存:', { connectorId, userId, pairingCode, userName, openId })
  return isFirst
}

/** Searches all connectors. Null when there is none and when the read fails. */
export function getPairingRecordByCode(
  db: Database,
  pairingCode: string,
): Pick<PairingRecord, 'connectorId' | 'userId' | 'approved' | 'openId'> | null {
  const record = findPairingRecord(db, 'pairing_code = ?', pairingCode)
  if (!record) return null
  const { connectorId, userId, approved, openId } = record
  return { connectorId, userId, approved, openId }
}

/** Null when there is none and when the read fails. */
export function getPairingRecordByUser(
  db: Database,
  connectorId: string,
  userId: string,
): Pick<PairingRecord, 'pairingCode' | 'approved'> | null {
  const record = findPairingRecord(db, 'connector_id = ? AND user_id = ?', connectorId, userId)
  return record && { pairingCode: record.pairingCode, approved: record.approved }
}

function findPairingRecord(db: Database, condition: string, ...values: string[]): PairingRecord | null {
  try {
    const row = db.prepare<PairingRow>(`SELECT * FROM connector_pairing WHERE ${condition}`).get(...values)
    return row ? fromRow(row) : null
  } catch (error) {
    logger.error('获取 Pairing 记录失败:', error)
    return null
  }
}

/**
 * Newest first; those of all connectors when none is named. Empty when the read fails, so that it can't tell whether
 * a user is the first: `savePairingRecord` does.
 */
export function getAllPairingRecords(db: Database, connectorId?: string): PairingRecord[] {
  try {
    const [condition, values] = connectorId ? ['WHERE connector_id = ?', [connectorId]] : ['', []]
    return db
      .prepare<PairingRow>(`SELECT * FROM connector_pairing ${condition} ORDER BY created_at DESC`)
      .all(...values)
      .map(fromRow)
  } catch (error) {
    logger.error('获取所有 Pairing 记录失败:', error)
    return []
  }
}

export function approvePairingRecord(db: Database, pairingCode: string): void {
  db.prepare('UPDATE connector_pairing SET approved = 1, approved_at = ? WHERE pairing_code = ?').run(
    Date.now(),
    pairingCode,
  )
  logger.info('✅ Pairing 记录已批准:', pairingCode)
}

export function setAdminPairing(db: Database, connectorId: string, userId: string, isAdmin: boolean): void {
  db.prepare('UPDATE connector_pairing SET is_admin = ? WHERE connector_id = ? AND user_id = ?').run(
    isAdmin ? 1 : 0,
    connectorId,
    userId,
  )
}

/** Whether the user may approve others, be their own record approved or not. */
export function isAdminUser(db: Database, connectorId: string, userId: string): boolean {
  try {
    const row = db
      .prepare('SELECT 1 FROM connector_pairing WHERE connector_id = ? AND user_id = ? AND is_admin = 1')
      .get(connectorId, userId)
    return row !== undefined
  } catch {
    return false
  }
}

export function deletePairingRecord(db: Database, connectorId: string, userId: string): void {
  db.prepare('DELETE FROM connector_pairing WHERE connector_id = ? AND user_id = ?').run(connectorId, userId)
  logger.info('✅ Pairing 记录已删除:', connectorId, userId)
}

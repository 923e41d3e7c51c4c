/*
 * Keeps one row per connector in `connector_config` and turns rows back into entries through
 * `fromRow`. Writes go straight to the database and let failures reach the caller, whereas both
 * reads catch them, log them and answer as if nothing were stored. The on/off flag travels as 1 or
 * 0 and the settings as JSON text.
 */
import { safeJsonParse, safeJsonStringify } from '#shared/utils/json.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Database } from './database.ts'

export interface ConnectorConfigEntry {
  connectorId: string
  connectorName: string
  enabled: boolean
  /** The platform's settings; their fields belong to the connector. */
  config: Record<string, unknown>
}

const logger = createLogger('SystemConfigStore')

interface ConnectorRow {
  connector_id: string
  connector_name: string
  enabled: number
  config_json: string
}

/**
 * Text that can't be parsed and the JSON value `null` both become `{}`, so one bad row neither
 * breaks the list nor hides its connector. Only the stored number 1 counts as enabled.
 */
function fromRow(row: ConnectorRow): ConnectorConfigEntry {
  return {
    connectorId: row.connector_id,
    connectorName: row.connector_name,
    enabled: row.enabled === 1,
    config: safeJsonParse<ConnectorConfigEntry['config'] | null>(row.config_json, null) ?? {},
  }
}

/**
 * Inserts or overwrites by `connectorId`. `created_at` is bound but left out of the update part,
 * so a connector saved at 1000 and again at 2000 keeps 1000 as its creation time and gets 2000 as
 * `updated_at`. Leaving out `enabled` switches an enabled connector off.
 */
export function saveConnectorConfig(
  db: Database,
  connectorId: string,
  connectorName: string,
  config: ConnectorConfigEntry['config'],
  enabled = false,
): void {
  const now = Date.now()
  db.prepare(`
    INSERT INTO connector_config (connector_id, connector_name, enabled, config_json, created_at, updated_at)
    VALUES (?, ?, ?, ?, ?, ?)
    ON CONFLICT (connector_id) DO UPDATE SET connector_name = excluded.connector_name,
      enabled = excluded.enabled, config_json = excluded.config_json, updated_at = excluded.updated_at
  `).run(connectorId, connectorName, enabled ? 1 : 0, safeJsonStringify(config), now, now)
  logger.info('✅ 连接器配置已保存:', connectorId, connectorName, enabled)
}

/** Null when there is none and when the read fails. */
export function getConnectorConfig(
  db: Database,
  connectorId: string,
): Pick<ConnectorConfigEntry, 'config' | 'enabled'> | null {
  try {
    const row = db
      .prepare<ConnectorRow>('SELECT * FROM connector_config WHERE connector_id = ?')
      .get(connectorId)
    if (!row) return null
    const { config, enabled } = fromRow(row)
    return { config, enabled }
  } catch (error) {
    logger.error('获取连接器配置失败:', error)
    return null
  }
}

/** Empty when the read fails. */
export function getAllConnectorConfigs(db: Database): ConnectorConfigEntry[] {
  try {
    return db.prepare<ConnectorRow>('SELECT * FROM connector_config').all().map(fromRow)
  } catch (error) {
    logger.error('获取所有连接器配置失败:', error)
    return []
  }
}

/**
 * Touches neither name nor settings. An id without a row changes nothing and makes no row.
 */
export function setConnectorEnabled(db: Database, connectorId: string, enabled: boolean): void {
  db.prepare('UPDATE connector_config SET enabled = ?, updated_at = ? WHERE connector_id = ?').run(
    enabled ? 1 : 0,
    Date.now(),
    connectorId,
  )
  logger.info('✅ 连接器状态已更新:', connectorId, enabled)
}

/** The connector's pairing records stay, for a later instance with the same id. */
export function deleteConnectorConfig(db: Database, connectorId: string): void {
  db.prepare('DELETE FROM connector_config WHERE connector_id = ?').run(connectorId)
  logger.info('✅ 连接器配置已删除:', connectorId)
}

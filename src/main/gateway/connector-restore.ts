import type { ChatConnector } from '#main/connectors/chat-connector.ts'
import type { ConnectorManager } from '#main/connectors/connector-manager.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { renameTabConnector } from '#main/database/tab-config.ts'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Gateway')

/** How connectors of one platform are made. A platform without an entry isn't built yet. */
export interface ConnectorPlatform {
  /** The first part of its connectors' ids. */
  name: string
  create(manager: ConnectorManager, connectorId: string): ChatConnector
}

/** In the order in which connectors are listed and started. */
export const CONNECTOR_PLATFORMS: readonly ConnectorPlatform[] = []

/** Ids of older versions, which knew one account for each platform. */
const RENAMED_CONNECTORS = [
  { oldId: 'feishu', newId: 'feishu-1', name: '飞书 1', platform: '飞书' },
  { oldId: 'wechat', newId: 'wechat-1', name: '微信 1', platform: '微信' },
  { oldId: 'wecom-kf', newId: CUSTOMER_SERVICE_ID, name: '智能客服', platform: '客服' },
] as const

/** Registers a connector for each stored configuration, and a first one for each platform that has none. */
export function restoreConnectors(manager: ConnectorManager, platforms = CONNECTOR_PLATFORMS): void {
  for (const renamed of RENAMED_CONNECTORS) renameConnector(renamed)
  const storedIds = SystemConfigStore.getInstance()
    .getAllConnectorConfigs()
    .map(({ connectorId }) => connectorId)
  for (const platform of platforms) {
    const isSingle = platform.name === CUSTOMER_SERVICE_ID
    const own = storedIds.filter((id) => id.startsWith(`${platform.name}-`))
    const ids = isSingle ? [CUSTOMER_SERVICE_ID] : own.length > 0 ? own : [`${platform.name}-1`]
    for (const id of ids) manager.registerConnector(platform.create(manager, id))
  }
}

/** The new row is saved before the old one goes: it holds the platform's keys. A row that has the new id stays. */
function renameConnector({ oldId, newId, name, platform }: (typeof RENAMED_CONNECTORS)[number]): void {
  const store = SystemConfigStore.getInstance()
  const stored = store.getConnectorConfig(oldId)
  if (stored) {
    if (!store.getConnectorConfig(newId))
      store.saveConnectorConfig(newId, name, stored.config, stored.enabled)
    store.deleteConnectorConfig(oldId)
    logger.info(`🔄 已迁移旧${platform}配置: ${oldId} → ${newId}`)
  }
  try {
    const tabs = renameTabConnector(store.getDb(), oldId, newId)
    if (tabs > 0) logger.info(`🔄 已迁移 ${tabs} 个 Tab 的 connectorId: ${oldId} → ${newId}`)
  } catch (error) {
    logger.error('❌ 迁移 Tab connectorId 失败:', getErrorMessage(error))
  }
}

/** Starts the enabled connectors one after another. One that fails is stored as disabled, so that nobody is offered it. */
export async function autoStartConnectors(manager: ConnectorManager): Promise<void> {
  const store = SystemConfigStore.getInstance()
  logger.info('🔄 自动启动已启用的连接器...')
  for (const { id } of manager.getAllConnectors()) {
    if (!store.getConnectorConfig(id)?.enabled) continue
    try {
      logger.info(`🚀 启动: ${id}`)
      await manager.startConnector(id)
    } catch (error) {
      logger.error(`❌ 启动连接器失败: ${id}`, getErrorMessage(error))
      store.setConnectorEnabled(id, false)
    }
  }
  logger.info('✅ 连接器启动完成')
}

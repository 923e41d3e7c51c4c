/*
 * Answers the page's requests about connectors: configuration, pairings, manual replies, welcome
 * texts, work prompts and folders. Handlers simply throw, and `answerFailure` turns that into a
 * failure answer. A work prompt or folder list is written twice, as an app setting under the key
 * the page sends and into the configuration of the open tabs that `findConnectorTabs` returns,
 * whose sessions are then told to drop what they hold. Approving or deleting a pairing also sends
 * the page a new count of waiting users.
 */
import { getGatewayInstance, requireGateway } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabWorkPrompt, updateTabWorkspaceDirs } from '#main/database/tab-config.ts'
import { getPageEvents } from '#main/utils/page-events.ts'
import { MAX_WORK_PROMPT_LENGTH } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { answerFailure } from './answer-failure.ts'
import { findConnectorTabs } from './connector-tabs.ts'
import type { Group } from './group.ts'
import { onlyTexts } from './only-texts.ts'

const logger = createLogger('IPC')

/**
 * The account follows the prefix in a setting key: `smart_kf_work_prompt_one` belongs to account
 * `one`.
 */
const WORK_PROMPT_KEY = 'smart_kf_work_prompt_'
const FOLDERS_KEY = 'smart_kf_workspace_dirs_'

const openStore = () => SystemConfigStore.getInstance()

export const connectorOperations = {
  'connector:get-config': answerFailure(
    ({ connectorId = '' }) => {
      const stored = openStore().getConnectorConfig(connectorId)
      // A connector without a stored configuration is no failure; it counts as switched off.
      return { success: true, config: stored?.config ?? null, enabled: stored?.enabled ?? false }
    },
    { logText: '获取连接器配置失败:' },
  ),

  'connector:get-pairing-records': answerFailure(
    ({ connectorId }) => ({ success: true, records: openStore().getAllPairingRecords(connectorId) }),
    { logText: '获取配对记录失败:' },
  ),
  'connector:approve-pairing': answerFailure(
    ({ pairingCode = '' }) => {
      openStore().approvePairingRecord(pairingCode)
      // Has to follow the change in the store, since the count is read from there anew.
      broadcastPendingCount()
      return { success: true }
    },
    { logText: '批准配对失败:' },
  ),
  'connector:set-admin-pairing': answerFailure(
    ({ connectorId = '', userId = '', isAdmin = false }) => {
      openStore().setAdminPairing(connectorId, userId, isAdmin)
      return { success: true }
    },
    { logText: '设置管理员失败:' },
  ),
  'connector:delete-pairing': answerFailure(
    ({ connectorId = '', userId = '' }) => {
      openStore().deletePairingRecord(connectorId, userId)
      broadcastPendingCount()
      return { success: true }
    },
    { logText: '删除配对失败:' },
  ),

  'connector:direct-reply': answerFailure(
    async ({ tabId = '', content = '' }) => {
      // Without the `await`, a reply that fails to go out would still be answered as a success.
      await requireGateway().sendManualReply(tabId, content)
      return { success: true }
    },
    { logText: '人工回复失败:' },
  ),

  'connector:save-kf-welcome': answerFailure(
    ({ openKfId = '', welcome = '' }) => {
      openStore().setAppSetting(`smart_kf_welcome_${openKfId}`, welcome)
      return { success: true }
    },
    { logText: '保存欢迎语失败:' },
  ),
  'connector:get-kf-welcome': answerFailure(
    ({ openKfId = '' }) => ({
      success: true,
      value: openStore().getAppSetting(`smart_kf_welcome_${openKfId}`),
    }),
    { logText: '获取欢迎语失败:', fields: { value: null } },
  ),

  'connector:save-work-prompt': answerFailure(
    ({ settingKey = '', connectorId = '', workPrompt }) => {
      const prompt = (workPrompt ?? '').slice(0, MAX_WORK_PROMPT_LENGTH)
      openStore().setAppSetting(settingKey, prompt)
      // A key without the prefix stays whole, which does no harm: `findConnectorTabs` looks at the
      // account for the customer service only.
      for (const { id } of findConnectorTabs(connectorId, settingKey.replace(WORK_PROMPT_KEY, ''))) {
        // An emptied prompt is an empty text in the setting but null in the tab.
        updateTabWorkPrompt(openStore().getDb(), id, prompt || null)
        getGatewayInstance()?.invalidateSessionSystemPrompt(id)
      }
      return { success: true }
    },
    { logText: '保存工作提示词失败:' },
  ),
  'connector:save-kf-workspace-dirs': answerFailure(
    async ({ settingKey = '', connectorId = '', ...input }) => {
      const dirs = onlyTexts(input.dirs)
      // An empty list is stored as `[]`, no list as an empty text. In the tabs both become null.
      openStore().setAppSetting(settingKey, dirs ? JSON.stringify(dirs) : '')
      for (const { id } of findConnectorTabs(connectorId, settingKey.replace(FOLDERS_KEY, ''))) {
        updateTabWorkspaceDirs(openStore().getDb(), id, dirs?.length ? dirs : null)
        // The new folders are already in the tab's configuration when its runtime ends, so a later
        // runtime can find them.
        await getGatewayInstance()?.destroySessionRuntime(id)
        getGatewayInstance()?.invalidateSessionSystemPrompt(id)
      }
      return { success: true }
    },
    { logText: '保存工作目录失败:' },
  ),
  'connector:get-kf-workspace-dirs': answerFailure(
    ({ settingKey = '' }) => {
      const stored = openStore().getAppSetting(settingKey)
      // The empty text left by clearing must not reach `JSON.parse`, which would throw on it.
      return { success: true, dirs: stored ? (JSON.parse(stored) as string[]) : null }
    },
    { fields: { dirs: null } },
  ),
} satisfies Group

/** Tells the page how many users of chat platforms wait for an approval. */
export function broadcastPendingCount(): void {
  // The callers have already changed the store. Catching here keeps a failed message to the page
  // from turning their success into a failure answer.
  try {
    const pending = openStore()
      .getAllPairingRecords()
      .filter(({ approved }) => !approved)
    getPageEvents()?.send('connector:pending-count-updated', { pendingCount: pending.length })
  } catch (error) {
    logger.error('推送待授权数量失败:', getErrorMessage(error))
  }
}

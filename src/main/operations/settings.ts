/*
 * Reads and saves the agent's name, the user's name and the app settings, all through the
 * SystemConfigStore. Name operations run inside logFailure, which logs an error and throws it on,
 * while the app settings catch errors and answer them. Saving the agent's name takes a second step
 * that carries it over to the main tab.
 */
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { DEFAULT_AGENT_NAME, MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { Group } from './group.ts'

const logger = createLogger('IPC')

export const settingOperations = {
  'name-config:get': () =>
    logFailure('获取名字配置失败:', () => ({
      success: true,
      config: SystemConfigStore.getInstance().getNameConfig(),
    })),
  'name-config:get-tab-agent-name': ({ tabId = '' }) =>
    logFailure('获取 Tab Agent 名字失败:', () => {
      const store = SystemConfigStore.getInstance()
      const { userName, userNameCustomized } = store.getNameConfig()
      // An empty agent name counts as none, and so does a tab that is not stored: both get the
      // default.
      const agentName = store.getTabConfig(tabId)?.agentName || DEFAULT_AGENT_NAME
      return { success: true, agentName, userName, userNameCustomized }
    }),
  'name-config:save-agent-name': ({ agentName = '' }) =>
    logFailure('保存智能体名字失败:', () => {
      const store = SystemConfigStore.getInstance()
      store.saveAgentName(agentName)
      // Read back because the store may change the name: ' Ada ' is kept as Ada, and the tab has
      // to get that form.
      const name = store.getNameConfig().agentName
      nameMainTab(name)
      return { success: true, agentName: name }
    }),
  'name-config:save-user-name': ({ userName = '' }) =>
    logFailure('保存用户称呼失败:', () => {
      SystemConfigStore.getInstance().saveUserName(userName)
      return { success: true }
    }),

  'app-setting:save': ({ key, value }) => {
    try {
      // An empty value is accepted, an empty key is not. Throwing leads to the catch below, so bad
      // input is logged and answered like a failure of the store.
      if (!key || typeof value !== 'string') throw new TypeError('An app setting needs a key and a text')
      SystemConfigStore.getInstance().setAppSetting(key, value)
      return { success: true }
    } catch (error) {
      logger.error('保存应用设置失败:', getErrorMessage(error))
      return { success: false, error: String(error) }
    }
  },
  'app-setting:get': ({ key = '' }) => {
    try {
      // The instance is fetched inside the try because opening the store can fail as well.
      return { success: true, value: SystemConfigStore.getInstance().getAppSetting(key) }
    } catch {
      // A setting that was never saved has the value null too; only success tells the two apart.
      return { success: false, value: null }
    }
  },
} satisfies Group

/** The agent's name belongs to the main tab alone; the others have names of their own. */
function nameMainTab(name: string): void {
  const gateway = getGatewayInstance()
  // An open tab is renamed through the tab manager, and its system prompt is invalidated after the
  // rename.
  if (gateway?.getTabManager().getTab(MAIN_TAB_ID)) {
    gateway.getTabManager().updateTabIdentity(MAIN_TAB_ID, name, name)
    gateway.invalidateSessionSystemPrompt(MAIN_TAB_ID)
  } else {
    // Also taken when there is no gateway. The name is passed twice, as title and as agent name.
    SystemConfigStore.getInstance().updateTabIdentity(MAIN_TAB_ID, name, name)
  }
}

/** The name operations have no failure answer: the call itself fails. */
function logFailure<Answer>(logText: string, body: () => Answer): Answer {
  try {
    // The body has to be synchronous: a promise would be returned at once, and its rejection would
    // go unlogged.
    return body()
  } catch (error) {
    logger.error(logText, getErrorMessage(error))
    throw error
  }
}

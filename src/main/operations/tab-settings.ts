import { isDockerMode } from '#main/base/container.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import {
  updateTabFullAccess,
  updateTabReplyMode,
  updateTabSkillWhitelist,
  updateTabWorkPrompt,
  updateTabWorkspaceDirs,
} from '#main/database/tab-config.ts'
import { getPageEvents } from '#main/utils/page-events.ts'
import { CUSTOMER_SERVICE_ID, MAX_WORK_PROMPT_LENGTH } from '#shared/constants/agents.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { answerFailure } from './answer-failure.ts'
import { findConnectorTabs, getCustomerServiceAccount } from './connector-tabs.ts'
import type { Group } from './group.ts'
import { onlyTexts } from './only-texts.ts'

const openStore = () => SystemConfigStore.getInstance()
const readTab = (tabId = '') => openStore().getTabConfig(tabId)
const findTab = (tabId: string) => getGatewayInstance()?.getTabManager().getTab(tabId)

export const tabSettingOperations = {
  'tab:get-work-prompt': answerFailure(({ tabId }) => {
    return { success: true, workPrompt: readTab(tabId)?.workPrompt ?? '' }
  }),
  'tab:set-work-prompt': answerFailure(({ tabId = '', workPrompt }) => {
    const prompt = workPrompt?.slice(0, MAX_WORK_PROMPT_LENGTH) || null
    const store = openStore()
    const tab = findTab(tabId)
    const settings = tab && findAccountSettings(tab)
    if (settings) store.setAppSetting(settings.workPromptKey, prompt ?? '')
    const conversations = settings ? findConnectorTabs(tab.connectorId!, getCustomerServiceAccount(tab)) : []
    for (const id of new Set([tabId, ...conversations.map((conversation) => conversation.id)])) {
      updateTabWorkPrompt(store.getDb(), id, prompt)
      getGatewayInstance()?.invalidateSessionSystemPrompt(id)
    }
    return { success: true }
  }),

  'tab:get-workspace-dirs': answerFailure(({ tabId }) => {
    return { success: true, workspaceDirs: readTab(tabId)?.workspaceDirs ?? null }
  }),
  'tab:set-workspace-dirs': answerFailure(async ({ tabId = '', dirs }) => {
    const store = openStore()
    updateTabWorkspaceDirs(store.getDb(), tabId, onlyTexts(dirs))
    const tab = findTab(tabId)
    const settings = tab && findAccountSettings(tab)
    if (settings) store.setAppSetting(settings.workspaceDirsKey, dirs ? JSON.stringify(dirs) : '')
    // The agent keeps the folders with which it was built.
    await getGatewayInstance()?.destroySessionRuntime(tabId)
    return { success: true }
  }),

  'tab:get-security-boundary': answerFailure(
    ({ tabId }) => ({ success: true, fullAccess: !isDockerMode() && readTab(tabId)?.fullAccess === true }),
    { fields: { fullAccess: false } },
  ),
  'tab:set-full-access': answerFailure(({ tabId = '', fullAccess }) => {
    const isGranted = fullAccess === true && !isDockerMode()
    updateTabFullAccess(openStore().getDb(), tabId, isGranted)
    const tab = findTab(tabId)
    if (tab) tab.fullAccess = isGranted
    getPageEvents()?.send('tab:updated', { tabId, fullAccess: isGranted })
    return { success: true }
  }),

  'tab:get-skill-whitelist': answerFailure(({ tabId }) => {
    return { success: true, whitelist: readTab(tabId)?.skillWhitelist ?? [] }
  }),
  'tab:set-skill-whitelist': answerFailure(({ tabId = '', whitelist }) => {
    updateTabSkillWhitelist(openStore().getDb(), tabId, onlyTexts(whitelist))
    return { success: true }
  }),

  'tab:get-fast-mode': answerFailure(({ tabId = '' }) => {
    return { success: true, fastMode: getGatewayInstance()?.isTabFastMode(tabId) ?? false }
  }),
  'tab:set-fast-mode': answerFailure(({ tabId = '', fastMode }) => {
    getGatewayInstance()?.setTabFastMode(tabId, fastMode === true)
    return { success: true }
  }),

  'tab:get-reply-mode': answerFailure(
    ({ tabId }) => ({ success: true, replyMode: readTab(tabId)?.replyMode ?? 'agent' }),
    { fields: { replyMode: 'agent' as const } },
  ),
  'tab:set-reply-mode': answerFailure(({ tabId = '', replyMode }) => {
    updateTabReplyMode(openStore().getDb(), tabId, replyMode === 'direct' ? 'direct' : 'agent')
    return { success: true }
  }),
} satisfies Group

/** Where the account of a chat platform keeps what its new conversations begin with. */
function findAccountSettings(tab: AgentTab): { workPromptKey: string; workspaceDirsKey: string } | undefined {
  const { connectorId: id = '' } = tab
  const keysFor = (platform: string, account: string) => ({
    workPromptKey: `${platform}_work_prompt_${account}`,
    workspaceDirsKey: `${platform}_workspace_dirs_${account}`,
  })
  if (id === CUSTOMER_SERVICE_ID) {
    const account = getCustomerServiceAccount(tab)
    return account ? keysFor('smart_kf', account) : undefined
  }
  if (id.startsWith('wecom')) return keysFor('wecom', id)
  if (id.startsWith('dingtalk')) return keysFor('dingtalk', id)
  return id.startsWith('feishu')
    ? { workPromptKey: `${id}_default_work_prompt`, workspaceDirsKey: `${id}_workspace_dirs` }
    : undefined
}

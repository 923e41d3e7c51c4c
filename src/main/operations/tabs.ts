import type { Gateway } from '#main/base/gateway.ts'
import { getGatewayInstance, requireGateway } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { updateTabSortOrder } from '#main/database/tab-config.ts'
import { getPageEvents } from '#main/utils/page-events.ts'
import { toAgentTabSummary } from '#shared/agent-tab-summary.ts'
import { validateTabTitle } from '#shared/utils/tab-title.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

/** Conversations of these platforms are told apart by the beginning of their titles. */
const TITLE_PREFIXES = { feishu: 'FS-', wechat: 'WX-' }

export const tabOperations = {
  'tab:create': withGateway(async (gateway, { title }: { title?: string }) => {
    // Every page would stumble over another one, also after a restart.
    if (title && typeof title !== 'string') throw new TypeError('A title is a text')
    return { success: true, tab: toAgentTabSummary(await gateway.createTab({ title })) } as const
  }),
  'tab:close': withGateway(async (gateway, { tabId = '' }: { tabId?: string }) => {
    await gateway.closeTab(tabId)
    return { success: true } as const
  }),
  'tab:get-all': withGateway((gateway) => {
    const tabs = gateway
      .getAllTabs()
      .map((tab) => ({ ...toAgentTabSummary(tab), isLoading: gateway.isSessionExecuting(tab.id) }))
    return { success: true, tabs } as const
  }),
  'tab:switch': withGateway(
    async (gateway, input: { tabId?: string; loadHistory?: boolean; activate?: boolean }) => {
      const { tabId = '', loadHistory = true, activate = true } = input
      if (!gateway.getTabManager().getTab(tabId)) throw new Error(`Tab 不存在: ${tabId}`)
      if (activate) gateway.updateTabActivity(tabId)
      const messages = loadHistory ? await gateway.getTabManager().loadTabHistory(tabId, true) : undefined
      return { success: true, ...(messages && { messages }) } as const
    },
  ),
  'tab:duplicate': answerFailure(async ({ tabId = '' }) => {
    return { success: true, tab: await requireGateway().duplicateTab(tabId) }
  }),
  'tab:rename': answerFailure(({ tabId = '', title }) => {
    const gateway = requireGateway()
    const check = validateTabTitle(title)
    if (!check.success) return check
    const tabs = gateway.getAllTabs()
    const finalTitle = addPlatformPrefix(check.title, gateway.getTabManager().getTab(tabId))
    if (tabs.some((tab) => tab.id !== tabId && tab.title === finalTitle)) {
      return { success: false, error: `名称 "${finalTitle}" 已被其他 Tab 使用` }
    }
    gateway.getTabManager().updateTabIdentity(tabId, finalTitle, check.title)
    getPageEvents()?.send('name-config:updated', { tabId, title: finalTitle, agentName: check.title })
    gateway.invalidateSessionSystemPrompt(tabId)
    return { success: true, title: finalTitle }
  }),
  'tab:save-sort-order': answerFailure(({ tabOrders = [] }) => {
    if (!tabOrders.every(({ id, sortOrder }) => typeof id === 'string' && Number.isFinite(sortOrder))) {
      throw new TypeError('Each entry needs an id and a number')
    }
    updateTabSortOrder(SystemConfigStore.getInstance().getDb(), tabOrders)
    for (const { id, sortOrder } of tabOrders) {
      const tab = getGatewayInstance()?.getTabManager().getTab(id)
      if (tab) tab.sortOrder = sortOrder
    }
    return { success: true }
  }),
} satisfies Group

/** Before there is a gateway the call itself fails; afterwards a failure is an answer. */
function withGateway<Input, Answer>(body: (gateway: Gateway, input: Input) => Answer | Promise<Answer>) {
  const answer = answerFailure((input: Input) => body(requireGateway(), input))
  return async (input: Input, context: Parameters<typeof answer>[1]) => {
    requireGateway()
    return answer(input, context)
  }
}

function addPlatformPrefix(title: string, tab: AgentTab | undefined): string {
  if (tab?.type !== 'connector') return title
  const platform = Object.entries(TITLE_PREFIXES).find(([name]) => tab.connectorId?.startsWith(name))
  return platform && !title.startsWith(platform[1]) ? platform[1] + title : title
}

import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import type { AgentTabSummary } from '#types/agent-tab.ts'
import type { TabUpdate } from '#types/event-payloads.ts'

/** One agent as the page holds it. The conversation lies in the message cache. */
export type AgentTab = AgentTabSummary

type TabKind = Pick<AgentTab, 'type' | 'connectorId' | 'taskId' | 'isLocked'>

export function isConnectorTab(tab: TabKind | undefined): boolean {
  return tab?.type === 'connector' || !!tab?.connectorId
}

export function isCustomerServiceTab(tab: Pick<AgentTab, 'connectorId'> | undefined): boolean {
  return tab?.connectorId === CUSTOMER_SERVICE_ID
}

export function isConnectorOrTaskTab(tab: TabKind | undefined): boolean {
  return isConnectorTab(tab) || tab?.type === 'scheduled_task' || (!!tab?.taskId && tab.isLocked === true)
}

/** Whether the tab may be a member of a user's group. */
export function isGroupableTab(tab: TabKind | undefined): boolean {
  return tab !== undefined && tab.type !== 'scheduled_task' && tab.type !== 'connector' && !tab.isLocked
}

const UPDATED_FIELDS = [
  'title',
  'agentName',
  'sortOrder',
  'boundFolder',
  'workPrompt',
  'workspaceDirs',
  'lastActiveAt',
] as const

/** The tab with what an update tells of it; null and empty values count, too. */
export function mergeTabUpdate(tab: AgentTab, update: TabUpdate): AgentTab {
  if (tab.id !== update.tabId) return tab
  const told = UPDATED_FIELDS.filter((field) => update[field] !== undefined)
  return { ...tab, ...Object.fromEntries(told.map((field) => [field, update[field]])) }
}

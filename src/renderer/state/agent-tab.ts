import type { AgentTabSummary } from '#types/agent-tab.ts'

/** One agent as the page holds it. The conversation lies in the message cache. */
export type AgentTab = AgentTabSummary

type TabKind = Pick<AgentTab, 'type' | 'connectorId' | 'taskId' | 'isLocked'>

export function isConnectorTab(tab: TabKind | undefined): boolean {
  return tab?.type === 'connector' || !!tab?.connectorId
}

export function isNonConnectorTab(tab: TabKind | undefined): boolean {
  return tab !== undefined && !isConnectorTab(tab)
}

export function isConnectorOrTaskTab(tab: TabKind | undefined): boolean {
  return isConnectorTab(tab) || tab?.type === 'scheduled_task' || (!!tab?.taskId && tab.isLocked === true)
}

/** Whether the tab may be a member of a user's group. */
export function isGroupableTab(tab: TabKind | undefined): boolean {
  return tab !== undefined && tab.type !== 'scheduled_task' && tab.type !== 'connector' && !tab.isLocked
}

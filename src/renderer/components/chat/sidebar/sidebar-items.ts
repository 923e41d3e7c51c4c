import { type AgentTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import { CUSTOMER_SERVICE_ID } from '#shared/constants/agents.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'

/** One top-level entry of the sidebar. */
export type SidebarItem =
  | { type: 'normal'; tab: AgentTab }
  /** `tabs` holds the members that are shown. */
  | { type: 'user-group'; group: AgentTabGroup; tabs: AgentTab[] }
  | { type: 'connector-group'; key: string; tabs: AgentTab[] }

/** Names an entry among all of them, whatever its type. */
export function getItemId(item: SidebarItem): string {
  if (item.type === 'normal') return `tab:${item.tab.id}`
  return `${item.type}:${item.type === 'user-group' ? item.group.id : item.key}`
}

/** The entries in their order: as stored, then by age. */
export function buildSidebarItems(
  tabs: readonly AgentTab[],
  groups: readonly AgentTabGroup[],
): SidebarItem[] {
  const groupableTabs = new Map(tabs.filter(isGroupableTab).map((tab) => [tab.id, tab]))
  const groupedIds = new Set(groups.flatMap(({ tabIds }) => tabIds).filter((id) => groupableTabs.has(id)))
  const connectorGroups = Map.groupBy(tabs, getConnectorGroupKey)
  const ungrouped = connectorGroups.get(undefined) ?? []

  const items: SidebarItem[] = [
    ...ungrouped.filter(({ id }) => !groupedIds.has(id)).map((tab) => ({ type: 'normal' as const, tab })),
    ...groups.map((group) => ({
      type: 'user-group' as const,
      group,
      tabs: group.tabIds.flatMap((id) => groupableTabs.get(id) ?? []),
    })),
  ]
  for (const [key, tabs] of connectorGroups) if (key) items.push({ type: 'connector-group', key, tabs })
  const places = new Map(items.map((item) => [item, getPlace(item)]))
  return items.sort((a, b) => comparePlaces(places.get(a)!, places.get(b)!))
}

/** All agents from top to bottom, also those in collapsed groups. */
export function flattenSidebarAgents(items: readonly SidebarItem[]): AgentTab[] {
  return items.flatMap((item) => (item.type === 'normal' ? item.tab : item.tabs))
}

/** The group of customers whose account can't be told. */
export const UNKNOWN_ACCOUNT = 'unknown'
const CONNECTOR_GROUP_PREFIXES = ['wecom', 'feishu', 'dingtalk', 'wechat']

/** Chats lie together by connector instance; those with customers by the account they wrote to. */
export function getConnectorGroupKey({
  connectorId,
  title,
}: Pick<AgentTab, 'connectorId' | 'title'>): string | undefined {
  if (connectorId === CUSTOMER_SERVICE_ID) return /^SK-(.+?)-/.exec(title)?.[1] ?? UNKNOWN_ACCOUNT
  return CONNECTOR_GROUP_PREFIXES.some((prefix) => connectorId?.startsWith(prefix)) ? connectorId : undefined
}

type Place = [sortOrder: number, age: number]

function getPlace(item: SidebarItem): Place {
  if (item.type === 'user-group') return [item.group.sortOrder, item.group.sortOrder]
  const tabs = item.type === 'normal' ? [item.tab] : item.tabs
  return [
    Math.min(...tabs.map(({ sortOrder }) => sortOrder ?? 9999)),
    Math.min(...tabs.map(({ createdAt }) => createdAt)),
  ]
}

function comparePlaces(a: Place, b: Place): number {
  return a[0] - b[0] || a[1] - b[1]
}

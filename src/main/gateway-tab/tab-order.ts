import type { AgentTab } from '#types/agent-tab.ts'

const LAST = 9999

export function compareTabs(one: AgentTab, other: AgentTab): number {
  return (one.sortOrder ?? LAST) - (other.sortOrder ?? LAST) || one.createdAt - other.createdAt
}

/** A chat platform's conversations stay together; any other new tab comes first. */
export function getOrderOfNewTab(tab: AgentTab, others: AgentTab[]): number {
  const orders = others.map((other) => other.sortOrder ?? 0)
  if (!tab.connectorId) return Math.min(0, ...orders) - 1000
  const sibling = others.find(
    (other) => other.connectorId === tab.connectorId && other.sortOrder !== undefined,
  )
  return sibling?.sortOrder ?? Math.max(0, ...orders) + 1
}

/** Puts the tab right behind the other one and answers every tab whose place has changed. */
export function placeBehind(source: AgentTab, tab: AgentTab, tabs: Iterable<AgentTab>): AgentTab[] {
  const place = source.sortOrder ?? 0
  const shifted = [...tabs].filter((other) => other !== tab && (other.sortOrder ?? 0) > place)
  for (const other of shifted) other.sortOrder = (other.sortOrder ?? 0) + 1
  tab.sortOrder = place + 1
  return [tab, ...shifted]
}

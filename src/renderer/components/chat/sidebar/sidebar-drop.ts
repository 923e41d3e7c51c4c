import { type AgentTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import { getItemId, type SidebarItem } from './sidebar-items.ts'

export type SidebarDrop =
  /** The agent joins the group: before the member, or last. */
  | { type: 'join'; tabId: string; groupId: string; nextTabId?: string }
  /** It lands before the top-level entry. An agent leaves its group for that. */
  | { type: 'move'; beforeId: string }

/**
 * What dropping something on a top-level entry, or on a member within it, does; nothing where it must not be dropped.
 * Entries stay among those of their type. Agents enter and leave the groups of users, never those of connectors.
 */
export function planDrop(
  items: readonly SidebarItem[],
  draggedId: string,
  targetId: string,
  nextTabId?: string,
): SidebarDrop | undefined {
  const dragged = items.find((item) => getItemId(item) === draggedId)
  const target = items.find((item) => getItemId(item) === targetId)
  const { tab, group } = findAgent(items, draggedId)
  if (!target || (nextTabId !== undefined && !tab)) return undefined

  if (target.type === 'user-group' && tab && (target !== group || nextTabId !== undefined)) {
    if (!isGroupableTab(tab) || tab.id === nextTabId) return undefined
    return { type: 'join', tabId: tab.id, groupId: target.group.id, nextTabId }
  }
  const fits = group ? target.type !== 'connector-group' : dragged?.type === target.type
  return fits && dragged !== target ? { type: 'move', beforeId: targetId } : undefined
}

/** The entries after a `move`. */
export function moveItem(items: readonly SidebarItem[], draggedId: string, beforeId: string): SidebarItem[] {
  const { tab } = findAgent(items, draggedId)
  const dragged =
    items.find((item) => getItemId(item) === draggedId) ?? (tab && ({ type: 'normal', tab } as const))
  const others = items.filter((item) => item !== dragged)
  const place = others.findIndex((item) => getItemId(item) === beforeId)
  return dragged ? others.toSpliced(place, 0, dragged) : others
}

/** The agent of a dragged row, and the group that it is in. */
export function findAgent(
  items: readonly SidebarItem[],
  draggedId: string,
): { tab?: AgentTab; group?: SidebarItem } {
  for (const item of items) {
    const tabs = item.type === 'normal' ? [item.tab] : item.type === 'user-group' ? item.tabs : []
    const tab = tabs.find(({ id }) => `tab:${id}` === draggedId)
    if (tab) return { tab, group: item.type === 'user-group' ? item : undefined }
  }
  return {}
}

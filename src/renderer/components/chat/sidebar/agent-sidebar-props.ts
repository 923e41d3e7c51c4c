import type { DragEvent, MouseEvent } from 'react'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { Language } from '#renderer/text/language.ts'
import type { SidebarItem } from './sidebar-item.ts'
import type { TabContextMenuRequest } from './tab-context-menu-request.ts'

/** Ids of dragged things and of targets name their kind first: `tab:`, `user-group:`, `connector-group:`. */
export interface SidebarDragAndDrop {
  dragTabId: string | null
  dragOverTabId: string | null
  getDraggedItemId: (event: DragEvent) => string | null
  onTabDragStart: (event: DragEvent, itemId: string) => void
  onTabDragEnd: (event: DragEvent) => void
  onTabDragOver: (event: DragEvent, targetId: string) => void
  onTabDragLeave: () => void
  onTabDrop: (event: DragEvent, targetId: string) => void
  onGroupDrop: (event: DragEvent, groupId: string) => void
  onGroupTabDrop: (event: DragEvent, groupId: string, tabId: string) => void
}

/** The agent picked last from the recent ones. `nonce` grows, so that the same pick counts again. */
export interface RecentAgentSelection {
  tabId: string
  nonce: number
}

export interface AgentSidebarProps extends SidebarDragAndDrop {
  lang: Language
  isDesktop: boolean
  sidebarWidth: number
  isSidebarDragging: boolean
  onSidebarDragStart: (event: MouseEvent) => void

  sortedTabItems: SidebarItem[]
  expandedGroups: ReadonlySet<string>
  tabsCount: number
  activeTabId: string
  tabFastModes: Readonly<Record<string, boolean>>
  /** New messages of customers, by tab. */
  unreadCounts: Readonly<Record<string, number>>
  taskCompletionUnreadTabIds: ReadonlySet<string>
  recentAgentSelection?: RecentAgentSelection

  onTabClick: (tabId: string) => void
  onTabClose: (tabId: string) => void
  onTabCreate: () => void
  onAddAgentGroup: () => void
  /** Takes the id of a user group or the key of a connector group. */
  onToggleExpandedGroup: (groupKey: string) => void
  onSetGroupSelectedTab: (groupKey: string, tabId: string) => void
  getGroupActiveTab: (tabs: AgentTab[], groupKey: string) => AgentTab
  onOpenImportDialog: () => void
  onSetContextMenu: (request: TabContextMenuRequest) => void
}

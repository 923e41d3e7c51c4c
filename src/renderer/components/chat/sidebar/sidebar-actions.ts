import type { TabContextMenuRequest } from './tab-context-menu-request.ts'
import type { SidebarDragAndDrop } from './use-sidebar-drag-and-drop.ts'

/** What the sidebar's rows can do. It never changes, so that a row is drawn again only for itself. */
export interface SidebarActions extends Pick<SidebarDragAndDrop, 'getSource' | 'getTarget'> {
  onTabClick: (tabId: string) => void
  onTabClose: (tabId: string) => void
  onToggleGroup: (groupKey: string) => void
  onSetContextMenu: (request: TabContextMenuRequest) => void
}

/*
 * Draws a group as a header and, while it is expanded, its agents as rows below. The status of
 * each agent is worked out once and used three times: summed up in the header, to find the active
 * agent, and for the rows themselves. The whole block is a drop target, but only the header can be
 * dragged as the group. `getDropMark` decides how the block is marked meanwhile.
 */
import { ChevronRight } from 'lucide-react'
import { type MouseEvent, useEffect, useRef } from 'react'
import { getConnectorIcon } from '#renderer/components/icons/ConnectorIcons.tsx'
import { ConnectorsGlyph, FolderGlyph, OpenFolderGlyph } from '#renderer/components/icons/glyphs.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { pressByKey } from '#renderer/components/ui/press-by-key.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { Language } from '#renderer/text/language.ts'
import { AgentRow, type AgentStatus } from './AgentRow.tsx'
import { RowSigns } from './RowSigns.tsx'
import type { SidebarActions } from './sidebar-actions.ts'
import type { SidebarDrop } from './sidebar-drop.ts'
import { getItemId, type SidebarItem } from './sidebar-items.ts'
import { SIDEBAR_TEXTS } from './sidebar-texts.ts'

interface SidebarGroupProps {
  lang: Language
  actions: SidebarActions
  item: Exclude<SidebarItem, { type: 'normal' }>
  isExpanded: boolean
  getStatus: (tab: AgentTab) => AgentStatus
  draggedId: string | undefined
  drop: SidebarDrop | undefined
}

/** A group of the user's, or the chats of one connector. */
export function SidebarGroup({
  lang,
  actions,
  item,
  isExpanded,
  getStatus,
  draggedId,
  drop,
}: SidebarGroupProps) {
  const texts = SIDEBAR_TEXTS[lang]
  // Names the kind of the entry, as drag and drop needs it. `key` below is the bare id, used for
  // expanding and compared with `drop.groupId`.
  const itemId = getItemId(item)
  const { tabs } = item
  const userGroup = item.type === 'user-group' ? item.group : undefined
  const key = item.type === 'user-group' ? item.group.id : item.key
  // A connector group has no name of its own and shows its key.
  const name = userGroup?.name ?? key
  // In the order of `tabs`: the search for the active agent and the rows below match the two by
  // index.
  const statuses = tabs.map(getStatus)
  const isUnread = statuses.some(({ unreadCount }) => unreadCount > 0)
  const isDone = statuses.some((status) => status.isDone)

  // While the group is collapsed, the active row isn't drawn, so the header takes its place in the
  // Tab order.
  const activeTab = tabs.find((_, index) => statuses[index]?.isActive)
  const lastActiveId = useRef<string>(undefined)
  useEffect(() => {
    // Isn't cleared when an agent elsewhere becomes active. After visiting `b` and then leaving
    // the group, the menu still opens for `b`.
    if (activeTab) lastActiveId.current = activeTab.id
  }, [activeTab])

  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    const place = { x: event.clientX, y: event.clientY }
    if (userGroup) {
      actions.onSetContextMenu({ ...place, userGroupId: userGroup.id })
      return
    }
    // The remembered agent may be closed by now, or none was ever active: then the first one
    // stands in. An empty group leaves `tab` undefined.
    const tab = tabs.find(({ id }) => id === lastActiveId.current) ?? tabs[0]
    const groupTabIds = tabs.map(({ id }) => id)
    actions.onSetContextMenu({ ...place, tabId: tab?.id, isGroup: true, groupTabIds })
  }
  // The first agent's connector stands for the whole group. If it has no icon, the general glyph
  // is used.
  const ConnectorIcon = userGroup ? undefined : getConnectorIcon(tabs[0]?.connectorId)
  const glyph = !userGroup ? ConnectorsGlyph : isExpanded ? OpenFolderGlyph : FolderGlyph
  return (
    <div {...actions.getTarget(itemId)} data-drop={getDropMark(item, draggedId, drop)}>
      <div
        role="treeitem"
        aria-level={1}
        tabIndex={activeTab && !isExpanded ? 0 : -1}
        className={`row ${isUnread || isDone ? 'unread' : ''}`}
        aria-expanded={isExpanded}
        data-row-id={key}
        data-dragged={draggedId === itemId || undefined}
        onClick={() => actions.onToggleGroup(key)}
        onKeyDown={pressByKey}
        onContextMenu={openMenu}
        {...actions.getSource(itemId)}
      >
        <Icon icon={ChevronRight} small className="twist" />
        {ConnectorIcon ? <ConnectorIcon className="icon sm" /> : <Icon icon={glyph} small />}
        <Tooltip content={name} onlyWhenOverflow>
          <span className="grow truncate">{name}</span>
        </Tooltip>
        <RowSigns lang={lang} isRunning={tabs.some(({ isLoading }) => isLoading)} isDone={isDone} />
        <span className={isUnread ? 'badge count' : 'meta num'}>{tabs.length}</span>
      </div>
      {isExpanded && (
        <div className="members">
          {tabs.map((tab, index) => (
            <AgentRow
              key={tab.id}
              lang={lang}
              tab={tab}
              actions={actions}
              groupItemId={itemId}
              isDragged={draggedId === `tab:${tab.id}`}
              isDropPlace={drop?.type === 'join' && drop.groupId === key && drop.nextTabId === tab.id}
              {...statuses[index]!}
            />
          ))}
          {tabs.length === 0 && <p className="meta">{texts.noMembers}</p>}
        </div>
      )}
    </div>
  )
}

/** Shows where what is dragged may go, and where it would go now. */
function getDropMark(item: SidebarItem, draggedId = '', drop: SidebarDrop | undefined) {
  // Comes first and holds for both kinds of groups: the dragged entry would land before this one.
  if (drop?.type === 'move' && drop.beforeId === getItemId(item)) return 'before'
  // A connector group is never marked as a place to join.
  if (item.type !== 'user-group') return undefined
  const { id, tabIds } = item.group
  // With a `nextTabId`, the row of that agent carries the mark instead, and the group goes on to
  // the check below.
  if (drop?.type === 'join' && drop.groupId === id && !drop.nextTabId) return 'into'
  // Only an agent from outside can join. For a group with `a`, dragging `tab:b` leaves `b` after
  // the cut and gives "possible", while `tab:a` gives no mark.
  const isOutsider = draggedId.startsWith('tab:') && !tabIds.includes(draggedId.slice('tab:'.length))
  return isOutsider ? 'possible' : undefined
}

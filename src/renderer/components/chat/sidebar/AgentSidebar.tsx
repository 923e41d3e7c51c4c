/*
 * Lays out the sidebar as one tree: single agents first, then the user's groups, then the
 * connector groups if there are some. All three sections draw from the same sorted list of the
 * arrangement, each taking its own kind of entry. What is known about a tab is spread over several
 * props and is joined by `getStatus`, both for single rows and for those in groups. Rows and
 * groups act through one shared `actions` object, and changes to groups go back to the arrangement
 * as functions on its document.
 */
import { FolderPlus, Import, Plus } from 'lucide-react'
import { memo, type ReactNode, useMemo } from 'react'
import type { ChatWindowProps } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { IconButton } from '#renderer/components/ui/IconButton.tsx'
import { moveFocus } from '#renderer/components/ui/move-focus.ts'
import {
  useCommandExecutor,
  useShortcutContextValue,
  useShortcutLabel,
} from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAX_TABS } from '#shared/constants/app-info.ts'
import { AgentRow, type AgentStatus } from './AgentRow.tsx'
import { removeAgentFromGroups, toggleGroup } from './group-changes.ts'
import { SidebarGroup } from './SidebarGroup.tsx'
import { flattenSidebarAgents, getItemId } from './sidebar-items.ts'
import { SIDEBAR_TEXTS } from './sidebar-texts.ts'
import type { TabContextMenuRequest } from './tab-context-menu-request.ts'
import type { AgentArrangement } from './use-agent-tab-groups.ts'
import { useSidebarDragAndDrop } from './use-sidebar-drag-and-drop.ts'
import { useSidebarWidth } from './use-sidebar-width.ts'
import './agent-sidebar.css'

interface AgentSidebarProps extends Pick<ChatWindowProps, 'onTabClick' | 'onTabClose'> {
  /**
   * Also handed whole to drag and drop, so that dragging works on the same order and groups that
   * are drawn.
   */
  arrangement: AgentArrangement
  activeTabId: string
  /**
   * A tab without an entry isn't in fast mode.
   */
  tabFastModes: Readonly<Record<string, boolean>>
  /** New messages of customers, by tab. */
  unreadCounts: Readonly<Record<string, number>>
  taskCompletionUnreadTabIds: ReadonlySet<string>
  onSetContextMenu: (request: TabContextMenuRequest) => void
}

/** All agents: the user's own, those in groups, and the chats with people outside. */
export const AgentSidebar = memo(function AgentSidebar(props: AgentSidebarProps) {
  const { arrangement, activeTabId, tabFastModes, unreadCounts, taskCompletionUnreadTabIds } = props
  const { onTabClick, onSetContextMenu } = props
  const { agentTabGroups, sortedTabItems, changeAgentTabGroups } = arrangement
  const lang = useLanguage()
  const texts = SIDEBAR_TEXTS[lang]
  const commands = useCommandExecutor()
  const createShortcut = useShortcutLabel('agent.create')
  const areSlotsShown = useShortcutContextValue('agentSlotHintsVisible')
  // The width goes to the `nav`, and `edge` holds the props of the separator at its end.
  const { sidebarWidth, edge } = useSidebarWidth()
  const { draggedId, drop, getSource, getTarget } = useSidebarDragAndDrop(arrangement)

  // A plain function would be new at each drawing and would renew `actions` below, and with it
  // every memoized row.
  const onTabClose = useStableCallback(async (tabId: string) => {
    // The agent leaves its groups only once it is really closed. If closing answers with something
    // falsy, it keeps its place.
    if (await props.onTabClose(tabId)) {
      await changeAgentTabGroups((document) => removeAgentFromGroups(document, tabId))
    }
  })
  // Takes the id of a user group or the key of a connector group, as both are kept in the same
  // list of expanded groups.
  const onToggleGroup = useStableCallback((groupKey: string) =>
    changeAgentTabGroups((document) => toggleGroup(document, groupKey)),
  )
  // Each memoized row gets this object, so it must stay the same until one of its parts changes.
  const actions = useMemo(
    () => ({ onTabClick, onTabClose, onSetContextMenu, onToggleGroup, getSource, getTarget }),
    [onTabClick, onTabClose, onSetContextMenu, onToggleGroup, getSource, getTarget],
  )

  // The flat list, members of groups included, gives the agents their numbers. Its length also
  // decides whether another agent may be added and whether the hint about missing groups is shown.
  const agents = useMemo(() => flattenSidebarAgents(sortedTabItems), [sortedTabItems])
  // Only the first nine agents get a number, counted from 1: the one at index 0 gets 1, the one at
  // index 8 gets 9, and a tenth gets none. While the numbers are hidden the map is empty, so
  // `slot` is undefined and the rows leave it out.
  const slots = useMemo(
    () => new Map(areSlotsShown ? agents.slice(0, 9).map(({ id }, index) => [id, index + 1]) : []),
    [areSlotsShown, agents],
  )
  // The object is new with each call, so it has to be spread into a row: passed whole, it would
  // defeat the row's `memo`. Missing entries become false or 0 here, and the rows needn't care.
  const getStatus = ({ id }: AgentTab): AgentStatus => ({
    isActive: id === activeTabId,
    isFastMode: tabFastModes[id] === true,
    isDone: taskCompletionUnreadTabIds.has(id),
    unreadCount: unreadCounts[id] ?? 0,
    slot: slots.get(id),
  })
  // Entries of another kind give null, which React draws as nothing, so the groups keep their
  // order from the sorted list.
  const renderGroups = (type: 'user-group' | 'connector-group') =>
    sortedTabItems.map((item) => {
      // The second check would be enough when running, but it doesn't narrow the type of `item`.
      // The first one does, and `item.group`, `item.key` and the prop of `SidebarGroup` need that.
      if (item.type === 'normal' || item.type !== type) return null
      // The same value is the React key and the entry in `expandedGroupKeys`, so it must match
      // what `SidebarGroup` hands to `onToggleGroup`.
      const key = item.type === 'user-group' ? item.group.id : item.key
      return (
        <SidebarGroup
          key={key}
          lang={lang}
          actions={actions}
          item={item}
          isExpanded={agentTabGroups.expandedGroupKeys.includes(key)}
          getStatus={getStatus}
          draggedId={draggedId}
          drop={drop}
        />
      )
    })

  // Key presses in any row bubble up to the tree, which moves the focus among its entries. At
  // `MAX_TABS` agents the button for adding one goes away, while the one for importing stays.
  return (
    <nav
      className="agent-sidebar"
      aria-label={texts.agents}
      data-shortcut-scope="sidebar"
      style={{ width: sidebarWidth }}
    >
      <div
        className="list"
        role="tree"
        aria-label={texts.agents}
        onKeyDown={(event) => moveFocus(event, '[role=treeitem]')}
      >
        <SidebarSection
          title={texts.agents}
          buttons={
            <>
              {agents.length < MAX_TABS && (
                <IconButton
                  icon={Plus}
                  small
                  label={texts.addAgent}
                  shortcut={createShortcut}
                  onClick={() => commands.execute('agent.create')}
                />
              )}
              <IconButton
                icon={Import}
                small
                label={texts.importAgent}
                onClick={() => commands.execute('agent.import')}
              />
            </>
          }
        >
          {sortedTabItems.map(
            (item) =>
              item.type === 'normal' && (
                <AgentRow
                  key={item.tab.id}
                  lang={lang}
                  tab={item.tab}
                  actions={actions}
                  isDragged={draggedId === getItemId(item)}
                  isDropPlace={drop?.type === 'move' && drop.beforeId === getItemId(item)}
                  {...getStatus(item.tab)}
                />
              ),
          )}
        </SidebarSection>
        <SidebarSection
          title={texts.groups}
          buttons={
            <IconButton
              icon={FolderPlus}
              small
              label={texts.addGroup}
              onClick={arrangement.handleAddAgentGroup}
            />
          }
        >
          {renderGroups('user-group')}
          {/* While the list comes in, there is no agent either. */}
          {agents.length > 0 && agentTabGroups.groups.length === 0 && (
            <p className="meta">
              {texts.noGroups[0]}
              <Icon icon={FolderPlus} small />
              {texts.noGroups[1]}
            </p>
          )}
        </SidebarSection>
        {sortedTabItems.some(({ type }) => type === 'connector-group') && (
          <SidebarSection title={texts.connectors}>{renderGroups('connector-group')}</SidebarSection>
        )}
      </div>
      <hr aria-label={texts.resize} aria-orientation="vertical" className="edge" {...edge} />
    </nav>
  )
})

interface SidebarSectionProps {
  title: string
  /**
   * Left out for connectors, whose section has nothing to add.
   */
  buttons?: ReactNode
  children: ReactNode
}

function SidebarSection({ title, buttons, children }: SidebarSectionProps) {
  return (
    <section>
      <h2>
        <Tooltip content={title} onlyWhenOverflow>
          <span className="grow truncate">{title}</span>
        </Tooltip>
        {buttons}
      </h2>
      {children}
    </section>
  )
}

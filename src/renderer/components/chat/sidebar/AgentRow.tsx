/*
 * Draws one agent as an entry of the sidebar's tree, on the first level or, with a `groupItemId`,
 * on the second one inside a group. Selecting, closing, the menu and dragging all go through the
 * shared `actions`, and the status arrives ready as props. Inside a connector group a row has no
 * menu, no dragging, no dropping and no fast mode icon.
 */
import { X } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { Icon } from '#renderer/components/icons/Icon.tsx'
import { Tooltip } from '#renderer/components/Tooltip/Tooltip.tsx'
import { pressByKey } from '#renderer/components/ui/press-by-key.ts'
import { type AgentTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import type { Language } from '#renderer/text/language.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { AgentIcon } from './AgentIcon.tsx'
import { RowSigns } from './RowSigns.tsx'
import type { SidebarActions } from './sidebar-actions.ts'
import { SIDEBAR_TEXTS } from './sidebar-texts.ts'

/**
 * Plain values that are spread into the row's props, so that `memo` can compare them one by one.
 */
export interface AgentStatus {
  isActive: boolean
  isFastMode: boolean
  isDone: boolean
  /** New messages of customers. */
  unreadCount: number
  /** The number that opens the agent, while the numbers are shown. */
  slot?: number
}

interface AgentRowProps extends AgentStatus {
  lang: Language
  tab: AgentTab
  actions: SidebarActions
  /** The group's entry in the sidebar, for an agent inside one. */
  groupItemId?: string
  isDragged?: boolean
  /** What is dragged would land before it. */
  isDropPlace?: boolean
}

export const AgentRow = memo(function AgentRow(props: AgentRowProps) {
  const { lang, tab, actions, groupItemId, isActive, isFastMode, isDone, unreadCount, slot } = props
  const texts = SIDEBAR_TEXTS[lang]
  // A row is dragged under this id. As a drop target inside a group it passes the group's id and
  // its own tab id instead, so that something can land right before it.
  const itemId = `tab:${tab.id}`
  const isInConnectorGroup = groupItemId?.startsWith('connector-group:')

  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    // The browser's menu is already held back, so a right click opens nothing here.
    if (isInConnectorGroup) return
    // Selects the agent first, so that the menu opens on the active row.
    actions.onTabClick(tab.id)
    actions.onSetContextMenu({ x: event.clientX, y: event.clientY, tabId: tab.id })
  }
  return (
    <div
      role="treeitem"
      aria-level={groupItemId ? 2 : 1}
      tabIndex={isActive ? 0 : -1}
      className={`row ${isDone || unreadCount > 0 ? 'unread' : ''}`}
      aria-current={isActive || undefined}
      data-row-id={tab.id}
      data-dragged={props.isDragged || undefined}
      data-drop={props.isDropPlace ? 'before' : undefined}
      onClick={() => actions.onTabClick(tab.id)}
      onKeyDown={pressByKey}
      onContextMenu={openMenu}
      {...(isGroupableTab(tab) && !isInConnectorGroup && actions.getSource(itemId))}
      {...(!isInConnectorGroup && actions.getTarget(groupItemId ?? itemId, groupItemId && tab.id))}
    >
      <AgentIcon tab={tab} isFastMode={isFastMode && !isInConnectorGroup} />
      <Tooltip content={tab.title} onlyWhenOverflow>
        <span className="grow truncate">{tab.title}</span>
      </Tooltip>
      {tab.id !== MAIN_TAB_ID && (
        <button
          type="button"
          className="icon-btn sm late"
          tabIndex={isActive ? 0 : -1}
          aria-label={texts.close}
          title={texts.close}
          onClick={(event) => {
            // The button lies inside the row, whose click selects the agent: without this, closing
            // an agent would select it, too.
            event.stopPropagation()
            actions.onTabClose(tab.id)
          }}
        >
          <Icon icon={X} small />
        </button>
      )}
      <RowSigns lang={lang} isRunning={tab.isLoading} isDone={isDone} />
      {unreadCount > 0 && <span className="badge count">{unreadCount > 99 ? '99+' : unreadCount}</span>}
      {slot !== undefined && (
        <span aria-hidden="true" className="badge">
          {slot}
        </span>
      )}
    </div>
  )
})

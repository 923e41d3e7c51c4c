/*
 * Lays out the chat page and joins the state that its parts share. Hooks supply the panel, unread
 * and fast-mode state, which the sidebar, the conversation and the overlays get as plain props.
 * Menu requests from the sidebar and the conversation land in one `contextMenu` state, which the
 * overlays receive. Shortcut commands and a page event open panels through `showPanel`, and
 * `PANELS` decides which of them exist.
 */
import { type MouseEvent, memo, useEffect, useState } from 'react'
import { useCommandHandler, useShortcutContext } from '#renderer/shortcuts/use-shortcuts.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { getLanguage } from '#renderer/text/language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { ChatMainContent } from '../chat/ChatMainContent.tsx'
import { ChatWindowOverlays } from '../chat/dialogs/ChatWindowOverlays.tsx'
import { AgentSidebar } from '../chat/sidebar/AgentSidebar.tsx'
import type { TabContextMenuRequest } from '../chat/sidebar/tab-context-menu-request.ts'
import { useAgentTabGroups } from '../chat/sidebar/use-agent-tab-groups.ts'
import type { ChatWindowProps } from './chat-window-props.ts'
import { PANELS } from './panels.ts'
import { useCollectedFileChanges } from './use-collected-file-changes.ts'
import { useCustomerUnreadCounts } from './use-customer-unread-counts.ts'
import { useFastModes } from './use-fast-modes.ts'
import { type RightPanel, useRightPanelState } from './use-right-panel-state.ts'
import { useTaskCompletionUnread } from './use-task-completion-unread.ts'
import './chat-window.css'

const NO_PREVIEW = {
  zh: '暂时无法预览文件，请右键点击它，打开所在目录',
  en: 'Files can’t be previewed yet. Right-click the file to open its folder',
}

/** The page's one screen: the agents, the conversation with one of them, and what is open beside it. */
export const ChatWindow = memo(function ChatWindow(props: ChatWindowProps) {
  const { messages, tabs, activeTabId, onTabClick, onTabClose, onTabCreate } = props
  const { openPanel, showPanel } = useRightPanelState()
  const fileChanges = useCollectedFileChanges(messages)
  const unreadCounts = useCustomerUnreadCounts(tabs, activeTabId)
  const taskCompletionUnreadTabIds = useTaskCompletionUnread(activeTabId)

  const [tabFastModes, setTabFastModes] = useFastModes(tabs)
  const arrangement = useAgentTabGroups(props)
  const [contextMenu, setContextMenu] = useState<TabContextMenuRequest>()
  // Places the menu 6 pixels below the element's left edge, not at the pointer: left 20 and bottom
  // 40 give x 20, y 46. It is requested for the active tab.
  const openContextMenu = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const { left, bottom } = currentTarget.getBoundingClientRect()
    setContextMenu({ x: left, y: bottom + 6, tabId: activeTabId })
  }

  useShortcutContext({ activePanel: openPanel ?? null }, { activePanel: null })
  // Undefined when no panel is open or the open one has no component; nothing is drawn beside the
  // conversation then.
  const Panel = openPanel && PANELS[openPanel]
  // Answers no handler for a panel without a component. Otherwise the command closes the panel if
  // it is the open one and opens it if not, so toggling files while knowledge is open switches
  // over.
  const togglePanel = (panel: RightPanel) =>
    PANELS[panel] && { execute: () => showPanel(openPanel === panel ? undefined : panel) }
  useCommandHandler('panel.files.toggle', togglePanel('files'))
  useCommandHandler('panel.knowledge.toggle', togglePanel('knowledge'))
  // What `onPageEvent` returns is handed to React as the cleanup. `showPanel` keeps its identity
  // between renders, so the listener isn't registered again on each one.
  useEffect(
    () =>
      onPageEvent('korvane:open-recent-file', () => {
        // Checked here because `showPanel` would keep a panel, and put it into the address, even
        // if it can't be drawn.
        if (PANELS.files) showPanel('files')
        else showToast('error', NO_PREVIEW[getLanguage()])
      }),
    [showPanel],
  )

  return (
    <div className={`chat-window ${openPanel ? 'with-panel' : ''}`} data-shortcut-scope="chat">
      <AgentSidebar
        arrangement={arrangement}
        activeTabId={activeTabId}
        tabFastModes={tabFastModes}
        unreadCounts={unreadCounts}
        taskCompletionUnreadTabIds={taskCompletionUnreadTabIds}
        onTabClick={onTabClick}
        onTabClose={onTabClose}
        onSetContextMenu={setContextMenu}
      />
      <ChatMainContent
        {...props}
        fileChanges={fileChanges}
        openPanel={openPanel}
        onRecentAgentSelect={arrangement.revealAgent}
        onOpenTabContextMenu={openContextMenu}
      />
      {Panel && <Panel onClose={() => showPanel(undefined)} />}
      <ChatWindowOverlays
        tabs={tabs}
        activeTabId={activeTabId}
        arrangement={arrangement}
        contextMenu={contextMenu}
        onContextMenuClose={() => setContextMenu(undefined)}
        tabFastModes={tabFastModes}
        onFastModeChange={(tabId, isEnabled) =>
          setTabFastModes((known) => ({ ...known, [tabId]: isEnabled }))
        }
        onTabClick={onTabClick}
        onTabCreate={onTabCreate}
      />
    </div>
  )
})

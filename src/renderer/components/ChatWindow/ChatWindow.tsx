import { memo, useEffect } from 'react'
import { useCommandHandler, useShortcutContext } from '#renderer/shortcuts/use-shortcuts.ts'
import { onPageEvent } from '#renderer/state/page-events.ts'
import { ChatMainContent } from '../chat/ChatMainContent.tsx'
import { AgentList } from '../chat/sidebar/AgentList.tsx'
import type { ChatWindowProps } from './chat-window-props.ts'
import { PanelStandIn } from './PanelStandIn.tsx'
import { useCollectedFileChanges } from './use-collected-file-changes.ts'
import { useCustomerUnreadCounts } from './use-customer-unread-counts.ts'
import { useRightPanelState } from './use-right-panel-state.ts'
import { useTaskCompletionUnread } from './use-task-completion-unread.ts'
import './chat-window.css'

/** The page's one screen: the agents, the conversation with one of them, and what is open beside it. */
export const ChatWindow = memo(function ChatWindow({
  messages,
  isLoading,
  isLocked,
  isHistoryLoaded,
  suppressWelcome,
  tabs,
  activeTabId,
  pendingPairingCount,
  onSendMessage,
  onStopGeneration,
  onMessagesReplace,
  onTabClick,
  onTabClose,
  onTabCreate,
}: ChatWindowProps) {
  const { openPanel, showPanel } = useRightPanelState()
  const fileChanges = useCollectedFileChanges(messages)
  const unreadCounts = useCustomerUnreadCounts(tabs, activeTabId)
  const taskCompletionUnreadTabIds = useTaskCompletionUnread(activeTabId)

  useShortcutContext({ activePanel: openPanel ?? null }, { activePanel: null })
  useCommandHandler('panel.files.toggle', {
    execute: () => showPanel(openPanel === 'files' ? undefined : 'files'),
  })
  useCommandHandler('panel.knowledge.toggle', {
    execute: () => showPanel(openPanel === 'knowledge' ? undefined : 'knowledge'),
  })
  // The panel shows the file as soon as it is built.
  useEffect(() => onPageEvent('korvane:open-recent-file', () => showPanel('files')), [showPanel])

  return (
    <div className={`chat-window ${openPanel ? 'with-panel' : ''}`} data-shortcut-scope="chat">
      <AgentList
        tabs={tabs}
        activeTabId={activeTabId}
        unreadCounts={unreadCounts}
        taskCompletionUnreadTabIds={taskCompletionUnreadTabIds}
        onTabClick={onTabClick}
        onTabClose={onTabClose}
        onTabCreate={onTabCreate}
      />
      <ChatMainContent
        messages={messages}
        fileChanges={fileChanges}
        isLoading={isLoading}
        isHistoryLoaded={isHistoryLoaded}
        suppressWelcome={suppressWelcome}
        isLocked={isLocked}
        tabs={tabs}
        activeTabId={activeTabId}
        pendingPairingCount={pendingPairingCount}
        openPanel={openPanel}
        onSendMessage={onSendMessage}
        onStopGeneration={onStopGeneration}
        onMessagesReplace={onMessagesReplace}
        onRecentAgentSelect={onTabClick}
      />
      {openPanel && <PanelStandIn panel={openPanel} onClose={() => showPanel(undefined)} />}
    </div>
  )
})

/*
 * Puts together the page of the active agent: header, search, conversation and composer. Hooks
 * derive the visible messages, anchors, loading status and customer reply mode from the props, and
 * one scroll object is shared by auto scroll, the context menu lock, the reading place and
 * sending. Everything the user sends from the composer, and the retry of a slow answer, passes
 * through one send function that can refuse. A handful of flags then decide whether the column
 * shows a loading line, the dialogue, a welcome or a bare prompt, and whether there is a composer
 * at all.
 */
import { type MouseEvent, type ReactNode, useRef } from 'react'
import { MessageInput } from '#renderer/components/message-input/MessageInput.tsx'
import type { MessageInputHandle } from '#renderer/components/message-input/message-input-props.ts'
import { isConnectorOrTaskTab, isCustomerServiceTab } from '#renderer/state/agent-tab.ts'
import type { SendMessage } from '#renderer/state/composer-attachment.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { MAIN_TAB_ID } from '#shared/constants/agents.ts'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import type { FileChange } from '#types/file-change.ts'
import type { ChatWindowProps } from '../ChatWindow/chat-window-props.ts'
import type { RightPanel } from '../ChatWindow/use-right-panel-state.ts'
import { ConversationAnchorRail } from './anchors/ConversationAnchorRail.tsx'
import { useConversationAnchors } from './anchors/use-conversation-anchors.ts'
import { useReadingPlace } from './anchors/use-reading-place.ts'
import { ChatWelcome } from './ChatWelcome.tsx'
import { DropOverlay } from './DropOverlay.tsx'
import { ConversationHeader } from './header/ConversationHeader.tsx'
import { MessageList } from './MessageList.tsx'
import { QuickConfiguration } from './QuickConfiguration.tsx'
import { useChatAutoScroll } from './scroll/use-chat-auto-scroll.ts'
import { useContextMenuScrollLock } from './scroll/use-context-menu-scroll-lock.ts'
import { SearchBar } from './search/SearchBar.tsx'
import { useChatFileDrop } from './use-chat-file-drop.ts'
import { useCustomerReplies } from './use-customer-replies.ts'
import { useLoadingStatus } from './use-loading-status.ts'
import { useRoundDeletion } from './use-round-deletion.ts'
import { useUserName } from './use-user-name.ts'
import './chat-main-content.css'

const TEXTS = {
  zh: { starting: '正在初始化系统...', loading: '正在加载历史消息...', retry: '重试' },
  en: { starting: 'Initializing system...', loading: 'Loading conversation history...', retry: 'Retry' },
}

/**
 * The callbacks of the tab strip are left out because this page doesn't draw one. What is added
 * concerns the header and the files changed in the conversation.
 */
export interface ChatMainContentProps
  extends Omit<ChatWindowProps, 'onTabClick' | 'onTabClose' | 'onTabCreate' | 'onTabReorder'> {
  fileChanges: FileChange[]
  openPanel: RightPanel | undefined
  onRecentAgentSelect: (tabId: string) => void
  onOpenTabContextMenu: (event: MouseEvent<HTMLElement>) => void
}

/** One agent: its name, its conversation, and the field to write to it. */
export function ChatMainContent({
  messages,
  fileChanges,
  isLoading,
  isHistoryLoaded,
  suppressWelcome,
  isLocked,
  tabs,
  activeTabId,
  pendingPairingCount,
  openPanel,
  onSendMessage,
  onMessagesReplace,
  onRecentAgentSelect,
  onOpenTabContextMenu,
}: ChatMainContentProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Undefined when no tab has the active id, so what is read from it below has to allow for that.
  const currentTab = tabs.find(({ id }) => id === activeTabId)
  const agentName = currentTab?.agentName || 'Korvane'
  const userName = useUserName(activeTabId)
  const loading = useLoadingStatus(activeTabId, isLoading)
  const customer = useCustomerReplies(currentTab)

  // Must run before the anchors and the reading place, which work on its result. It also decides
  // how much of the end of the conversation is drawn, while the full list is still passed on
  // beside it.
  const autoScroll = useChatAutoScroll(activeTabId, messages)
  const { scroll } = autoScroll
  useContextMenuScrollLock(scroll)
  const turns = useConversationAnchors(messages, language, autoScroll)
  const { anchors, activeAnchorId, jumpToAnchor } = turns
  useReadingPlace(activeTabId, isHistoryLoaded, scroll, turns)
  // Rounds can be deleted only when the history is there and no answer is running, so that a
  // deletion doesn't compete with messages still coming in.
  const deleteRound = useRoundDeletion({
    tabId: activeTabId,
    isEnabled: isHistoryLoaded && !isLoading,
    onMessagesReplace,
  })

  const input = useRef<MessageInputHandle>(null)
  // The ref is read when files are dropped, not when the hook is set up, so the files go to the
  // composer mounted at that moment.
  const { isDragging, dropHandlers } = useChatFileDrop((files) => input.current?.handleDroppedFiles(files))
  // Governs only whether the composer accepts input. A running answer doesn't disable it, so the
  // user can write while one is being generated.
  const isReady = isHistoryLoaded && !isLocked && !loading.isMigratingHistory

  // Scrolling to the end comes first and happens even if the message is then refused. During a
  // history migration it answers false and sends nothing. This check is needed besides the
  // disabled composer because the retry button comes through here too. The status is reset before
  // the message goes out, so that an old long-thinking text and its button don't stay beside the
  // new request.
  const send = useStableCallback<Parameters<SendMessage>, boolean>((...message) => {
    scroll.follow()
    if (loading.isMigratingHistory) return false
    loading.reset()
    return onSendMessage(...message)
  })
  // Marked as supplementary because it joins the answer that is still running instead of opening a
  // new question.
  const retry = () => send(MANUAL_LONG_THINKING_RETRY_PROMPT, undefined, undefined, { isSupplementary: true })

  // System messages don't count: a conversation holding just one of them is still empty and can
  // show the welcome.
  const isEmpty = !messages.some(({ role }) => role !== 'system')
  // Customer service tabs are asked about first because they are connector tabs as well. In the
  // tests "smart-kf" gets a composer, while "feishu-1" and a scheduled task get none.
  const hasInput = isCustomerServiceTab(currentTab) || !isConnectorOrTaskTab(currentTab)
  // A customer service tab has a composer but no welcome, so this can't be derived from hasInput.
  const isWelcome = isHistoryLoaded && isEmpty && !suppressWelcome && !isConnectorOrTaskTab(currentTab)
  // Placed below only when the history is loaded and not empty. While loading it ends with the
  // status line, otherwise with the user's prompt, which waits until no message is streaming any
  // more.
  const dialogue = (
    <>
      {(autoScroll.hiddenCount > 0 || autoScroll.isLoadingMore) && (
        <p className="earlier num">
          {autoScroll.isLoadingMore
            ? '加载中...'
            : `↑ 向上滚动加载更多 (${autoScroll.hiddenCount} 条历史消息)`}
        </p>
      )}
      <MessageList
        messages={messages}
        displayedMessages={autoScroll.displayedMessages}
        isLoading={isLoading}
        agentName={agentName}
        userName={userName}
        activeTabId={activeTabId}
        fileChanges={fileChanges}
        onDeleteRound={deleteRound}
      />
      {isLoading ? (
        <div className="waiting" role="status">
          <i className="spinner" />
          {loading.text}...
          {loading.showRetry && (
            <button type="button" className="btn sm" onClick={retry}>
              {texts.retry}
            </button>
          )}
        </div>
      ) : (
        !messages.some(({ isStreaming }) => isStreaming) && <Prompt name={userName} />
      )}
    </>
  )
  // The order of the cases in the column matters. A history that isn't loaded also looks empty, so
  // it is checked first, or the welcome would flash up before old messages arrive. A loaded but
  // empty conversation without a welcome, such as one that was just cleared, falls through to the
  // bare prompt.
  return (
    <main className={`conversation ${isWelcome ? 'is-new' : ''}`} {...dropHandlers}>
      <ConversationHeader
        agentName={agentName}
        tabs={tabs}
        activeTabId={activeTabId}
        openPanel={openPanel}
        pendingPairingCount={pendingPairingCount}
        onRecentAgentSelect={onRecentAgentSelect}
        onOpenTabContextMenu={onOpenTabContextMenu}
      />
      <div className="stage">
        <SearchBar autoScroll={autoScroll} activeTabId={activeTabId} />
        {isHistoryLoaded && (
          <ConversationAnchorRail anchors={anchors} activeAnchorId={activeAnchorId} onSelect={jumpToAnchor} />
        )}
        <div ref={scroll.attach} className="conversation-scroll">
          <div className={`column ${autoScroll.isLoadingMore ? 'is-growing' : ''}`}>
            {!isHistoryLoaded ? (
              <Prompt name={agentName}>{activeTabId === MAIN_TAB_ID ? texts.starting : texts.loading}</Prompt>
            ) : !isEmpty ? (
              dialogue
            ) : isWelcome ? (
              <ChatWelcome userName={userName} />
            ) : (
              <Prompt name={userName} />
            )}
          </div>
        </div>
        <div className="composer-dock">
          {hasInput && (
            <MessageInput
              ref={input}
              onSend={send}
              disabled={!isReady}
              isGenerating={isLoading}
              disableStop={isLocked}
              activeTabId={activeTabId}
              tabs={tabs}
              isSmartKfTab={isCustomerServiceTab(currentTab)}
              wecomReplyMode={customer.replyMode}
              onWecomReplyModeChange={customer.changeReplyMode}
              onDirectReply={customer.replyDirectly}
            />
          )}
          {isWelcome && <QuickConfiguration />}
        </div>
      </div>
      {isDragging && <DropOverlay />}
    </main>
  )
}

/** The line of someone who may speak next, or who is busy with something. */
function Prompt({ name, children }: { name: string; children?: ReactNode }) {
  // The status role is added only with a text, so screen readers announce work in progress but not
  // an idle prompt.
  return (
    <p className="prompt">
      {name}
      <i>:~&gt;</i>
      {children && <span role="status">{children}</span>}
    </p>
  )
}

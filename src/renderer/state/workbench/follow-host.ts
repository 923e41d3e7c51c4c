import { ApiClient } from '#renderer/client/api-client.ts'
import { unwrapResultData } from '#renderer/client/unwrap-result-data.ts'
import { isCustomerServiceTab, mergeTabUpdate } from '#renderer/state/agent-tab.ts'
import type { ChatMessage } from '#renderer/state/chat-message.ts'
import {
  appendStreamChunk,
  applyExecutionStepUpdate,
  applyUserRoundNumber,
  endStreamingMessages,
  finishStreamingMessage,
  type StreamChunk,
} from '#renderer/state/conversation/message-list.ts'
import { StreamRevealPacer } from '#renderer/state/conversation/stream-reveal-pacer.ts'
import { notifyCustomerMessage } from '#renderer/toast/notify-customer-message.ts'
import type { StreamEvent } from '#types/stream-event.ts'
import type { AgentTabs } from './agent-tabs.ts'
import type { FrameQueue } from './frame-queue.ts'
import { followNotifications } from './notification-navigation.ts'
import { createSystemMessage } from './send-message.ts'
import { publishUpdateInfo } from './update-info.ts'
import type { WorkbenchStore } from './workbench-store.ts'

const NEW_TAB_AGE = 60_000

/** Keeps the page up to date with all that happens in the host. Answers the function that ends it. */
export function followHost(store: WorkbenchStore, tabs: AgentTabs, frames: FrameQueue): () => void {
  const end = new AbortController()
  const pacer = new StreamRevealPacer(handleStreamEvent)
  /** An event that names no tab is about the one that is shown. */
  const getTabId = ({ sessionId }: { sessionId?: string }) => sessionId || store.getState().activeTabId

  /** Shows at once all that the tab was told so far, so that what comes next finds it. */
  function catchUp(tabId: string): void {
    pacer.flushSession(tabId)
    frames.flush()
  }

  function handleStreamEvent(event: StreamChunk): void {
    const tabId = getTabId(event)
    if (!store.findTab(tabId)) return
    if (event.role === 'user') {
      if (!event.metadataOnly) showUserMessage(tabId, event)
      else if (typeof event.roundN === 'number') frames.push(() => numberUserMessage(tabId, event))
      return
    }
    frames.push(() => {
      const change = event.done ? finishAnswer : appendStreamChunk
      store.changeMessages(tabId, (messages) => change(messages, event), { touch: false })
      if (event.done) store.changeTab(tabId, () => ({ isLoading: false }))
    })
  }

  function numberUserMessage(tabId: string, event: StreamEvent): void {
    const change = (messages: ChatMessage[]) => applyUserRoundNumber(messages, event)
    const messages = store.changeMessages(tabId, change, { touch: false })
    // It waited for its turn while the page was closed, or comes from another client. Now the history has it.
    const isKnown = messages.some(({ id }) => id === event.messageId)
    if (!isKnown && store.isHistoryLoaded(tabId)) tabs.loadHistory(tabId)
  }

  /** One that didn't come from this page: of a chat, another program, or the queue. */
  function showUserMessage(tabId: string, { messageId, content, skipLoading = false }: StreamEvent): void {
    const tab = store.findTab(tabId)
    if (tab && isCustomerServiceTab(tab)) {
      notifyCustomerMessage(tab, content, skipLoading, () => void tabs.switchToTab(tabId))
    }
    const timestamp = Date.now()
    frames.push(() => {
      store.changeMessages(tabId, (messages) => [
        ...messages,
        { id: messageId, role: 'user', content, timestamp },
      ])
      store.changeTab(tabId, ({ isLoading, userMessageCount }) => ({
        // A message that no agent answers doesn't end the answer to another one.
        isLoading: isLoading || !skipLoading,
        userMessageCount: userMessageCount + 1,
      }))
    })
  }

  const subscriptions = [
    ApiClient.onTabCreated(({ tab }) => {
      if (store.findTab(tab.id)) return
      store.addTab(tab)
      tabs.loadShownHistory()
      // The host also tells of the tabs of earlier runs.
      const isNew = Date.now() - tab.createdAt < NEW_TAB_AGE
      if (isNew && isCustomerServiceTab(tab)) {
        notifyCustomerMessage(tab, tab.title || '新客户消息', false, () => void tabs.switchToTab(tab.id))
      }
    }),
    ApiClient.onTabUpdated((update) => {
      if (update.deleted) tabs.removeTab(update.tabId)
      else store.changeTabs((tab) => mergeTabUpdate(tab, update))
    }),
    ApiClient.onNameConfigUpdate(({ tabId, title, agentName }) =>
      store.changeTab(tabId, () => ({ ...(title && { title }), ...(agentName && { agentName }) })),
    ),

    ApiClient.onTabHistoryLoaded(({ tabId, messages, forceRefresh }) => {
      pacer.flushSession(tabId)
      tabs.applyLoadedHistory(tabId, messages, forceRefresh === true)
    }),
    ApiClient.onTabMessagesCleared(({ tabId }) => {
      catchUp(tabId)
      store.clearMessages(tabId)
    }),
    ApiClient.onClearChat(({ sessionId }) => {
      catchUp(sessionId)
      store.clearMessages(sessionId)
      store.setCleared(sessionId, true)
    }),
    ApiClient.onClearAllMessages(() => {
      pacer.flushAll()
      frames.flush()
      store.clearAllMessages()
    }),

    ApiClient.onMessageStream((event) => {
      if (event.done && event.role !== 'user') pacer.flushSession(getTabId(event))
      if (event.done || event.role === 'user') handleStreamEvent(event)
      else pacer.push(event)
    }),
    // At once: cards show what an agent is doing, and their order among the texts stands in the texts.
    ApiClient.onExecutionStepUpdate((update) => {
      const tabId = getTabId(update)
      if (!store.findTab(tabId)) return
      store.changeMessages(tabId, (messages) => applyExecutionStepUpdate(messages, update), { touch: false })
    }),
    ApiClient.onMessageError((event) => {
      const tabId = getTabId(event)
      pacer.flushSession(tabId)
      if (!store.findTab(tabId)) return
      const notice = createSystemMessage(
        ['❌ **错误**', event.error || '未知错误', '💡 提示：请检查系统设置中的模型配置。'].join('\n\n'),
      )
      frames.push(() => {
        store.changeMessages(tabId, (messages) => [...endStreamingMessages(messages), notice], {
          touch: false,
        })
        store.changeTab(tabId, () => ({ isLoading: false }))
      })
    }),

    ApiClient.onModelConfigUpdate(() => store.change({ isModelConfigured: true })),
    ApiClient.onPendingCountUpdate(({ pendingCount }) => store.change({ pendingPairingCount: pendingCount })),
    ApiClient.onUpdateAvailable(publishUpdateInfo),
    followNotifications(tabs),
  ]

  void tabs.loadTabList(end.signal)
  void readModelState(store)
  void readPendingPairings(store)
  return () => {
    end.abort()
    for (const unsubscribe of subscriptions) unsubscribe()
    pacer.dispose(false)
    frames.clear()
  }
}

function finishAnswer(messages: ChatMessage[], event: StreamEvent): ChatMessage[] {
  const finished = finishStreamingMessage(messages, event)
  // An agent gives one answer at a time: what still streams was given up for a new try.
  return event.roundN ? endStreamingMessages(finished) : finished
}

async function readModelState(store: WorkbenchStore): Promise<void> {
  const answer = await ApiClient.getModelConfig().then(unwrapResultData, () => undefined)
  store.change({ isModelConfigured: answer?.success === true && !!answer.config?.apiKey })
}

async function readPendingPairings(store: WorkbenchStore): Promise<void> {
  const answer = await ApiClient.connectorGetPairingRecords().then(unwrapResultData, () => undefined)
  if (!answer?.success) return
  store.change({ pendingPairingCount: answer.records.filter(({ approved }) => !approved).length })
}

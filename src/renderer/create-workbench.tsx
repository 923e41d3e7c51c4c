/*
 * Builds the store, the frame queue and the tabs on top of them, and wraps them in callbacks for
 * the chat window. The callbacks share the one store: messages and the order of tabs are changed
 * there directly, while switching, closing and creating go through `tabs`. Questions to the user
 * go out through `confirm`, and the settings open through `commands`.
 */
import type { ChatWindowProps } from './components/ChatWindow/chat-window-props.ts'
import type { Confirm } from './components/ConfirmDialog/confirm-request.ts'
import type { CommandExecutor } from './shortcuts/command-handler.ts'
import { AgentTabs } from './state/workbench/agent-tabs.ts'
import { FrameQueue } from './state/workbench/frame-queue.ts'
import { sendChatMessage, stopChatGeneration } from './state/workbench/send-message.ts'
import { WorkbenchStore } from './state/workbench/workbench-store.ts'
import { getLanguage } from './text/language.ts'
import { showToast } from './toast/toast.ts'

/** Made once for the page: what it knows, and what the user can do with it. */
export function createWorkbench(confirm: Confirm, commands: CommandExecutor) {
  const store = new WorkbenchStore()
  const frames = new FrameQueue()
  const tabs = new AgentTabs(store, frames, {
    alert: (message) => void confirm({ message, isNotice: true }),
    confirmClosing: ({ title }) =>
      confirm({
        title,
        danger: true,
        message:
          getLanguage() === 'zh' ? (
            <>
              删除后将<span className="confirm-danger-text">清空该窗口的所有对话和记忆</span>，此操作
              <span className="confirm-danger-text">不可恢复</span>！
            </>
          ) : (
            <>
              This will{' '}
              <span className="confirm-danger-text">erase all conversations and memory of this window</span>.
              This action <span className="confirm-danger-text">cannot be undone</span>!
            </>
          ),
      }),
  })
  const openModelSettings = async () => {
    const { status } = await commands.execute('app.settings.open', { tab: 'model' })
    // `execute` reports a missing, disabled or failed command by its status, so each of these ends
    // in the toast.
    if (status !== 'executed') showToast('error', '模型未配置')
  }

  // They never change, so that what is drawn with them needn't be drawn again.
  const actions = {
    onSendMessage(...message) {
      void sendChatMessage(store, openModelSettings, ...message)
      // Tells whether a model is configured, not whether the message was sent: the sending isn't
      // waited for.
      return store.getState().isModelConfigured
    },
    onMessagesReplace: (tabId, update) =>
      store.replaceMessages(tabId, typeof update === 'function' ? update : () => update),
    onTabClick: (tabId) => void tabs.switchToTab(tabId),
    onTabClose: (tabId) => tabs.closeAgentTab(tabId),
    onTabCreate: () => tabs.createAgentTab(),
    onTabReorder(orders) {
      const places = new Map(orders.map(({ id, sortOrder }) => [id, sortOrder]))
      // Tabs that `orders` leaves out keep their place. `??` rather than `||` lets a new
      // `sortOrder` of 0 count.
      store.changeTabs((tab) => ({ ...tab, sortOrder: places.get(tab.id) ?? tab.sortOrder }))
    },
  } satisfies Partial<ChatWindowProps>
  return { store, tabs, frames, actions, stopGeneration: () => stopChatGeneration(store) }
}

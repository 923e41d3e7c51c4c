/*
 * Takes the page to a tab that the host names, either through an event or as a pending one that is
 * asked for at the start and on window focus. Both ways meet in `navigate`, which ignores a tab
 * whose navigation still runs and, after the end, answers that come late.
 */
import { ApiClient } from '#renderer/client/api-client.ts'
import type { AgentTabs } from './agent-tabs.ts'

/** Shows the tab whose notice the user has clicked, also when the page was only opened by the click. */
export function followNotifications(tabs: AgentTabs): () => void {
  const navigations = new Map<string, Promise<void>>()
  let isEnded = false

  const navigate = (tabId: string): void => {
    if (!tabId || isEnded || navigations.has(tabId)) return
    const navigation = navigateToNotifiedTab(tabs, tabId)
      .catch((error) => console.error('[TaskNotificationNavigation] 切换通知对应 Tab 失败:', error))
      .finally(() => navigations.delete(tabId))
    // Even when the navigation fails at once, `finally` runs in a later microtask, so the entry is
    // set before it is deleted.
    navigations.set(tabId, navigation)
  }
  const checkPending = async () => {
    try {
      const { success, tabId } = await ApiClient.getPendingTaskNotificationTab()
      if (success && tabId) navigate(tabId)
    } catch (error) {
      console.error('[App] 获取待处理通知导航失败:', error)
    }
  }

  const unsubscribe = ApiClient.onTaskNotificationOpenTab(({ tabId }) => navigate(tabId))
  window.addEventListener('focus', checkPending)
  void checkPending()
  return () => {
    isEnded = true
    unsubscribe()
    window.removeEventListener('focus', checkPending)
  }
}

async function navigateToNotifiedTab(tabs: AgentTabs, tabId: string): Promise<void> {
  const answer = await ApiClient.switchTab(tabId, { loadHistory: false })
  if (!answer.success) throw new Error(answer.error)
  tabs.showTab(tabId)
  // Comes last, so a switch that failed is never acknowledged to the host.
  await ApiClient.acknowledgeTaskNotificationOpenTab(tabId)
}

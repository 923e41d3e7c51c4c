/*
 * Remembers a reply mode per tab and sends direct replies for the tab shown. A customer service
 * tab without a known mode triggers a load, and its outcome, even a failure, settles the mode; for
 * other tabs the mode reads as 'agent' until it is changed. Both callbacks do nothing without a
 * tab, and replyDirectly then answers false.
 */
import { useEffect, useState } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import { unwrapResultData } from '#renderer/client/unwrap-result-data.ts'
import { type AgentTab, isCustomerServiceTab } from '#renderer/state/agent-tab.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import type { TabReplyMode } from '#types/config.ts'

interface CustomerReplies {
  /** Whether what the user writes goes to the agent or directly to the customer. */
  replyMode: TabReplyMode
  changeReplyMode: (mode: TabReplyMode) => void
  /** Answers whether the customer gets it. */
  replyDirectly: (text: string) => Promise<boolean>
}

/** How the user takes part in a customer's conversation. */
export function useCustomerReplies(tab: AgentTab | undefined): CustomerReplies {
  const [modes, setModes] = useState<Readonly<Record<string, TabReplyMode>>>({})
  const failed = useLanguage() === 'zh' ? '直接回复失败：' : 'Direct reply failed: '
  const tabId = tab?.id
  const isUnknown = isCustomerServiceTab(tab) && tabId !== undefined && modes[tabId] === undefined

  useEffect(() => {
    if (!isUnknown) return
    // The known modes are spread last, so a choice made during the load wins: with 'direct' chosen
    // and 'agent' loaded, 'direct' stays.
    const keep = (mode: TabReplyMode) => setModes((known) => ({ [tabId]: mode, ...known }))
    ApiClient.getTabReplyMode(tabId).then(
      ({ replyMode }) => keep(replyMode || 'agent'),
      () => keep('agent'),
    )
  }, [isUnknown, tabId])

  return {
    replyMode: (tabId && modes[tabId]) || 'agent',
    changeReplyMode: useStableCallback((mode) => {
      if (!tabId) return
      const show = (mode: TabReplyMode) => setModes((known) => ({ ...known, [tabId]: mode }))
      // Whoever believes to answer alone must not have the agent answer, too.
      const takeBack = () => show(modes[tabId] ?? 'agent')
      // The new mode shows at once; a refusal or a failed call puts back the mode seen before.
      show(mode)
      ApiClient.setTabReplyMode(tabId, mode).then(({ success }) => success || takeBack(), takeBack)
    }),
    replyDirectly: useStableCallback(async (text) => {
      if (!tabId) return false
      try {
        const answer = unwrapResultData(await ApiClient.connectorDirectReply(tabId, text))
        // A refusal is thrown so that it is logged and shown like a failed call.
        if (!answer.success) throw new Error(answer.error)
        return true
      } catch (error) {
        console.error('直接回复失败:', error)
        showToast('error', failed + getErrorMessage(error))
        return false
      }
    }),
  }
}

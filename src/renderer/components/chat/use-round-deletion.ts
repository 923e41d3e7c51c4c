/*
 * Returns a callback that deletes one round: it asks for confirmation, has the host delete the
 * round, then filters its messages out of the page and reports the outcome as a toast. The page is
 * changed only after a deletedCount above zero, so a failed call leaves the messages as they were.
 */
import { useRef } from 'react'
import { ApiClient } from '#renderer/client/api-client.ts'
import type { MessagesUpdate } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { useStableCallback } from '#renderer/state/use-stable-callback.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

const TEXTS = {
  zh: {
    title: '删除本轮对话？',
    message: '将删除这一轮中现有的所有消息，并同步更新历史文件。此操作不可撤销。',
    deleting: '正在删除历史记录…',
    deleted: '历史记录删除成功',
    missing: '未找到要删除的历史记录',
    failed: '历史记录删除失败：',
  },
  en: {
    title: 'Delete this round?',
    message:
      'This will delete all existing messages in this round from the history file. This action cannot be undone.',
    deleting: 'Deleting history…',
    deleted: 'History deleted',
    missing: 'History entry not found',
    failed: 'Failed to delete history: ',
  },
}

interface RoundDeletionOptions {
  tabId: string
  isEnabled: boolean
  onMessagesReplace: (tabId: string, update: MessagesUpdate) => void
}

/** Takes a question and its answer out of the history, when the user confirms it. */
export function useRoundDeletion({ tabId, isEnabled, onMessagesReplace }: RoundDeletionOptions) {
  const texts = TEXTS[useLanguage()]
  const confirm = useConfirm()
  // Tab and round of each deletion under way; a ref, because it must change at once and needs no
  // redraw.
  const running = useRef(new Set<string>())

  return useStableCallback(async (roundN: number) => {
    const key = `${tabId}:${roundN}`
    if (!isEnabled || running.current.has(key)) return
    if (!(await confirm({ title: texts.title, message: texts.message, danger: true }))) return
    // While the dialog was open, another call for this round may have been confirmed first, as the
    // key is added only below.
    if (running.current.has(key)) return

    running.current.add(key)
    // The outcome is reported under the id of the persistent loading toast.
    const id = `delete-history-${key}`
    showToast('loading', texts.deleting, { id, persistent: true })
    try {
      const { deletedCount } = await ApiClient.deleteMessageRound(tabId, roundN)
      if (deletedCount > 0) {
        onMessagesReplace(tabId, (messages) => messages.filter((message) => message.roundN !== roundN))
        showToast('success', texts.deleted, { id })
      } else {
        showToast('error', texts.missing, { id })
      }
    } catch (error) {
      console.error('删除历史记录失败:', error)
      showToast('error', texts.failed + getErrorMessage(error), { id })
    } finally {
      // Also after a failure, so the round can be tried again.
      running.current.delete(key)
    }
  })
}

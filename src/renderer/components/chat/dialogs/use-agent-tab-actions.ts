import { ApiClient } from '#renderer/client/api-client.ts'
import type { ChatWindowProps } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { useConfirm } from '#renderer/components/ConfirmDialog/use-confirm.ts'
import { deleteAgentGroup, insertAgentIntoGroup } from '#renderer/components/chat/sidebar/group-changes.ts'
import type { AgentArrangement } from '#renderer/components/chat/sidebar/use-agent-tab-groups.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import { showToast } from '#renderer/toast/toast.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

const TEXTS = {
  zh: {
    deleteGroup: '删除分组',
    deleteGroupQuestion: (name: string) =>
      `确定要删除分组「${name}」吗？分组内的 Tab 不会被删除，会回到未分组列表。`,
    duplicate: '复制智能体',
    duplicateQuestion: (title: string) => `确认复制「${title}」？\n将创建一个新智能体并继承当前所有配置。`,
  },
  en: {
    deleteGroup: 'Delete Group',
    deleteGroupQuestion: (name: string) =>
      `Delete group "${name}"? Tabs in this group will not be deleted and will move back to the ungrouped list.`,
    duplicate: 'Duplicate Agent',
    duplicateQuestion: (title: string) =>
      `Duplicate "${title}"?\nA new agent will be created with all settings inherited.`,
  },
}

interface AgentTabActionsOptions extends Pick<ChatWindowProps, 'onTabClick' | 'onTabCreate'> {
  arrangement: AgentArrangement
}

export type AgentTabActions = ReturnType<typeof useAgentTabActions>

/** What menus and keys do with agents and groups, beyond opening a dialog. */
export function useAgentTabActions({ arrangement, onTabClick, onTabCreate }: AgentTabActionsOptions) {
  const texts = TEXTS[useLanguage()]
  const confirm = useConfirm()
  return {
    /** The copy has all settings of the agent, and stands right below it. */
    async duplicateTab({ id, title }: AgentTab): Promise<void> {
      if (!(await confirm({ title: texts.duplicate, message: texts.duplicateQuestion(title) }))) return
      try {
        const answer = await ApiClient.duplicateTab(id)
        if (!answer.success) throw new Error(answer.error)
        onTabClick(answer.tab.id)
      } catch (error) {
        console.error('复制 Tab 失败:', error)
        showToast('error', getErrorMessage(error))
      }
    },

    /** The new agent stands first in the group. */
    async addAgentToGroup(groupId: string): Promise<void> {
      const tab = await onTabCreate()
      if (!tab) return
      await arrangement.changeAgentTabGroups((document) => insertAgentIntoGroup(document, groupId, tab.id))
    },

    /** Its agents take its place. */
    async deleteGroup(groupId: string): Promise<void> {
      const { sortedTabItems, changeAgentTabGroups, saveSidebarOrder } = arrangement
      const item = sortedTabItems.find((item) => item.type === 'user-group' && item.group.id === groupId)
      if (item?.type !== 'user-group') return
      const message = texts.deleteGroupQuestion(item.group.name)
      if (!(await confirm({ title: texts.deleteGroup, message, danger: true }))) return
      void changeAgentTabGroups((document) => deleteAgentGroup(document, groupId))
      saveSidebarOrder(
        sortedTabItems.flatMap((other) =>
          other === item ? item.tabs.map((tab) => ({ type: 'normal' as const, tab })) : other,
        ),
      )
    },
  }
}

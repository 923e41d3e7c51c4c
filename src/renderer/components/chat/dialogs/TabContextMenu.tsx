/*
 * Builds the context menu for whatever was clicked and starts the chosen action. The request says
 * what was clicked, and the entries follow from that and from the kind of agent. Choosing an entry
 * closes the menu first, and the action runs afterwards: it opens a dialog, calls one of the agent
 * actions, or reads the stored settings and then opens a dialog with them. The dialog itself is
 * shown by the caller, through onOpenDialog.
 */
import { Copy, FileText, FileUp, FolderInput, ListChecks, Pencil, Plus, Trash, UserPlus } from 'lucide-react'
import { isDesktopMode } from '#renderer/client/host.ts'
import type { TabContextMenuRequest } from '#renderer/components/chat/sidebar/tab-context-menu-request.ts'
import { FastModeGlyph, SecurityBoundaryGlyph } from '#renderer/components/icons/glyphs.ts'
import { ContextMenu, MenuItem } from '#renderer/components/ui/ContextMenu.tsx'
import {
  type AgentTab,
  isConnectorTab,
  isCustomerServiceTab,
  isGroupableTab,
} from '#renderer/state/agent-tab.ts'
import { useLanguage } from '#renderer/text/use-language.ts'
import {
  type AgentDialog,
  getSettingTabIds,
  readSkillWhitelist,
  readWorkPrompt,
  readWorkspaceDirs,
} from './agent-dialog.ts'
import type { AgentTabActions } from './use-agent-tab-actions.ts'

const TEXTS = {
  zh: {
    menu: '智能体菜单',
    addExisting: '放入智能体',
    addNew: '添加智能体',
    rename: '重命名',
    deleteGroup: '删除分组',
    move: '移动到分组',
    workPrompt: '工作提示词',
    workspace: '安全边界',
    fastMode: '问答模式',
    duplicate: '复制智能体',
    export: '导出智能体',
    skillWhitelist: 'Skill 白名单',
  },
  en: {
    menu: 'Agent menu',
    addExisting: 'Add Existing Agents',
    addNew: 'Add Agent',
    rename: 'Rename',
    deleteGroup: 'Delete Group',
    move: 'Move to Group',
    workPrompt: 'Work Prompt',
    workspace: 'Security Boundary',
    fastMode: 'Q&A Mode',
    duplicate: 'Duplicate Agent',
    export: 'Export Agent',
    skillWhitelist: 'Skill Whitelist',
  },
}

interface TabContextMenuProps {
  request: TabContextMenuRequest
  tabs: readonly AgentTab[]
  actions: AgentTabActions
  /**
   * May be called some time after onClose, once the settings have been read, so the caller can't
   * tie it to the menu still being there.
   */
  onOpenDialog: (dialog: AgentDialog) => void
  onClose: () => void
}

/** The menu of one agent, of a user's group, or of all chats with one connector. */
export function TabContextMenu({ request, tabs, actions, onOpenDialog, onClose }: TabContextMenuProps) {
  const texts = TEXTS[useLanguage()]
  // A user's group comes with userGroupId. A connector's group comes with isGroup and the tabId of
  // one of its chats, so the entries for a tab apply to it as well, except those that check
  // isGroup.
  const { x, y, tabId, userGroupId, isGroup } = request
  // Undefined for a user's group, or when the agent has gone; the entries for an agent are then
  // left out.
  const tab = tabs.find(({ id }) => id === tabId)
  // Returns the handler for an entry and runs nothing while rendering.
  const closeAnd = (action: () => unknown) => () => {
    onClose()
    // The menu first gives back the focus, which a dialog then takes and gives back in its turn.
    setTimeout(action)
  }
  const open = (dialog: AgentDialog) => closeAnd(() => onOpenDialog(dialog))
  // Opens the dialog only when the reading has ended, so its fields can start with the stored
  // values. The ids are worked out when the entry is chosen and may cover more than the clicked
  // chat: for one customer, the other chats of the same account are included.
  const readAndOpen = (read: (tabIds: string[]) => Promise<AgentDialog>) =>
    closeAnd(async () => onOpenDialog(await read(getSettingTabIds(request, tabs))))

  // The conditions add up. An ordinary agent gets rename, move, the settings, copy and export. One
  // chat of a connector gets rename and the settings, and a group of customer chats gets the
  // settings and the whitelist. The security boundary appears only in desktop mode.
  return (
    <ContextMenu x={x} y={y} label={texts.menu} layerId="tab-context-menu" onClose={onClose}>
      {userGroupId && (
        <>
          <MenuItem icon={UserPlus} onSelect={open({ type: 'add-agents', groupId: userGroupId })}>
            {texts.addExisting}
          </MenuItem>
          <MenuItem icon={Plus} onSelect={closeAnd(() => actions.addAgentToGroup(userGroupId))}>
            {texts.addNew}
          </MenuItem>
          <MenuItem icon={Pencil} onSelect={open({ type: 'rename-group', groupId: userGroupId })}>
            {texts.rename}
          </MenuItem>
          <MenuItem icon={Trash} danger onSelect={closeAnd(() => actions.deleteGroup(userGroupId))}>
            {texts.deleteGroup}
          </MenuItem>
        </>
      )}
      {tab && !isGroup && (
        <MenuItem icon={Pencil} onSelect={open({ type: 'rename', tab })}>
          {texts.rename}
        </MenuItem>
      )}
      {tab && !isGroup && isGroupableTab(tab) && (
        <MenuItem icon={FolderInput} onSelect={open({ type: 'move-agent', tabId: tab.id })}>
          {texts.move}
        </MenuItem>
      )}
      {tab && (
        <>
          <MenuItem icon={FileText} onSelect={readAndOpen(readWorkPrompt)}>
            {texts.workPrompt}
          </MenuItem>
          {isDesktopMode() && (
            <MenuItem icon={SecurityBoundaryGlyph} onSelect={readAndOpen(readWorkspaceDirs)}>
              {texts.workspace}
            </MenuItem>
          )}
          <MenuItem icon={FastModeGlyph} onSelect={open({ type: 'fast-mode', tabId: tab.id })}>
            {texts.fastMode}
          </MenuItem>
        </>
      )}
      {tab && !isGroup && !isConnectorTab(tab) && (
        <>
          <MenuItem icon={Copy} onSelect={closeAnd(() => actions.duplicateTab(tab))}>
            {texts.duplicate}
          </MenuItem>
          <MenuItem icon={FileUp} onSelect={open({ type: 'export-agent', tabId: tab.id })}>
            {texts.export}
          </MenuItem>
        </>
      )}
      {isGroup && isCustomerServiceTab(tab) && (
        <MenuItem icon={ListChecks} onSelect={readAndOpen(readSkillWhitelist)}>
          {texts.skillWhitelist}
        </MenuItem>
      )}
    </ContextMenu>
  )
}

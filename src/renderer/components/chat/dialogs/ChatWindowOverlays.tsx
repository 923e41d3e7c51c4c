/*
 * Decides which menu or dialog of agents and groups is shown over the chat window. The open dialog
 * is one state value, set by the context menu or by a keyboard command, so at most one of these
 * dialogs is open. The value says which dialog it is and carries what that dialog needs, and
 * OpenDialog turns it into a component, looking up groups and some agents afresh as it renders.
 * The request for the menu belongs to the page, which is told when to drop it.
 */
import { useState } from 'react'
import type { ChatWindowProps } from '#renderer/components/ChatWindow/chat-window-props.ts'
import { AgentExportDialog } from '#renderer/components/chat/agent-package/AgentExportDialog.tsx'
import { AgentImportDialog } from '#renderer/components/chat/agent-package/AgentImportDialog.tsx'
import { useAgentExportImport } from '#renderer/components/chat/agent-package/use-agent-export-import.ts'
import type { TabContextMenuRequest } from '#renderer/components/chat/sidebar/tab-context-menu-request.ts'
import type { AgentArrangement } from '#renderer/components/chat/sidebar/use-agent-tab-groups.ts'
import { useCommandHandler } from '#renderer/shortcuts/use-shortcuts.ts'
import { isConnectorTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import { AgentGroupMoveDialog } from './AgentGroupMoveDialog.tsx'
import { AgentGroupRenameDialog } from './AgentGroupRenameDialog.tsx'
import type { AgentDialog } from './agent-dialog.ts'
import { FastModeDialog } from './FastModeDialog.tsx'
import { RenameTabDialog } from './RenameTabDialog.tsx'
import { SkillWhitelistDialog } from './SkillWhitelistDialog.tsx'
import { TabContextMenu } from './TabContextMenu.tsx'
import { useAgentTabActions } from './use-agent-tab-actions.ts'
import { WorkPromptDialog } from './WorkPromptDialog.tsx'
import { WorkspaceDirsDialog } from './WorkspaceDirsDialog.tsx'

interface ChatWindowOverlaysProps
  extends Pick<ChatWindowProps, 'tabs' | 'activeTabId' | 'onTabClick' | 'onTabCreate'> {
  /**
   * The groups of agents and the way to change them, shared with the dialogs that rename or fill a
   * group.
   */
  arrangement: AgentArrangement
  contextMenu: TabContextMenuRequest | undefined
  onContextMenuClose: () => void
  /**
   * By agent id. An agent without an entry counts as off.
   */
  tabFastModes: Readonly<Record<string, boolean>>
  /**
   * Has to update tabFastModes, since the switch in the dialog shows that value and keeps none
   * itself.
   */
  onFastModeChange: (tabId: string, isEnabled: boolean) => void
}

/** The menu of agents and groups, and the dialogs that it and keys open. */
export function ChatWindowOverlays(props: ChatWindowOverlaysProps) {
  const { tabs, activeTabId, contextMenu, onContextMenuClose } = props
  const actions = useAgentTabActions(props)
  // Held here and not in the dialogs, so that a running export or import keeps its state when its
  // dialog is closed.
  const packages = useAgentExportImport(props)
  // closeDialog compares this value by identity. If an export ends after the user has closed its
  // dialog and opened another, the stored value is no longer the one that the export's onClose was
  // made for, and the newer dialog stays.
  const [dialog, setDialog] = useState<AgentDialog>()

  const activeTab = tabs.find(({ id }) => id === activeTabId)
  // Undefined for a locked agent as well as when no agent is active, so one check covers both for
  // the commands below.
  const changeableTab = activeTab?.isLocked ? undefined : activeTab
  useCommandHandler('agent.renameCurrent', {
    enabled: () => changeableTab !== undefined,
    // Checks again, since enabled is a separate function and doesn't narrow the type here.
    execute: () => changeableTab && setDialog({ type: 'rename', tab: changeableTab }),
  })
  useCommandHandler('agent.duplicateCurrent', {
    // Chats of a connector can't be duplicated, in line with the menu, which leaves that entry out
    // for them.
    enabled: () => changeableTab !== undefined && !isConnectorTab(changeableTab),
    execute: () => changeableTab && actions.duplicateTab(changeableTab),
  })
  // Needs no active agent, so it has no enabled check.
  useCommandHandler('agent.import', { execute: () => setDialog({ type: 'import-agent' }) })
  // What ends after its dialog was closed must not close the next one.
  const closeDialog = () => setDialog((open) => (open === dialog ? undefined : open))
  return (
    <>
      {dialog && <OpenDialog {...props} packages={packages} dialog={dialog} onClose={closeDialog} />}
      {contextMenu && (
        <TabContextMenu
          request={contextMenu}
          tabs={tabs}
          actions={actions}
          onOpenDialog={setDialog}
          onClose={onContextMenuClose}
        />
      )}
    </>
  )
}

interface OpenDialogProps extends ChatWindowOverlaysProps {
  packages: ReturnType<typeof useAgentExportImport>
  dialog: AgentDialog
  onClose: () => void
}

/** Shows nothing once the agent or group has gone. */
function OpenDialog(props: OpenDialogProps) {
  // The other props come straight from the page, so a dialog sees changes to agents and groups
  // while it is open.
  const { packages, dialog, onClose, tabs, arrangement, tabFastModes, onFastModeChange } = props
  switch (dialog.type) {
    // onClose is passed twice: to the handler, which gets it along with the choice, and to the
    // dialog for the user's own closing.
    case 'export-agent':
      return (
        <AgentExportDialog
          tabId={dialog.tabId}
          isExporting={packages.exportingAgent}
          onExport={(choice) => packages.handleExportAgent(dialog.tabId, choice, onClose)}
          onStop={packages.stopAgentPackages}
          onClose={onClose}
        />
      )
    case 'import-agent':
      return (
        <AgentImportDialog
          isImporting={packages.importingAgent}
          onImport={(password) => packages.handleImportAgent(password, onClose)}
          onStop={packages.stopAgentPackages}
          onClose={onClose}
        />
      )
    // Uses the agent as it was when the dialog was opened, without looking it up again.
    case 'rename':
      return <RenameTabDialog tab={dialog.tab} onClose={onClose} />
    // This dialog and the next two receive the request itself, which already holds the settings
    // read before opening.
    case 'work-prompt':
      return <WorkPromptDialog dialog={dialog} onClose={onClose} />
    case 'workspace':
      return <WorkspaceDirsDialog dialog={dialog} onClose={onClose} />
    case 'skill-whitelist':
      return <SkillWhitelistDialog dialog={dialog} onClose={onClose} />
    // Reads the mode from the page's record on each render, so the switch follows a change, and
    // also its undoing when saving fails.
    case 'fast-mode': {
      const { tabId } = dialog
      return (
        <FastModeDialog
          tabId={tabId}
          isEnabled={tabFastModes[tabId] === true}
          onChange={onFastModeChange}
          onClose={onClose}
        />
      )
    }
    // Both dialogs need a group that still exists, so they share the lookup. The request holds
    // only the id, and the group found is the present one, with its present name and agents.
    case 'rename-group':
    case 'add-agents': {
      const group = arrangement.agentTabGroups.groups.find(({ id }) => id === dialog.groupId)
      if (!group) return null
      if (dialog.type === 'rename-group') {
        return <AgentGroupRenameDialog group={group} arrangement={arrangement} onClose={onClose} />
      }
      return (
        <AgentGroupMoveDialog subject={{ group }} tabs={tabs} arrangement={arrangement} onClose={onClose} />
      )
    }
    case 'move-agent': {
      const tab = tabs.find(({ id }) => id === dialog.tabId)
      // Checked on each render, as the agent may have gone or stopped being one that can be
      // grouped since the menu was opened.
      if (!tab || !isGroupableTab(tab)) return null
      return (
        <AgentGroupMoveDialog subject={{ tab }} tabs={tabs} arrangement={arrangement} onClose={onClose} />
      )
    }
  }
}

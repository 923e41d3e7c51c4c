import type { RefObject } from 'react'
import type { TabContextMenuRequest } from '#renderer/components/chat/sidebar/tab-context-menu-request.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { SendMessage } from '#renderer/state/composer-attachment.ts'
import type { Language } from '#renderer/text/language.ts'
import type { FileChangeSummary } from '#shared/file-change-summary.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'
import type { FileChange } from '#types/file-change.ts'

type Setter<Value> = (value: Value) => void
type Update<Value> = (value: Value | ((previous: Value) => Value)) => void

export interface InstalledSkill {
  name: string
  description?: string
}

/** The dialogs of one agent's own settings. Each `show…` names the tab it is open for. */
export interface TabDialogsProps {
  lang: Language
  showRenameDialog: string | null
  setShowRenameDialog: Setter<string | null>
  renameValue: string
  setRenameValue: Setter<string>

  showWorkPromptDialog: string | null
  setShowWorkPromptDialog: Setter<string | null>
  workPromptValue: string
  setWorkPromptValue: Setter<string>
  /** The tabs of the same connector group, which get the same value. */
  workPromptGroupRef: RefObject<string[] | null>

  showFastModeDialog: string | null
  setShowFastModeDialog: Setter<string | null>
  fastModeEnabled: boolean
  setFastModeEnabled: Setter<boolean>
  tabFastModes: Readonly<Record<string, boolean>>
  setTabFastModes: Update<Readonly<Record<string, boolean>>>

  showWorkspaceDirsDialog: string | null
  setShowWorkspaceDirsDialog: Setter<string | null>
  isCustomWorkspace: boolean
  setIsCustomWorkspace: Setter<boolean>
  workspaceMainDir: string
  setWorkspaceMainDir: Setter<string>
  workspaceExtraDirs: string[]
  setWorkspaceExtraDirs: Update<string[]>
  workspaceDirsGroupRef: RefObject<string[] | null>

  showSkillWhitelistDialog: string | null
  setShowSkillWhitelistDialog: Setter<string | null>
  allSkills: InstalledSkill[]
  selectedSkills: ReadonlySet<string>
  setSelectedSkills: Update<ReadonlySet<string>>
  skillWhitelistGroupRef: RefObject<string[] | null>
}

export interface AgentExportDialogProps {
  lang: Language
  exportAgentSkills: InstalledSkill[]
  exportAgentSkillsLoading: boolean
  /** In the order in which they were chosen. */
  exportAgentSelection: ReadonlySet<string>
  setExportAgentSelection: Update<ReadonlySet<string>>
  exportAgentIncludeMemory: boolean
  setExportAgentIncludeMemory: Setter<boolean>
  exportAgentIncludeHistory: boolean
  setExportAgentIncludeHistory: Setter<boolean>
  exportAgentIncludeProjectDirectory: boolean
  setExportAgentIncludeProjectDirectory: Setter<boolean>
  exportAgentBoundFolder: string | null
  exportAgentPassword: string
  setExportAgentPassword: Setter<string>
  exportingAgent: boolean
  closeExportAgentDialog: () => void
  handleExportAgent: () => void
}

export interface AgentImportDialogProps {
  lang: Language
  importAgentPassword: string
  setImportAgentPassword: Setter<string>
  importingAgent: boolean
  closeImportAgentDialog: () => void
  handleImportAgent: () => void
}

export interface AgentGroupRenameDialogProps {
  lang: Language
  groupName: string
  setGroupName: Setter<string>
  onClose: () => void
  onSave: () => void
}

export type AgentGroupMoveDialogProps = {
  lang: Language
  submitting: boolean
  onClose: () => void
  onConfirm: () => void
} & (
  | {
      mode: 'add-agents'
      targetGroupName: string
      /** The agents that can be chosen. */
      agents: AgentTab[]
      /** The name of the group that holds an agent now, by tab id. */
      agentGroupNames: ReadonlyMap<string, string>
      selectedAgentIds: ReadonlySet<string>
      setSelectedAgentIds: Update<ReadonlySet<string>>
    }
  | {
      mode: 'move-agent'
      agent: AgentTab
      /** The groups that can be chosen. */
      groups: AgentTabGroup[]
      /** Empty while none is chosen. */
      selectedGroupId: string
      setSelectedGroupId: Setter<string>
    }
)

/** What the menu's entries do. Each works on the menu's tab or group and closes the menu. */
export interface TabContextMenuHandlers {
  onRenameGroup: () => void
  onDeleteGroup: () => void
  onAddAgentToGroup: () => void
  onOpenAddAgentsToGroup: () => void
  onMoveAgentToGroup: () => void
  onRenameTab: () => void
  onOpenWorkPrompt: () => void
  onOpenWorkspace: () => void
  onOpenFastMode: () => void
  onDuplicateTab: () => void
  onOpenExportAgent: () => void
  onOpenSkillWhitelist: () => void
}

export interface TabContextMenuProps extends TabContextMenuHandlers {
  lang: Language
  contextMenu: TabContextMenuRequest
  onClose: () => void
  canMoveAgentToGroup: boolean
  canDuplicateOrExport: boolean
  showWorkspace: boolean
  showSkillWhitelist: boolean
}

/** A file that the drawer is asked to show. */
export interface FilePreviewRequest {
  id: number
  filePath: string
}

/** Dialogs and menus that are absent aren't shown. */
export interface ChatWindowOverlaysProps {
  lang: Language
  tabs: AgentTab[]
  activeTabId: string
  onSendMessage: SendMessage

  tabDialogs: TabDialogsProps
  groupMoveDialog?: AgentGroupMoveDialogProps
  exportDialog?: AgentExportDialogProps
  importDialog?: AgentImportDialogProps
  groupRenameDialog?: AgentGroupRenameDialogProps
  contextMenu?: TabContextMenuProps

  isFileDrawerOpen: boolean
  isKnowledgeBaseOpen: boolean
  onClosePanel: () => void
  fileChanges: FileChange[]
  changeSummaries: ReadonlyMap<string, FileChangeSummary>
  filePreviewRequest?: FilePreviewRequest
  onFilePreviewHandled: (requestId: number) => void
}

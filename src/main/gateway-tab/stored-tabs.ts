import type { Database } from '#main/database/database.ts'
import {
  getTabConfig,
  saveTabConfig,
  type TabConfig,
  updateTabIdentity,
  updateTabTitle,
} from '#main/database/tab-config.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import {
  DEFAULT_AGENT_NAME,
  isLegacyInheritedTitle,
  migrateLegacyInheritedTitle,
  withoutFormerName,
} from './legacy-titles.ts'

export const MAIN_TAB_ID = 'default'

const TAB_TYPES = { manual: 'normal', connector: 'connector', task: 'scheduled_task' } as const
const STORED_TYPES = { normal: 'manual', connector: 'connector', scheduled_task: 'task' } as const

/** Writes the row of a tab that has none yet. */
export function storeTab(db: Database, tab: AgentTab, pendingAutoTitleDefault?: string): void {
  saveTabConfig(db, {
    id: tab.id,
    title: tab.title,
    type: STORED_TYPES[tab.type ?? 'normal'],
    memoryFile: tab.memoryFile ?? null,
    agentName: tab.agentName ?? null,
    isPersistent: true,
    createdAt: tab.createdAt,
    lastActiveAt: tab.lastActiveAt,
    taskId: tab.taskId,
    connectorId: tab.connectorId,
    conversationId: tab.conversationId,
    fullAccess: tab.fullAccess,
    sortOrder: tab.sortOrder,
    apiCreated: tab.apiCreated,
    pendingAutoTitleDefault,
  })
}

/** The main tab as its row describes it. Makes the row at the first start. */
export function readMainTab(db: Database): AgentTab {
  const row = getTabConfig(db, MAIN_TAB_ID)
  const storedTitle = withoutFormerName(row?.title) ?? DEFAULT_AGENT_NAME
  // Older versions kept the name in the title alone.
  const agentName =
    withoutFormerName(row?.agentName) ?? (storedTitle === DEFAULT_AGENT_NAME ? undefined : storedTitle)
  const now = Date.now()
  const tab: AgentTab = {
    id: MAIN_TAB_ID,
    title: agentName ?? storedTitle,
    messages: [],
    isLoading: false,
    createdAt: row?.createdAt ?? now,
    lastActiveAt: row?.lastActiveAt ?? now,
    memoryFile: null,
    agentName,
    isPersistent: true,
    sortOrder: row?.sortOrder ?? 0,
  }
  if (!row) storeTab(db, tab)
  else if (agentName && (row.title !== agentName || row.agentName !== agentName)) {
    updateTabIdentity(db, MAIN_TAB_ID, agentName, agentName)
  }
  return tab
}

/** Names that older versions gave are brought up to date, in the row too. */
export function readStoredTab(db: Database, row: TabConfig, legacyBaseName: string): AgentTab {
  const agentName = withoutFormerName(row.agentName)
  let { title } = row
  if (row.type === 'manual') {
    title = agentName ?? migrateLegacyInheritedTitle(title, legacyBaseName)
    if (agentName && agentName !== row.title) updateTabIdentity(db, row.id, title, agentName)
    else if (!agentName && isLegacyInheritedTitle(row.title, legacyBaseName))
      updateTabTitle(db, row.id, title)
  }
  const { connectorId, conversationId } = row
  return {
    id: row.id,
    title,
    type: TAB_TYPES[row.type],
    messages: [],
    isLoading: false,
    createdAt: row.createdAt,
    lastActiveAt: row.lastActiveAt,
    memoryFile: row.memoryFile,
    agentName,
    isPersistent: true,
    sortOrder: row.sortOrder,
    taskId: row.taskId,
    connectorId,
    conversationId,
    conversationKey: connectorId && conversationId && `${connectorId}_${conversationId}`,
    selectedModelConfigId: row.selectedModelConfigId,
    apiCreated: row.apiCreated,
    boundFolder: row.boundFolder,
    workPrompt: row.workPrompt,
    workspaceDirs: row.workspaceDirs,
    fullAccess: row.fullAccess,
  }
}

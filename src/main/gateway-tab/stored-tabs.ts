/*
 * Translates between tabs held in memory and their rows in the database. Tabs are read back with
 * an empty message list, so the conversation has to be loaded separately. Reading can also write:
 * a manual tab whose title or name dates from older defaults has its row corrected on the way,
 * whereas the main tab's object is built without touching the database.
 */
import type { Database } from '#main/database/database.ts'
import {
  saveTabConfig,
  type TabConfig,
  updateTabIdentity,
  updateTabTitle,
} from '#main/database/tab-config.ts'
import { DEFAULT_AGENT_NAME, MAIN_TAB_ID } from '#shared/constants/agents.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { isLegacyInheritedTitle, migrateLegacyInheritedTitle, withoutFormerName } from './legacy-titles.ts'

/**
 * The two tables are inverses, so a new type needs an entry in both: what is stored as 'manual'
 * comes back as 'normal'.
 */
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

/** The main tab as its row describes it, if there is one yet. */
export function createMainTab(row: TabConfig | null): AgentTab {
  // A missing row, an empty title and the former name all end as the default name, and that title
  // yields no agentName. With no name in the row, a title such as 'Helper' becomes the agentName
  // as well.
  const title = withoutFormerName(row?.title) ?? DEFAULT_AGENT_NAME
  // Older versions kept the name in the title alone.
  const agentName = withoutFormerName(row?.agentName) ?? (title === DEFAULT_AGENT_NAME ? undefined : title)
  const now = Date.now()
  return {
    id: MAIN_TAB_ID,
    title: agentName ?? title,
    messages: [],
    isLoading: false,
    createdAt: row?.createdAt ?? now,
    lastActiveAt: row?.lastActiveAt ?? now,
    memoryFile: null,
    agentName,
    isPersistent: true,
    sortOrder: row?.sortOrder ?? 0,
  }
}

/** Names that older versions gave are brought up to date, in the row too. */
export function readStoredTab(db: Database, row: TabConfig, legacyBaseName: string): AgentTab {
  const agentName = withoutFormerName(row.agentName)
  let { title } = row
  if (row.type === 'manual') {
    // The stored agent name wins over the title. Without one, 'Base 2' with the legacy base name
    // 'Base' becomes DEFAULT_AGENT_NAME followed by ' 2'.
    title = agentName ?? migrateLegacyInheritedTitle(title, legacyBaseName)
    if (agentName && agentName !== row.title) updateTabIdentity(db, row.id, title, agentName)
    else if (!agentName && isLegacyInheritedTitle(row.title, legacyBaseName))
      updateTabTitle(db, row.id, title)
  }
  // Both are needed for the key: 'feishu-1' and 'c7' give 'feishu-1_c7', and a tab that lacks
  // either gets no joined key.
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

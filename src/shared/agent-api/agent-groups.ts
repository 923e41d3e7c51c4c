import { generateShortId } from '#shared/utils/identifiers.ts'
import type { AgentTabGroup, AgentTabGroups } from '#types/agent-tab-groups.ts'

// The sidebar's groups of agents: one document, which page and Agent API share. Each operation reads it afresh and
// writes it whole, without a pause between, so that two changes never overwrite each other.

export const AGENT_TAB_GROUPS_SETTING_KEY = 'agent_tab_groups'

/** Where the document is kept: the app settings. */
export interface GroupStore {
  getAppSetting(key: string): string | null | undefined
  setAppSetting(key: string, value: string): void
}

export function getAgentTabGroups(store: GroupStore): AgentTabGroup[] {
  return readGroups(store).groups
}

/** Makes the group when none bears the name. Nothing when the name or the id is empty. */
export function addNewTabToAgentGroup(
  store: GroupStore,
  groupName: string,
  tabId: string,
): { groupId: string; groupName: string; groupCreated: boolean } | null {
  const name = groupName.trim()
  if (!name || !tabId) return null
  const state = readGroups(store)
  const existing = state.groups.find((group) => group.name === name)
  const group = existing ?? {
    id: `group-${Date.now()}-${generateShortId(6)}`,
    name,
    tabIds: [],
    sortOrder: Math.min(0, ...state.groups.map(({ sortOrder }) => sortOrder)) - 0.5,
    apiCreated: true,
  }
  if (!existing) state.groups.push(group)
  if (!group.tabIds.includes(tabId)) group.tabIds.push(tabId)
  saveGroups(store, state)
  return { groupId: group.id, groupName: group.name, groupCreated: !existing }
}

/** Answers the ids of the groups that listed the agent. They stay, even when they are empty now. */
export function removeAgentFromTabGroups(store: GroupStore, tabId: string): string[] {
  const state = readGroups(store)
  const affected = state.groups.filter((group) => group.tabIds.includes(tabId))
  for (const group of affected) group.tabIds = group.tabIds.filter((id) => id !== tabId)
  if (affected.length > 0) saveGroups(store, state)
  return affected.map(({ id }) => id)
}

/** The members stay open, ungrouped. */
export function deleteApiCreatedAgentGroup(
  store: GroupStore,
  groupId: string,
): { status: 'not-found' } | { status: 'forbidden' | 'deleted'; group: AgentTabGroup } {
  const state = readGroups(store)
  const group = state.groups.find(({ id }) => id === groupId)
  if (!group) return { status: 'not-found' }
  if (!group.apiCreated) return { status: 'forbidden', group }
  state.groups = state.groups.filter((other) => other !== group)
  state.expandedGroupKeys = state.expandedGroupKeys.filter((key) => key !== groupId)
  saveGroups(store, state)
  return { status: 'deleted', group }
}

/** Answers the id of the group that now holds the copy; nothing when the source is in none. */
export function insertDuplicatedAgentAfterSource(
  store: GroupStore,
  sourceTabId: string,
  duplicateTabId: string,
): string | null {
  if (!sourceTabId || !duplicateTabId || sourceTabId === duplicateTabId) return null
  const state = readGroups(store)
  const target = state.groups.find((group) => group.tabIds.includes(sourceTabId))
  if (!target) return null
  for (const group of state.groups) group.tabIds = group.tabIds.filter((id) => id !== duplicateTabId)
  target.tabIds.splice(target.tabIds.indexOf(sourceTabId) + 1, 0, duplicateTabId)
  saveGroups(store, state)
  return target.id
}

function readGroups(store: GroupStore): AgentTabGroups {
  return normalizeAgentTabGroups(store.getAppSetting(AGENT_TAB_GROUPS_SETTING_KEY))
}

/** Reads the stored text. Never fails: the page stores it unchecked, so whatever isn't a group is dropped. */
export function normalizeAgentTabGroups(text: string | null | undefined): AgentTabGroups {
  const stored = parseObject(text)
  if (!Array.isArray(stored.groups)) return { version: 1, groups: [], expandedGroupKeys: [] }
  const groups = stored.groups
    .filter((group) => typeof group?.id === 'string')
    .map((group, index) => ({
      id: group.id,
      name: (typeof group.name === 'string' && group.name.trim()) || `分组 ${index + 1}`,
      tabIds: onlyTexts(group.tabIds),
      sortOrder: typeof group.sortOrder === 'number' ? group.sortOrder : index,
      apiCreated: group.apiCreated === true,
    }))
  return { version: 1, groups, expandedGroupKeys: onlyTexts(stored.expandedGroupKeys) }
}

function parseObject(text: string | null | undefined): Record<string, unknown> {
  try {
    return Object(JSON.parse(text || '{}'))
  } catch {
    return {}
  }
}

function onlyTexts(values: unknown): string[] {
  return Array.isArray(values) ? values.filter((value) => typeof value === 'string') : []
}

function saveGroups(store: GroupStore, state: AgentTabGroups): void {
  store.setAppSetting(AGENT_TAB_GROUPS_SETTING_KEY, JSON.stringify(state))
}

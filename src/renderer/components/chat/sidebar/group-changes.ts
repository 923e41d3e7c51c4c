import { type AgentTab, isGroupableTab } from '#renderer/state/agent-tab.ts'
import { getLanguage } from '#renderer/text/language.ts'
import type { AgentTabGroup, AgentTabGroups } from '#types/agent-tab-groups.ts'

const TEXTS = {
  zh: {
    groupGone: '目标分组已不存在，请重新选择',
    noAgents: '请先选择智能体',
    agentGone: '所选智能体已不存在或不可移动，请重新选择',
  },
  en: {
    groupGone: 'Target group no longer exists',
    noAgents: 'Select agents first',
    agentGone: 'A selected agent no longer exists or can’t be moved',
  },
}

// Changes of the agent groups document. Each answers a new document, or the same one when nothing changed.

export function findAgentGroupOf({ groups }: AgentTabGroups, tabId: string): AgentTabGroup | undefined {
  return groups.find(({ tabIds }) => tabIds.includes(tabId))
}

/** The agent stands after the anchor, or first. The group is expanded, so that it can be seen. */
export function insertAgentIntoGroup(
  document: AgentTabGroups,
  groupId: string,
  tabId: string,
  anchorTabId?: string,
): AgentTabGroups {
  const placed = placeAgents(document, groupId, [tabId], (members) => members.indexOf(anchorTabId ?? '') + 1)
  return expandGroup(placed, groupId)
}

/** The agent stands before the member, or last. */
export function dropAgentIntoGroup(
  document: AgentTabGroups,
  groupId: string,
  tabId: string,
  nextTabId?: string,
): AgentTabGroups {
  return placeAgents(document, groupId, [tabId], (members) => {
    const place = members.indexOf(nextTabId ?? '')
    return place < 0 ? members.length : place
  })
}

/** Fails with a text for the user when agents or group have gone meanwhile. */
export function moveAgentsIntoGroup(
  document: AgentTabGroups,
  tabs: readonly AgentTab[],
  tabIds: readonly string[],
  groupId: string,
): AgentTabGroups {
  const texts = TEXTS[getLanguage()]
  const target = document.groups.find(({ id }) => id === groupId)
  if (!target) throw new Error(texts.groupGone)
  if (tabIds.length === 0) throw new Error(texts.noAgents)
  if (!tabIds.every((id) => isGroupableTab(tabs.find((tab) => tab.id === id)))) {
    throw new Error(texts.agentGone)
  }
  const newcomers = [...new Set(tabIds)].filter((id) => !target.tabIds.includes(id))
  if (newcomers.length === 0) return document
  return expandGroup(
    placeAgents(document, groupId, newcomers, () => 0),
    groupId,
  )
}

export function removeAgentFromGroups(document: AgentTabGroups, tabId: string): AgentTabGroups {
  return findAgentGroupOf(document, tabId) ? placeAgents(document, undefined, [tabId], () => 0) : document
}

/** An agent is in one group at most: whoever joins one leaves the others. */
function placeAgents(
  document: AgentTabGroups,
  groupId: string | undefined,
  tabIds: readonly string[],
  findPlace: (members: string[]) => number,
): AgentTabGroups {
  const groups = document.groups.map((group) => {
    const members = group.tabIds.filter((id) => !tabIds.includes(id))
    if (group.id === groupId) members.splice(findPlace(members), 0, ...tabIds)
    return { ...group, tabIds: members }
  })
  return { ...document, groups }
}

export function expandGroup(document: AgentTabGroups, groupKey: string): AgentTabGroups {
  const { expandedGroupKeys } = document
  if (expandedGroupKeys.includes(groupKey)) return document
  return { ...document, expandedGroupKeys: [...expandedGroupKeys, groupKey] }
}

export function toggleGroup(document: AgentTabGroups, groupKey: string): AgentTabGroups {
  const expandedGroupKeys = document.expandedGroupKeys.filter((key) => key !== groupKey)
  const wasExpanded = expandedGroupKeys.length < document.expandedGroupKeys.length
  return wasExpanded ? { ...document, expandedGroupKeys } : expandGroup(document, groupKey)
}

/** The first number that is free follows the prefix. */
export function addAgentGroup(
  document: AgentTabGroups,
  id: string,
  namePrefix: string,
  sortOrder: number,
): AgentTabGroups {
  const { groups } = document
  let number = groups.length + 1
  while (groups.some(({ name }) => name === `${namePrefix}${number}`)) number += 1
  const group = { id, name: `${namePrefix}${number}`, tabIds: [], sortOrder }
  return { ...document, groups: [...groups, group] }
}

/** A blank name changes nothing. */
export function renameAgentGroup(document: AgentTabGroups, groupId: string, newName: string): AgentTabGroups {
  const name = newName.trim()
  if (!name) return document
  return changeGroups(document, (group) => (group.id === groupId ? { ...group, name } : group))
}

/** Its agents stay, ungrouped. */
export function deleteAgentGroup(document: AgentTabGroups, groupId: string): AgentTabGroups {
  return {
    ...document,
    groups: document.groups.filter(({ id }) => id !== groupId),
    expandedGroupKeys: document.expandedGroupKeys.filter((key) => key !== groupId),
  }
}

/** Takes the new places by group id. */
export function sortAgentGroups(
  document: AgentTabGroups,
  places: ReadonlyMap<string, number>,
): AgentTabGroups {
  return changeGroups(document, (group) => ({
    ...group,
    sortOrder: places.get(group.id) ?? group.sortOrder,
  }))
}

function changeGroups(
  document: AgentTabGroups,
  change: (group: AgentTabGroup) => AgentTabGroup,
): AgentTabGroups {
  return { ...document, groups: document.groups.map(change) }
}

import { ApiClient } from '#renderer/client/api-client.ts'
import { getConnectorGroupKey, UNKNOWN_ACCOUNT } from '#renderer/components/chat/sidebar/sidebar-items.ts'
import type { TabContextMenuRequest } from '#renderer/components/chat/sidebar/tab-context-menu-request.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { Failure, Result } from '#types/operations/operation.ts'

export interface InstalledSkill {
  name: string
  description?: string
}

/** What is open for one agent or group. What is stored is missing where it couldn't be read. */
export type AgentDialog =
  | { type: 'rename'; tab: AgentTab }
  | WorkPromptRequest
  | { type: 'fast-mode'; tabId: string }
  | WorkspaceDirsRequest
  | SkillWhitelistRequest
  | { type: 'rename-group'; groupId: string }
  | { type: 'add-agents'; groupId: string }
  | { type: 'move-agent'; tabId: string }
  | { type: 'export-agent'; tabId: string }
  | { type: 'import-agent' }

interface SettingRequest<Type extends string> {
  type: Type
  /** The agents that get the same setting. */
  tabIds: string[]
}

export interface WorkPromptRequest extends SettingRequest<'work-prompt'> {
  workPrompt?: string
  boundFolder?: string
}

export interface WorkspaceDirsRequest extends SettingRequest<'workspace'> {
  /** Empty for an agent that keeps to the system's folders. */
  workspaceDirs?: string[]
  systemDirs: string[]
}

export interface SkillWhitelistRequest extends SettingRequest<'skill-whitelist'> {
  whitelist?: string[]
  skills: InstalledSkill[]
}

/** The menu's agent, then those that share its settings: all chats of the same connector or customer account. */
export function getSettingTabIds(
  { tabId = '', groupTabIds }: TabContextMenuRequest,
  tabs: readonly AgentTab[],
): string[] {
  return [...new Set([tabId, ...(groupTabIds ?? findConnectorGroup(tabId, tabs))])]
}

function findConnectorGroup(tabId: string, tabs: readonly AgentTab[]): string[] {
  const tab = tabs.find(({ id }) => id === tabId)
  const key = tab && getConnectorGroupKey(tab)
  if (!key || key === UNKNOWN_ACCOUNT) return []
  return tabs.filter((other) => getConnectorGroupKey(other) === key).map(({ id }) => id)
}

export async function readWorkPrompt(tabIds: string[]): Promise<WorkPromptRequest> {
  const [tabId = ''] = tabIds
  const [prompt, boundFolder] = await Promise.all([
    read(ApiClient.getTabWorkPrompt(tabId)),
    readBoundFolder(tabId),
  ])
  return {
    type: 'work-prompt',
    tabIds,
    workPrompt: prompt && (prompt.workPrompt ?? ''),
    boundFolder,
  }
}

/** The folder of the agent's project, if it has one. */
export async function readBoundFolder(tabId: string): Promise<string | undefined> {
  const answer = await read(ApiClient.getTabBoundFolder(tabId))
  return answer?.boundFolder || undefined
}

export async function readWorkspaceDirs(tabIds: string[]): Promise<WorkspaceDirsRequest> {
  const [own, system] = await Promise.all([
    read(ApiClient.getTabWorkspaceDirs(tabIds[0] ?? '')),
    read(ApiClient.getWorkspaceSettings()),
  ])
  const { workspaceDirs, workspaceDir } = system?.settings ?? {}
  return {
    type: 'workspace',
    tabIds,
    workspaceDirs: own && (own.workspaceDirs ?? []),
    systemDirs: workspaceDirs ?? (workspaceDir ? [workspaceDir] : []),
  }
}

export async function readSkillWhitelist(tabIds: string[]): Promise<SkillWhitelistRequest> {
  const [own, skills] = await Promise.all([
    read(ApiClient.getTabSkillWhitelist(tabIds[0] ?? '')),
    readInstalledSkills(),
  ])
  return {
    type: 'skill-whitelist',
    tabIds,
    whitelist: own && (own.whitelist ?? []),
    skills,
  }
}

/** None when they can't be read. */
export async function readInstalledSkills(): Promise<InstalledSkill[]> {
  const answer = await read(ApiClient.skillManager({ action: 'list' }))
  return (answer?.skills as InstalledSkill[] | undefined) ?? []
}

/** Nothing when the call fails. */
async function read<Answer extends { success: boolean }>(
  call: Promise<Answer>,
): Promise<Exclude<Answer, Failure> | undefined> {
  const answer = await call.catch((error) => console.error(error))
  return answer?.success ? (answer as Exclude<Answer, Failure>) : undefined
}

/** Saves the same for one agent after the other, up to the first that fails. */
export async function saveForTabs(
  tabIds: readonly string[],
  save: (tabId: string) => Promise<Result>,
): Promise<void> {
  for (const tabId of tabIds) {
    const answer = await save(tabId)
    if (!answer.success) throw new Error(answer.error)
  }
}

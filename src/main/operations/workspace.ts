import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { WorkspaceSettings } from '#types/config.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const openStore = () => SystemConfigStore.getInstance()

type FolderChange = 'addSkillDir' | 'removeSkillDir' | 'setDefaultSkillDir'
type BoundaryChange = 'addWorkspaceDir' | 'removeWorkspaceDir'

const changeSkillFolders = (change: FolderChange) =>
  answerFailure(({ dir }: { dir?: string }) => {
    return { success: true, settings: openStore()[change](requireFolder(dir)) } as const
  })

/** Agents and histories hold on to the folders with which they began, so they start anew. */
const changeBoundary = (change: BoundaryChange) =>
  answerFailure(async ({ dir }: { dir?: string }) => {
    const settings = openStore()[change](requireFolder(dir))
    await getGatewayInstance()?.reloadWorkspaceConfig()
    return { success: true, settings } as const
  })

const isFolder = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const isFolderList = (value: unknown) => Array.isArray(value) && value.length > 0 && value.every(isFolder)

/** One that isn't a text would make the whole list unreadable. */
function requireFolder(value: unknown): string {
  if (!isFolder(value)) throw new TypeError('缺少目录')
  return value
}

/** The store writes field by field, so that nothing may be missing once it has begun. */
function isComplete(settings: Partial<WorkspaceSettings>): settings is WorkspaceSettings {
  const { workspaceDirs, skillDirs, knowledgeBaseDirManaged: _managed, ...folders } = settings
  const names = [
    'workspaceDir',
    'scriptDir',
    'defaultSkillDir',
    'imageDir',
    'memoryDir',
    'sessionDir',
  ] as const
  return (
    isFolderList(workspaceDirs) && isFolderList(skillDirs) && names.every((name) => isFolder(folders[name]))
  )
}

export const workspaceOperations = {
  'workspace:get-settings': answerFailure(() => {
    return { success: true, settings: openStore().getWorkspaceSettings() }
  }),
  'workspace:get-default-settings': answerFailure(() => {
    return { success: true, settings: openStore().getDefaultWorkspaceSettings() }
  }),
  'workspace:save-settings': answerFailure(async (settings) => {
    if (!isComplete(settings)) throw new Error('目录设置不完整，未保存')
    openStore().saveWorkspaceSettings(settings)
    await getGatewayInstance()?.reloadWorkspaceConfig()
    return { success: true }
  }),
  'workspace:add-skill-dir': changeSkillFolders('addSkillDir'),
  'workspace:remove-skill-dir': changeSkillFolders('removeSkillDir'),
  'workspace:set-default-skill-dir': changeSkillFolders('setDefaultSkillDir'),
  'workspace:add-workspace-dir': changeBoundary('addWorkspaceDir'),
  'workspace:remove-workspace-dir': changeBoundary('removeWorkspaceDir'),
} satisfies Group

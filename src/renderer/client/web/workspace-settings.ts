/*
 * Reads, changes and saves the `workspace` section of the configuration through `HttpApiClient`.
 * The changing members hand `changeWorkspaceSettings` a function that gets the stored settings and
 * returns the fields to replace. It merges them into the stored record and passes the whole to
 * `saveWorkspaceSettings`, so a change is a read followed by a write. The proposed defaults are
 * constants, picked by the configuration's `isDocker` flag.
 */
import type { WorkspaceSettings } from '#types/config.ts'
import { HttpApiClient } from './http-api-client.ts'

const NO_SETTINGS: WorkspaceSettings = {
  workspaceDir: '',
  workspaceDirs: [],
  scriptDir: '',
  skillDirs: [],
  defaultSkillDir: '',
  imageDir: '',
  memoryDir: '',
  sessionDir: '',
  knowledgeBaseDir: '',
  knowledgeBaseDirManaged: false,
}

export async function getWorkspaceSettings() {
  const { workspace } = await HttpApiClient.getConfig()
  // A missing section is answered as a complete record, so callers needn't handle its absence.
  return { success: true, settings: workspace ?? NO_SETTINGS }
}

export async function saveWorkspaceSettings(settings: WorkspaceSettings) {
  await HttpApiClient.updateConfig({ workspace: settings })
  return { success: true, settings }
}

/** Saves the settings as a whole with one change; none is saved when the change answers nothing. */
async function changeWorkspaceSettings(
  change: (settings: Partial<WorkspaceSettings>) => Partial<WorkspaceSettings> | undefined,
) {
  // Without a stored section the change gets an empty record, so the defaults in the callbacks'
  // parameters apply.
  const { workspace = {} as WorkspaceSettings } = await HttpApiClient.getConfig()
  const changes = change(workspace)
  return changes
    ? saveWorkspaceSettings({ ...workspace, ...changes })
    : { success: true, settings: workspace }
}

export const workspaceMembers = {
  getWorkspaceSettings,
  saveWorkspaceSettings,
  // A directory that is listed already makes the change answer undefined, so nothing is written.
  addSkillDir: (dir: string) =>
    changeWorkspaceSettings(({ skillDirs = [] }) =>
      skillDirs.includes(dir) ? undefined : { skillDirs: [...skillDirs, dir] },
    ),
  removeSkillDir: (dir: string) =>
    changeWorkspaceSettings(({ skillDirs = [] }) => ({
      skillDirs: skillDirs.filter((other) => other !== dir),
    })),
  setDefaultSkillDir: (dir: string) => changeWorkspaceSettings(() => ({ defaultSkillDir: dir })),
  // Without a stored list, the list starts from the single `workspaceDir`: `/a` and a new `/b`
  // give `/a`, `/b`.
  addWorkspaceDir: (dir: string) =>
    changeWorkspaceSettings(({ workspaceDir = '', workspaceDirs = [workspaceDir] }) => ({
      workspaceDirs: [...workspaceDirs, dir],
    })),
  removeWorkspaceDir: (dir: string) =>
    changeWorkspaceSettings(({ workspaceDirs = [] }) => {
      const remaining = workspaceDirs.filter((other) => other !== dir)
      // The first directory left becomes `workspaceDir`: removing `/a` from `/a`, `/b` makes it
      // `/b`, and removing the last one leaves it empty.
      return { workspaceDirs: remaining, workspaceDir: remaining[0] ?? '' }
    }),

  async getDefaultWorkspaceSettings() {
    const { isDocker = false } = await HttpApiClient.getConfig()
    return { success: true, isDocker, settings: isDocker ? CONTAINER_DEFAULTS : DEFAULTS }
  },
}

const CONTAINER_DEFAULTS: Omit<WorkspaceSettings, 'workspaceDirs'> = {
  workspaceDir: '/data/workspace',
  scriptDir: '/data/workspace/.korvane/scripts',
  skillDirs: ['/data/skills'],
  defaultSkillDir: '/data/skills',
  imageDir: '/data/workspace/.korvane/generated-images',
  memoryDir: '/data/memory',
  sessionDir: '/data/sessions',
  knowledgeBaseDir: '/data/knowledge-base',
  knowledgeBaseDirManaged: true,
}

const DEFAULTS: WorkspaceSettings = {
  workspaceDir: '~/',
  workspaceDirs: ['~/'],
  scriptDir: '~/.korvane/scripts',
  skillDirs: ['~/.agents/skills'],
  defaultSkillDir: '~/.agents/skills',
  imageDir: '~/.korvane/generated-images',
  memoryDir: '~/.korvane/memory',
  sessionDir: '~/.korvane/sessions',
  knowledgeBaseDir: '~/.korvane/knowledge-base',
  knowledgeBaseDirManaged: false,
}

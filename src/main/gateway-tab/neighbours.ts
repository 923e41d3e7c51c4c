import { realpathSync } from 'node:fs'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { getDockerWorkspaceDir, isDockerMode } from '#main/base/container.ts'
import { isDirectory } from '#main/base/files.ts'
import { canonicalizePathForBoundary, expandUserPath, isPathInsideBoundary } from '#main/base/paths.ts'

// What the registry needs of parts that aren't built yet, to be replaced here by exports of the real things.

/** The real path of an existing folder that a tab may work in, else nothing. */
export function resolveBoundFolderPath(folder: string): string | null {
  try {
    const resolved = folder.trim() && realpathSync.native(expandUserPath(folder))
    if (!resolved || !isDirectory(resolved)) return null
    const isAllowed =
      !isDockerMode() || isPathInsideBoundary(resolved, canonicalizePathForBoundary(getDockerWorkspaceDir()))
    return isAllowed ? resolved : null
  } catch {
    return null
  }
}

/** Stand-in: there are no scheduled tasks yet, so each request fails. */
export function createScheduledTaskTool(): Pick<AgentTool<{ action: string; taskId: string }>, 'execute'> {
  return {
    execute: async () => ({ content: [{ type: 'text', text: '错误: 定时任务功能尚未提供' }], isError: true }),
  }
}

/*
 * Builds the agent runtime of a tab from what the config store holds on it: a working folder, a
 * model profile and the fast mode. The profile lookup is exported on its own, while the folder
 * choice stays private and logs which source won. Both read the store at the moment of the call.
 */
import { AgentRuntime } from '#main/agent-runtime/runtime.ts'
import { getDockerWorkspaceDir, isDockerMode } from '#main/base/container.ts'
import { isPathInsideOrEqual } from '#main/base/paths.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { TabConfig } from '#main/database/tab-config.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelConfigProfile } from '#types/config.ts'

const logger = createLogger('Gateway')

/** The profile that the tab selected, else the default one. None when no profile is stored. */
export function getEffectiveProfile(tabId: string): ModelConfigProfile | null {
  const store = SystemConfigStore.getInstance()
  return store.getModelConfigProfile(store.getTabConfig(tabId)?.selectedModelConfigId ?? '')
}

/** Later changes of the tab's folders reach its agent only through a new runtime. */
export function createTabRuntime(tabId: string): AgentRuntime {
  const tab = SystemConfigStore.getInstance().getTabConfig(tabId)
  const runtime = new AgentRuntime(chooseWorkingFolder(tab), tabId, getEffectiveProfile(tabId) ?? undefined)
  if (tab?.fastMode) runtime.setFastMode(true)
  return runtime
}

function chooseWorkingFolder(tab: TabConfig | null): string {
  const container = isDockerMode() ? getDockerWorkspaceDir() : undefined
  const choose = (folder: string, source: string) => {
    logger.info(`使用工作目录: ${folder}${source}`)
    return folder
  }
  // In Docker mode a bound folder counts only if it is the container's workspace or lies inside
  // it. With a workspace of /work, a bound /work/a is taken, while /home/a gives way to the next
  // source.
  if (tab?.boundFolder && (!container || isPathInsideOrEqual(container, tab.boundFolder))) {
    return choose(tab.boundFolder, ' (Tab 绑定文件夹)')
  }
  if (tab?.workspaceDirs?.[0]) return choose(tab.workspaceDirs[0], ' (Tab 自定义)')
  if (container) return choose(container, ' (Docker)')
  return choose(SystemConfigStore.getInstance().getWorkspaceSettings().workspaceDir, '')
}

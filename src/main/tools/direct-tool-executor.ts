/*
 * Gives programs outside the app a list of tools and a way to run one of them. The tools are
 * loaded on first use and kept until the settings they depend on change, which is noticed by
 * comparing a key at each request. A run gets the tools first, then checks the paths, and only
 * then validates the arguments and executes.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { executeDirectTool, summarizeTools, type ToolSummary } from './direct-tool.ts'
import { assertExternalToolPaths } from './direct-tool-boundary.ts'
import { ToolLoader } from './registry/tool-loader.ts'

/** Runs single tools for other programs. Its tools belong to no tab. */
export class SystemDirectToolExecutor {
  /** With what they were made for. */
  #loaded: { key: string; tools: AgentTool[] } | undefined
  /**
   * Set just while a load is under way, so that calls at the same time wait for one load.
   */
  #loading: Promise<AgentTool[]> | undefined

  async executeDirectTool(toolName: string, args: Record<string, unknown>, signal?: AbortSignal) {
    const tools = await this.getTools()
    // Must stay before the run, since the arguments are still untouched here and nothing has
    // happened yet.
    await assertExternalToolPaths(toolName, args)
    return executeDirectTool(tools, toolName, args, signal)
  }

  async getDirectToolSummaries(): Promise<ToolSummary[]> {
    return summarizeTools(await this.getTools())
  }

  /** Made anew once the folders or the switched-off tools have changed. */
  async getTools(): Promise<AgentTool[]> {
    const store = SystemConfigStore.getInstance()
    const { workspaceDir, workspaceDirs } = store.getWorkspaceSettings()
    // Sorted, so that the same switched-off tools in another order don't cause a reload.
    const key = JSON.stringify([workspaceDir, workspaceDirs, store.getDisabledTools().toSorted()])
    if (this.#loaded?.key === key) return this.#loaded.tools

    this.#loading ??= new ToolLoader(workspaceDir, '')
      .loadAllTools(store)
      .then((tools) => {
        // Stored under the key the load began with. If the settings change meanwhile, the next
        // call finds a different key and loads again.
        this.#loaded = { key, tools }
        return tools
      })
      .finally(() => {
        // Also cleared after a failure, so the next call tries anew instead of getting the old
        // error.
        this.#loading = undefined
      })
    return this.#loading
  }
}

export function createSystemDirectToolExecutor(): SystemDirectToolExecutor {
  return new SystemDirectToolExecutor()
}

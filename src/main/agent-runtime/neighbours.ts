import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { McpInvocationSource } from '#main/base/gateway.ts'
import { resolveWorkspacePath } from '#main/base/paths.ts'
import { assertPathAllowed } from '#main/utils/path-security.ts'
import type { McpToolTaskScope, McpToolViewController as McpToolViewControllerContract } from './contract.ts'

// What the runtime needs of other subsystems. The part up to the line below is built; the rest are stand-ins, each
// to be replaced here by an export of the real thing once its subsystem is built.

export { getGatewayInstance } from '#main/base/gateway-slot.ts'
export { shouldUseServerBilling } from '#main/model-quota/server-billing.ts'
export { buildRuntimeLine, buildRuntimeParams, buildTimeSection } from '#main/prompts/runtime-section.ts'
export { buildSystemPrompt } from '#main/prompts/system-prompt.ts'
export { buildWorkspaceSection } from '#main/prompts/workspace-section.ts'
export { extractBashMutationPaths } from '#main/tools/bash-mutation-paths.ts'
export { executeDirectTool } from '#main/tools/direct-tool.ts'
export { getMemoryContent } from '#main/tools/memory-tool/memory-files.ts'
export {
  OperationTracker,
  wrapToolWithAbortSignal,
  wrapToolWithDuplicateDetection,
} from '#main/tools/tool-abort.ts'
export { isAllowedFileDrawerFile } from '#main/utils/file-drawer-path.ts'

/** Where a file tool's path leads. Fails when the tab bound for path checks may not go there. */
export function resolveMutationPath(filePath: string, workspaceDir: string): string {
  const resolved = resolveWorkspacePath(filePath, workspaceDir)
  assertPathAllowed(resolved)
  return resolved
}

// ---------------------------------------------------------------------------------------------- Stand-ins

/** Stand-in: tasks begin and end, without any MCP tool. */
export const McpToolViewController: new (sessionId: string) => McpToolViewControllerContract = class {
  #scope: McpToolTaskScope | undefined

  beginTask(source: McpInvocationSource, runId: string, _restore?: McpToolTaskScope): McpToolTaskScope {
    this.#scope = { source, runId, catalogVersion: 0, availabilityRevision: 0, workingRefs: [] }
    return this.#scope
  }

  endTask(runId = this.#scope?.runId): void {
    if (runId === this.#scope?.runId) this.#scope = undefined
  }

  getActiveScope(): McpToolTaskScope | undefined {
    return this.#scope
  }

  getActiveRunId(): string | undefined {
    return this.#scope?.runId
  }

  invalidate(): void {}

  setSessionId(_sessionId: string): void {
    this.#scope = undefined
  }

  getCurrentTools(): AgentTool[] {
    return []
  }

  prepareNextTurn(_runId: string): AgentTool[] {
    return []
  }

  getSystemPromptCatalog(): string {
    return ''
  }

  assertToolCallAllowed(_agentToolName: string): void {}
}

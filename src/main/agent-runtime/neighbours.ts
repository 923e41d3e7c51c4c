import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { McpInvocationSource } from '#main/base/gateway.ts'
import type { McpToolTaskScope, McpToolViewController as McpToolViewControllerContract } from './contract.ts'

// What the runtime needs of subsystems that aren't built yet. Once one is, import the real thing where it's used.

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

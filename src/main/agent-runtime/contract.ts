import type { AgentLoop, AgentLoopContext, AgentTool, RuntimeModel } from '#main/agent-loop/contract.ts'
import type { McpInvocationSource } from '#main/base/gateway.ts'

/** Holds the tab's current agent. All parts of a runtime share it, so a rebuilt agent is seen by all at once. */
export interface InstanceManager {
  agent?: AgentLoop
}

/** What the parts of one runtime share. A change of the model or the tab is made here, in place, and nowhere else. */
export interface RuntimeConfig {
  workspaceDir: string
  /** The tab's id. */
  sessionId: string
  model: RuntimeModel
  apiKey: string
  /** `korvane` for the hosted gateway. Empty when it isn't known. */
  providerType: string
}

/** What a runtime adds to the hooks of every agent it builds. */
export interface RuntimeToolHooks {
  /** Fails to refuse the call. */
  beforeToolCall?(toolName: string): Promise<void>
  /** Answers the context for the run's next model request, or nothing to keep it. */
  prepareNextTurnWithContext?(
    context: AgentLoopContext,
    signal?: AbortSignal,
  ): Promise<AgentLoopContext | undefined>
}

/** The MCP tools that one run has loaded so far. */
export interface McpToolTaskScope {
  source: McpInvocationSource
  runId: string
  catalogVersion: number
  availabilityRevision: number
  workingRefs: McpToolReference[]
}

export interface McpToolReference {
  serverId: string
  serverNamespace: string
  originalToolName: string
  agentToolName: string
  schemaDigest: string
}

/** Decides which MCP tools the tab's agent may call in its current run. */
export interface McpToolViewController {
  /** Ends any earlier task. `restore` brings back the tools of an earlier scope that are still allowed. */
  beginTask(source: McpInvocationSource, runId: string, restore?: McpToolTaskScope): McpToolTaskScope
  /** With a run id, ends the task only when it is that run's. */
  endTask(runId?: string): void
  getActiveScope(): McpToolTaskScope | undefined
  getActiveRunId(): string | undefined
  /** The catalogue has changed: the next turn takes the changes over. */
  invalidate(): void
  setSessionId(sessionId: string): void
  /** Empty without an active task. */
  getCurrentTools(): AgentTool[]
  /** Fails when the run's task has ended. */
  prepareNextTurn(runId: string): AgentTool[]
  /** Empty when the run's source may use no MCP tool. */
  getSystemPromptCatalog(): string
  /** Fails when the tool is an MCP tool that may not be called now. */
  assertToolCallAllowed(agentToolName: string): void
}

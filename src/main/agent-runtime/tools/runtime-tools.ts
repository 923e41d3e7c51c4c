import type { AgentLoopContext, AgentTool } from '#main/agent-loop/contract.ts'
import type {
  McpToolTaskScope,
  McpToolViewController as McpToolViewControllerContract,
  RuntimeConfig,
} from '#main/agent-runtime/contract.ts'
import { McpToolViewController } from '#main/agent-runtime/neighbours.ts'
import type { McpInvocationSource } from '#main/base/gateway.ts'
import { OperationTracker } from '#main/tools/tool-abort.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { withDefaultSequentialExecution } from './tool-guard.ts'
import { wrapRuntimeTools } from './tool-wrapping.ts'

const logger = createLogger('AgentRuntime')

/** What the tab's agent may call: the built-in tools, and the MCP tools of the running task. */
export class RuntimeTools {
  readonly operationTracker = new OperationTracker()
  readonly #mcp: McpToolViewControllerContract
  readonly #runtimeConfig: RuntimeConfig
  readonly #onChange: (tools: AgentTool[]) => void
  #originals: AgentTool[] = []
  #wrappedBuiltins: AgentTool[] = []
  #current: AgentTool[] = []

  constructor(runtimeConfig: RuntimeConfig, onChange: (tools: AgentTool[]) => void) {
    this.#mcp = new McpToolViewController(runtimeConfig.sessionId)
    this.#runtimeConfig = runtimeConfig
    this.#onChange = onChange
  }

  /** The built-in tools as they were loaded. */
  get originals(): readonly AgentTool[] {
    return this.#originals
  }

  get current(): AgentTool[] {
    return this.#current
  }

  setBuiltins(tools: AgentTool[]): void {
    this.#originals = tools
    this.#wrappedBuiltins = this.#wrap(tools)
    this.#applyMcpView()
  }

  /** Ends the task too: it belonged to the old tab. */
  setSessionId(sessionId: string): void {
    this.#mcp.setSessionId(sessionId)
  }

  beginMcpTask(source: McpInvocationSource, runId: string, restore?: McpToolTaskScope): McpToolTaskScope {
    const scope = this.#mcp.beginTask(source, runId, restore)
    this.#applyMcpView()
    return scope
  }

  /** Without a run id, ends any task. */
  endMcpTask(runId?: string): void {
    this.#mcp.endTask(runId)
    this.#applyMcpView()
  }

  getMcpTaskScope(): McpToolTaskScope | undefined {
    return this.#mcp.getActiveScope()
  }

  getMcpCatalog(): string {
    return this.#mcp.getSystemPromptCatalog()
  }

  /** The next model request takes over what has changed. */
  invalidateMcpView(): void {
    this.#mcp.invalidate()
  }

  /** Fails for an MCP tool that may not be called any more. */
  async assertCallAllowed(toolName: string): Promise<void> {
    this.#mcp.assertToolCallAllowed(toolName)
  }

  async prepareNextTurn(context: AgentLoopContext): Promise<AgentLoopContext | undefined> {
    const runId = this.#mcp.getActiveRunId()
    if (runId === undefined) return undefined
    try {
      this.#combine(this.#mcp.prepareNextTurn(runId))
    } catch (error) {
      logger.warn('MCP 下一轮 Tool 视图更新失败，回退到仅内置 Tool:', error)
      this.#combine([])
    }
    return { ...context, tools: this.#current }
  }

  #applyMcpView(): void {
    this.#combine(this.#mcp.getCurrentTools())
  }

  #combine(mcpTools: AgentTool[]): void {
    this.#current = [...this.#wrappedBuiltins, ...this.#wrap(withDefaultSequentialExecution(mcpTools))]
    this.#onChange(this.#current)
  }

  #wrap(tools: AgentTool[]): AgentTool[] {
    return wrapRuntimeTools(tools, this.operationTracker, this.#runtimeConfig)
  }
}

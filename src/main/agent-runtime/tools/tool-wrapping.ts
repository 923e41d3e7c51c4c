/*
 * Puts layers around a tool's execute. In a call to another agent the caller's name is added
 * first, then the start is logged, then repeated calls are looked for, and the sandboxed tool
 * comes last; the result or error travels back through the logging, which notes how long it took.
 * The name is the title of the session's tab, found through the global gateway, and the call goes
 * on without it if there is none.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { RuntimeConfig } from '#main/agent-runtime/contract.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { sandboxCustomerCommands } from '#main/customer-sandbox/customer-tools.ts'
import { type OperationTracker, wrapToolWithDuplicateDetection } from '#main/tools/tool-abort.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('AgentRuntime')

/** What every tool of a runtime gets, whether built in or of an MCP server. */
export function wrapRuntimeTools(
  tools: AgentTool[],
  operationTracker: OperationTracker,
  runtimeConfig: RuntimeConfig,
): AgentTool[] {
  return tools.map((tool) => {
    const sandboxed = sandboxCustomerCommands(tool, runtimeConfig)
    // Logging stands outside the duplicate detection, so a repeated call that is held back still
    // leaves its start and end in the log.
    const wrapped = wrapToolWithExecutionLogging(wrapToolWithDuplicateDetection(sandboxed, operationTracker))
    return tool.name === 'cross_agent_call' ? wrapToolWithAgentNameInjection(wrapped, runtimeConfig) : wrapped
  })
}

/** Names the arguments, never their values: those hold file contents, prompts and keys. */
function wrapToolWithExecutionLogging(tool: AgentTool): AgentTool {
  const toolName = tool.name
  return {
    ...tool,
    async execute(toolCallId, params, signal, onUpdate) {
      const start = Date.now()
      logger.info('TOOL_EXECUTE_START', {
        toolName,
        toolCallId,
        executionMode: tool.executionMode ?? 'default',
        argKeys: Object.keys(params ?? {}),
        timestamp: new Date(start).toISOString(),
      })
      try {
        const result = await tool.execute(toolCallId, params, signal, onUpdate)
        const durationMs = Date.now() - start
        // This is the result's own flag; a missing one is logged as false, and the text isn't
        // searched for an error.
        const isError = Boolean(result.isError)
        logger.info('TOOL_EXECUTE_END', { toolName, toolCallId, durationMs, isError })
        return result
      } catch (error) {
        logger.error('TOOL_EXECUTE_ERROR', { toolName, toolCallId, durationMs: Date.now() - start, error })
        // Passed on unchanged, as the logging must not turn a failure into a result.
        throw error
      }
    },
  }
}

/** The agent that is called learns who is calling. */
function wrapToolWithAgentNameInjection(tool: AgentTool, runtimeConfig: RuntimeConfig): AgentTool {
  return {
    ...tool,
    execute(toolCallId, params, signal, onUpdate) {
      const senderAgentName = findAgentName(runtimeConfig.sessionId)
      // A copy leaves the caller's params as they are, and the name found here replaces a
      // senderAgentName that the params may already hold.
      const namedParams = senderAgentName === undefined ? params : { ...params, senderAgentName }
      return tool.execute(toolCallId, namedParams, signal, onUpdate)
    },
  }
}

function findAgentName(sessionId: string): string | undefined {
  const gateway = getGatewayInstance()
  if (!gateway) {
    logger.warn('⚠️ Gateway 实例为 null,无法注入 senderAgentName')
    return undefined
  }
  const tabs = gateway.getAllTabs()
  const title = tabs.find((tab) => tab.id === sessionId)?.title
  if (title === undefined) {
    const list = tabs.map((tab) => `${tab.id}(${tab.title})`).join(', ')
    logger.warn(`⚠️ 未找到 Tab ${sessionId},无法注入 senderAgentName: ${list}`)
  } else {
    logger.info(`🏷️ 注入 senderAgentName: ${title}`)
  }
  return title
}

/*
 * Wraps the `bash` tool so that each call, by the tab's session id, either goes on to the tool's
 * own `execute` or runs in the sandbox under freshly read rules.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { CommandOutput, describeCommandResult } from '#main/tools/exec-tool/command-output.ts'
import { isCustomerServiceTab, readCustomerRules } from './customer-tab.ts'
import { runCustomerCommand } from './run-customer-command.ts'

interface CurrentTab {
  readonly sessionId: string
  readonly workspaceDir: string
}

/** Runs the commands of tabs that customers drive in the sandbox, and those of all others as before. */
export function sandboxCustomerCommands(tool: AgentTool, tab: CurrentTab): AgentTool {
  if (tool.name !== 'bash') return tool
  return {
    ...tool,
    async execute(toolCallId, params, signal, onUpdate) {
      if (!isCustomerServiceTab(tab.sessionId)) return tool.execute(toolCallId, params, signal, onUpdate)
      const { command, timeout } = params
      const output = new CommandOutput()
      const rules = readCustomerRules(tab.sessionId, tab.workspaceDir)
      const outcome = await runCustomerCommand(String(command ?? ''), rules, {
        onOutput: (text) => output.add(text),
        signal,
        timeout: typeof timeout === 'number' ? timeout : undefined,
      })
      // An abort by the caller ends the call with an error here. The sandbox's own time limit
      // never touches this signal, so a timeout still yields a described result.
      signal?.throwIfAborted()
      return describeCommandResult(output, outcome)
    },
  }
}

import type { AgentTool } from '#main/agent-loop/contract.ts'
import { CommandOutput, describeCommandResult } from '#main/tools/exec-tool/command-output.ts'
import { isCustomerServiceTab, readCustomerRules } from './customer-tab.ts'
import { createCustomerCommandRunner } from './run-customer-command.ts'

interface CurrentTab {
  readonly sessionId: string
  readonly workspaceDir: string
}

/** Runs the commands of tabs that customers drive in the sandbox, and those of all others as before. */
export function sandboxCustomerCommands(tool: AgentTool, tab: CurrentTab): AgentTool {
  if (tool.name !== 'bash') return tool
  const runCommand = createCustomerCommandRunner(() => readCustomerRules(tab.sessionId, tab.workspaceDir))
  return {
    ...tool,
    async execute(toolCallId, params, signal, onUpdate) {
      if (!isCustomerServiceTab(tab.sessionId)) return tool.execute(toolCallId, params, signal, onUpdate)
      const { command, timeout } = params
      const output = new CommandOutput()
      const decoder = new TextDecoder()
      const outcome = await runCommand(String(command ?? ''), tab.workspaceDir, {
        onData: (data) => output.add(decoder.decode(data, { stream: true })),
        ...(signal && { signal }),
        ...(typeof timeout === 'number' && { timeout }),
      })
      signal?.throwIfAborted()
      return describeCommandResult(output, outcome)
    },
  }
}

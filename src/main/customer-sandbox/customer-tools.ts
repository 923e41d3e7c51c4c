import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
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
      const output = createOutputBuffer()
      const { exitCode } = await runCommand(String(command ?? ''), tab.workspaceDir, {
        onData: output.add,
        ...(signal && { signal }),
        ...(typeof timeout === 'number' && { timeout }),
      })
      signal?.throwIfAborted()
      return describeOutcome(output.read(), exitCode)
    },
  }
}

const MAX_OUTPUT_BYTES = 50 * 1024

/** Keeps the end, where results and errors stand. */
function createOutputBuffer() {
  let kept = Buffer.alloc(0)
  let isCut = false
  return {
    add(data: Uint8Array): void {
      const all = Buffer.concat([kept, data])
      isCut ||= all.length > MAX_OUTPUT_BYTES
      kept = all.subarray(-MAX_OUTPUT_BYTES)
    },
    read: () => (isCut ? '…\n' : '') + kept.toString().trim(),
  }
}

function describeOutcome(output: string, exitCode: number | null): ToolResult {
  const reason = exitCode === null ? '命令执行超时，已强制终止' : `Command exited with code ${exitCode}`
  const text =
    exitCode === 0 ? output || '✅ 命令执行成功（无输出）' : [output, reason].filter(Boolean).join('\n\n')
  return { content: [{ type: 'text', text }], ...(exitCode !== 0 && { isError: true }) }
}

import type { AgentTool } from '#main/agent-loop/contract.ts'

/** A tool that takes any arguments and, unless told otherwise, answers that it is done. */
export function createTool(name: string, execute?: AgentTool['execute']): AgentTool {
  return {
    name,
    label: name,
    description: name,
    parameters: { type: 'object' },
    executionMode: 'sequential',
    execute: execute ?? (async () => ({ content: [{ type: 'text', text: `${name} 完成` }] })),
  }
}

import type { ToolResult } from '#main/agent-loop/contract.ts'

/** The model reads the text, the page and other programs the bare reason. */
export function createFailedResult(text: string, error?: string): ToolResult {
  return { content: [{ type: 'text', text }], details: { success: false, error }, isError: true }
}

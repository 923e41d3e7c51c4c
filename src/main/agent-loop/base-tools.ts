import type { AgentTool } from './contract.ts'

// The signatures of the tools that work on files and run commands. The tools themselves aren't built yet: they come
// with the file tools and the shell tool, which wrap them.

export interface BaseToolFactories {
  createReadTool(workspaceDir: string): AgentTool<ReadToolParams>
  createWriteTool(workspaceDir: string): AgentTool<WriteToolParams>
  createEditTool(workspaceDir: string): AgentTool<EditToolParams>
  createBashTool(workspaceDir: string, runCommand: CommandRunner): AgentTool<BashToolParams>
}

export type ReadToolParams = {
  path: string
  /** The first line to read, counted from 1. */
  offset?: number
  /** How many lines to read. */
  limit?: number
}

export type WriteToolParams = {
  path: string
  content: string
}

export type EditToolParams = {
  path: string
  /** Every `oldText` must occur exactly once in the file. */
  edits: { oldText: string; newText: string }[]
}

export type BashToolParams = {
  command: string
  /** Seconds. */
  timeout?: number
}

export type CommandRunner = (
  command: string,
  workspaceDir: string,
  options: {
    onData: (data: Uint8Array) => void
    signal?: AbortSignal
    timeout?: number
  },
) => Promise<{ exitCode: number | null }>

import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { ModelConfig } from '#types/config.ts'

/** Makes the tools of one subsystem, anew for each tab. */
export interface ToolPlugin {
  metadata: {
    /** In kebab case, and not the name of a tool: one plugin may make several. */
    id: string
    name: string
    description: string
    version: string
    author?: string
    category?: 'system' | 'ai' | 'network' | 'file' | 'custom'
    tags?: string[]
    requiresConfig?: boolean
  }
  /** An empty list means that there is nothing to offer in this setting. */
  create(options: ToolPluginOptions): AgentTool | AgentTool[] | Promise<AgentTool | AgentTool[]>
  validateConfig?(config: unknown): { valid: boolean }
  /** Comes before `create`, but only for a plugin that was loaded from a file. */
  initialize?(options: ToolPluginOptions): Promise<void>
  cleanup?(): Promise<void>
}

/**
 * The tab that the tools are for. Settings that may change while it is open (keys, profiles, the language) are read
 * at each call, not kept.
 */
export interface ToolPluginOptions {
  /** Where the tab's relative paths start. */
  workspaceDir: string
  /** The tab's id; empty for tools that are called from outside any tab. */
  sessionId: string
  configStore?: SystemConfigStore
  /** The model that the tab uses at the moment of the call. */
  getCurrentModelConfig?: () => ModelConfig
  /** Its entry in a tools-config file, for a plugin that was loaded from a file. */
  config?: unknown
}

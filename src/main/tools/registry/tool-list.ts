import { scheduledTaskToolPlugin } from '#main/scheduled-tasks/scheduled-task-tool.ts'
import { chatToolPlugin } from '#main/tools/chat-tool/chat-tool.ts'
import { commandToolPlugin } from '#main/tools/command-tool/command-tool.ts'
import { crossAgentCallToolPlugin } from '#main/tools/cross-agent-call-tool/cross-agent-call-tool.ts'
import { execToolPlugin } from '#main/tools/exec-tool/exec-tool.ts'
import { fileToolPlugin } from '#main/tools/file-tool/file-tool.ts'
import { memoryToolPlugin } from '#main/tools/memory-tool/memory-tool.ts'
import { readAgentContextToolPlugin } from '#main/tools/read-agent-context-tool/read-agent-context-tool.ts'
import { textSearchToolPlugin } from '#main/tools/text-search/text-search-tool.ts'
import type { ChatPlatform } from './connected-platforms.ts'
import type { ToolPlugin, ToolPluginOptions } from './tool-interface.ts'

export interface ToolListRow {
  plugin: ToolPlugin
  /** Whether the tab gets the plugin's tools. Without it, every tab does. */
  isAvailable?(setting: ToolSetting): boolean
}

/** What decides on a tab's tools. It is read when the tab's list is built, not while the tab lives. */
export interface ToolSetting extends ToolPluginOptions {
  /** False for a tool that the user switched off. Only tools that the settings offer a switch for ask this. */
  isSwitchedOn(toolName: string): boolean
  isConnected(platform: ChatPlatform): boolean
}

/** All built-in tools, in the order in which the models see them. */
export const TOOL_LIST: readonly ToolListRow[] = [
  { plugin: fileToolPlugin },
  { plugin: execToolPlugin },
  { plugin: scheduledTaskToolPlugin },
  { plugin: memoryToolPlugin },
  { plugin: chatToolPlugin, isAvailable: ({ configStore }) => configStore !== undefined },
  { plugin: crossAgentCallToolPlugin },
  { plugin: readAgentContextToolPlugin },
  { plugin: commandToolPlugin },
  { plugin: textSearchToolPlugin },
]

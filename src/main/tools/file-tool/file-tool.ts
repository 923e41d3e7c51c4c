/*
 * Bundles the read, write and edit tools into one plugin, all bound to the same workspace folder.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { ensureDirectoryExists } from '#main/base/files.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { createEditTool } from './edit-tool.ts'
import { createReadTool } from './read-tool.ts'
import { createWriteTool } from './write-tool.ts'

const logger = createLogger('File Tool')

export const fileToolPlugin: ToolPlugin = {
  metadata: {
    id: 'file',
    name: '文件操作',
    version: '1.0.0',
    description: '文件读取、写入、编辑，带路径安全检查',
    author: 'Korvane',
    category: 'file',
    tags: ['file', 'read', 'write', 'edit'],
  },
  create: ({ workspaceDir }) => getFileTools(workspaceDir),
}

export function getFileTools(workspaceDir: string): AgentTool[] {
  // The folder is ensured before any tool is made, as relative paths of the tools start from it. A
  // false answer is taken as newly created, and only that is logged.
  if (!ensureDirectoryExists(workspaceDir)) logger.info(`已创建工作区目录: ${workspaceDir}`)
  return [createReadTool(workspaceDir), createWriteTool(workspaceDir), createEditTool(workspaceDir)]
}

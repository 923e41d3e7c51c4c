/*
 * Builds the tool that writes a whole file. The arguments are normalized first, then the path is
 * resolved against the workspace folder, and the write runs as a callback of changeFile, whose
 * result is handed on as fileChange.
 */
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { resolveMutationPath } from '#main/tools/mutation-path.ts'
import { changeFile } from './change-file.ts'
import { normalizeToolParams } from './file-arguments.ts'
import { writeAllowedFile } from './write-allowed-file.ts'

export type WriteParams = {
  path: string
  content: string
}

/** Relative paths start from the folder. */
export function createWriteTool(workspaceDir: string): AgentTool<WriteParams> {
  return {
    name: 'write',
    label: 'Write',
    description:
      '把完整内容写入文件。文件不存在时创建（包括缺少的目录），已存在时整体覆盖。只修改一部分内容请用 edit。',
    parameters: {
      type: 'object',
      required: ['path', 'content'],
      properties: {
        path: { type: 'string', description: '文件路径' },
        content: { type: 'string', description: '要写入的完整内容' },
      },
    },
    prepareArguments: (args) => normalizeToolParams(args) as WriteParams,
    async execute(toolCallId, { path, content }, signal) {
      const file = resolveMutationPath(path, workspaceDir)
      const fileChange = await changeFile(toolCallId, path, file, async () => {
        // Checked when the callback runs, right before the write. The write itself gets no signal,
        // so once begun it isn't cancelled.
        signal?.throwIfAborted()
        await writeAllowedFile(file, Buffer.from(content))
      })
      return {
        content: [{ type: 'text', text: `✅ 已写入文件: ${path}` }],
        details: { success: true, fileChange },
      }
    },
  }
}

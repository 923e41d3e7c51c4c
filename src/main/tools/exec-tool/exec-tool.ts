/*
 * Offers the agent a `bash` tool that runs one command and reports its output and the files it
 * changed. A call passes the guards first, then the write targets are read from the command line
 * and checked, and their snapshots taken. While the command runs, its output collects in one
 * `CommandOutput`, which both the progress updates and the final result read. After a success the
 * targets are captured again and compared with the earlier snapshots.
 */
import type { AgentTool, ToolResult } from '#main/agent-loop/contract.ts'
import { extractBashMutationPaths } from '#main/tools/bash-mutation-paths.ts'
import { findCommandPathOutsideBoundary } from '#main/tools/command-boundary.ts'
import { captureFileSnapshot, createFileChange } from '#main/tools/file-change-capture.ts'
import type { ToolPlugin } from '#main/tools/registry/tool-interface.ts'
import { assertPathAllowed, getBoundaryForTab } from '#main/utils/path-security.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { FileSnapshot } from '#types/file-change.ts'
import { assertCommandMayRun } from './command-guards.ts'
import { CommandOutput, describeCommandResult } from './command-output.ts'
import { runCommand } from './run-command.ts'

const logger = createLogger('exec-tool')

/** How often the running command's step shows new output, in milliseconds. */
const UPDATE_INTERVAL = 200

/** Nobody reads the changes of more files in one step. */
const MAX_SNAPSHOTS = 100

export const execToolPlugin: ToolPlugin = {
  metadata: {
    id: 'exec',
    name: '命令执行',
    version: '1.0.0',
    description: 'Shell 命令执行，带安全检查和环境变量注入',
    author: 'Korvane',
    category: 'system',
    tags: ['bash', 'exec', 'shell', 'command'],
  },
  create: ({ workspaceDir }) => createBashTool(workspaceDir),
}

export type BashParams = {
  command: string
  /** Seconds. */
  timeout?: number
}

/** Commands start in the folder. */
export function createBashTool(workspaceDir: string): AgentTool<BashParams> {
  return {
    name: 'bash',
    label: 'Bash',
    description:
      '在当前工作目录中执行一条 shell 命令，返回标准输出和标准错误。每次调用都是新的 shell，没有标准输入，不能执行交互式命令。输出过长时只保留开头和结尾。需要持续运行的程序（如开发服务器）请放到后台执行，并把输出重定向到文件。',
    parameters: {
      type: 'object',
      required: ['command'],
      properties: {
        command: { type: 'string', description: '要执行的 shell 命令' },
        timeout: { type: 'number', description: '超时时间（秒），默认 3600' },
      },
    },
    async execute(toolCallId, { command, timeout }, signal, onUpdate) {
      assertCommandMayRun(command)
      const targets = await findWriteTargets(command, workspaceDir)
      // Has to happen before the shell starts; later the old contents are gone.
      const before = targets.map(captureFileSnapshot)

      const output = new CommandOutput()
      const progress = createProgress(output, onUpdate)
      // `stop` runs on failure too, so no update fires after the call has ended. No output is
      // passed on after that, so none gets scheduled again.
      const outcome = await runCommand(command, workspaceDir, {
        timeout,
        signal,
        onOutput(text) {
          output.add(text)
          progress.schedule()
        },
      }).finally(progress.stop)
      // A cancelled run resolves like others, with a cause. This turns it into the rejection that
      // callers of an aborted call get.
      signal?.throwIfAborted()

      const result = describeCommandResult(output, outcome)
      // A failed command lists no file changes, even if it wrote some before failing.
      if (result.isError) return result
      const after = targets.map(captureFileSnapshot)
      // Both lists follow the order of `targets`, so an index pairs them. It also keeps ids apart
      // within one millisecond: index 1 ends in `-1`, index 0 has no suffix.
      const fileChanges = targets.flatMap((target, index) => {
        const [old, current] = [before[index]!, after[index]!]
        return isChanged(old, current)
          ? createFileChange(toolCallId, target, target, old, current, index)
          : []
      })
      return fileChanges.length > 0
        ? { ...result, details: { fileChange: fileChanges[0], fileChanges } }
        : result
    },
  }
}

/**
 * Fails when the tab may not write one of them. Texts and programs hold signs that only look like a redirection, as in
 * `=> /a/`: the closer reading of the command tells.
 */
async function findWriteTargets(command: string, workspaceDir: string): Promise<string[]> {
  const targets = extractBashMutationPaths(command, workspaceDir)
  const { allows } = getBoundaryForTab()
  const refused = targets.find((target) => !allows(target))
  // The closer reading is done only when the quick one found a refused path. If it finds nothing,
  // that path counts as a misreading and the filter below drops it.
  if (refused !== undefined && (await findCommandPathOutsideBoundary(command, workspaceDir))) {
    assertPathAllowed(refused)
  }
  // Filtered before it is cut, so refused paths don't use up the 100 places.
  return targets.filter(allows).slice(0, MAX_SNAPSHOTS)
}

/** What couldn't be captured may have changed. */
function isChanged(before: FileSnapshot, after: FileSnapshot): boolean {
  // Limitations come first because such snapshots carry no content: two of a file that is too
  // large would otherwise look equal. The time of modification is left out, so rewriting the same
  // text is no change.
  return (
    before.limitation !== undefined ||
    after.limitation !== undefined ||
    before.exists !== after.exists ||
    before.content !== after.content
  )
}

function createProgress(output: CommandOutput, onUpdate?: (partialResult: ToolResult) => void) {
  let timer: NodeJS.Timeout | undefined
  const report = () => {
    // Cleared before reporting, so that output arriving from now on can schedule the next update.
    timer = undefined
    // This runs in a timer's callback, where an error would reach no caller and could end the
    // process.
    try {
      onUpdate?.({ content: [{ type: 'text', text: output.read() }] })
    } catch (error) {
      logger.warn('输出推送失败:', getErrorMessage(error))
    }
  }
  return {
    schedule() {
      // A waiting timer is kept, not restarted: pieces at 0, 50 and 150 ms share one update at 200
      // ms, and steady output can't postpone it for ever.
      if (onUpdate) timer ??= setTimeout(report, UPDATE_INTERVAL)
    },
    // What came since the last update isn't lost; the final result holds it.
    stop: () => clearTimeout(timer),
  }
}

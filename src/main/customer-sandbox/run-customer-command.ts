import { isDirectory } from '#main/base/files.ts'
import { TIMEOUTS } from '#main/base/timeouts.ts'
import type { CommandOptions, CommandOutcome } from '#main/tools/exec-tool/run-command.ts'
import { getShellPathFromLoginShell } from '#main/utils/shell-env/shell-env.ts'
import { readCustomerLine } from './customer-sandbox.ts'
import { type CustomerRules, prepareCommand } from './prepared-command.ts'
import { runPipeline } from './run-pipeline.ts'

/** What shells answer for a command that may not be run. */
const EXIT_REFUSED = 126

/** A customer waits for the answer, and some programs only end when they are stopped. */
const DEFAULT_DURATION = 10 * 60_000

/** Runs a customer's line program by program, without any shell and in an environment that holds no keys. */
export async function runCustomerCommand(
  line: string,
  rules: CustomerRules,
  { onOutput, signal, timeout }: CommandOptions,
): Promise<CommandOutcome> {
  const refuse = (reason: string) => {
    onOutput(`${reason}\n`)
    return { exitCode: EXIT_REFUSED }
  }
  const parsed = readCustomerLine(line)
  if ('reason' in parsed) return refuse(parsed.reason)

  const duration = timeout && timeout > 0 ? timeout * 1000 : DEFAULT_DURATION
  const limit = AbortSignal.timeout(Math.min(duration, TIMEOUTS.EXEC_TOOL_TIMEOUT))
  const run = {
    searchPath: await getShellPathFromLoginShell({ env: process.env }),
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
    onOutput,
  }
  let folder = rules.workspaceDir
  let exitCode = 0
  for (const { after, commands } of parsed.pipelines) {
    if (after !== 'any' && (after === 'success') !== (exitCode === 0)) continue
    const stages = []
    for (const command of commands) {
      const prepared = prepareCommand(command, folder, rules)
      if (prepared.kind === 'refused') return refuse(prepared.reason)
      // In a pipe, a change of the folder is the command's own affair.
      if (prepared.kind === 'program') stages.push({ ...prepared, ...command })
      else if (commands.length === 1) {
        exitCode = isDirectory(prepared.folder) ? 0 : 1
        if (exitCode === 0) folder = prepared.folder
      }
    }
    if (stages.length === 0) continue
    const code = await runPipeline(stages, { ...run, folder })
    if (code === null) return { exitCode: null, cause: '命令执行超时，已强制终止' }
    exitCode = code
  }
  return { exitCode }
}

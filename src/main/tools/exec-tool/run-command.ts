import { spawn } from 'node:child_process'
import { isDirectory } from '#main/base/files.ts'
import { TIMEOUTS } from '#main/base/timeouts.ts'
import { getShellEnvFromLoginShell } from '#main/utils/shell-env/shell-env.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { endGroup, holdGroup, releaseGroup } from './process-groups.ts'

export interface CommandOptions {
  onOutput(text: string): void
  /** Ends the command at once. */
  signal?: AbortSignal
  /** Seconds. */
  timeout?: number
}

/** Without an exit code, why there is none. */
export type CommandOutcome = { exitCode: number } | { exitCode: null; cause: string }

/** As of the program `timeout`. */
const EXIT_TIMED_OUT = 124
/** Programs in the background may hold the output open for good. This is for what is still on its way. */
const LAST_OUTPUT = 300
/** Longer timers fire at once. */
const MAX_TIMER = 2 ** 31 - 1

/**
 * Runs a command line in the user's own shell environment, without input. What it leaves in the background goes on
 * when it ends by itself, and ends with it otherwise.
 */
export async function runCommand(
  commandLine: string,
  folder: string,
  { onOutput, signal, timeout }: CommandOptions,
): Promise<CommandOutcome> {
  const { command, env } = adaptToPlatform(
    commandLine,
    await getShellEnvFromLoginShell({ env: process.env }),
    process.platform,
  )
  if (signal?.aborted) return CANCELLED
  let child: ReturnType<typeof startShell>
  try {
    child = startShell(command, folder, env)
  } catch (error) {
    return describeStartFailure(error, folder)
  }
  const { pid } = child
  const { promise, resolve } = Promise.withResolvers<CommandOutcome>()
  const stop = (outcome: CommandOutcome) => {
    if (pid !== undefined) endGroup(pid)
    resolve(outcome)
  }
  const cancel = () => stop(CANCELLED)
  signal?.addEventListener('abort', cancel)

  const limit = timeout !== undefined && timeout > 0 ? timeout * 1000 : TIMEOUTS.EXEC_TOOL_TIMEOUT
  const limitTimer = setTimeout(
    () => stop({ exitCode: null, cause: `命令执行超时：已运行 ${formatDuration(limit)}，已强制终止。` }),
    Math.min(limit, MAX_TIMER),
  )
  const silence = TIMEOUTS.EXEC_TOOL_NO_OUTPUT_TIMEOUT
  const silenceTimer = setTimeout(() => {
    onOutput(
      `命令执行超时：${formatDuration(silence)}内没有任何输出，已强制终止。请检查命令是否正确，或尝试其他方式。`,
    )
    stop({ exitCode: EXIT_TIMED_OUT })
  }, silence)

  let isOver = false
  for (const stream of [child.stdout, child.stderr]) {
    // Still read when the run is over: a server in the background would fail once nobody does.
    stream.setEncoding('utf8').on('data', (text: string) => {
      clearTimeout(silenceTimer)
      if (!isOver) onOutput(text)
    })
  }

  child.on('error', (error) => resolve(describeStartFailure(error, folder)))
  child.on('exit', (exitCode, endingSignal) => {
    if (pid !== undefined && !isOver) releaseGroup(pid)
    const outcome =
      exitCode === null ? { exitCode, cause: `命令被信号 ${endingSignal} 终止。` } : { exitCode }
    const grace = setTimeout(() => resolve(outcome), LAST_OUTPUT)
    child.on('close', () => {
      clearTimeout(grace)
      resolve(outcome)
    })
  })
  try {
    return await promise
  } finally {
    isOver = true
    clearTimeout(limitTimer)
    clearTimeout(silenceTimer)
    signal?.removeEventListener('abort', cancel)
  }
}

const CANCELLED: CommandOutcome = { exitCode: null, cause: '命令已取消。' }

function startShell(command: string, cwd: string, env: NodeJS.ProcessEnv) {
  const child = spawn(command, {
    shell: true,
    cwd,
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    // In a group of its own, which can be ended as a whole.
    detached: process.platform !== 'win32',
    windowsHide: true,
  })
  if (child.pid !== undefined) holdGroup(child.pid)
  return child
}

/** Programs on Windows write their output in the system's own encoding unless they are asked for UTF-8. */
export function adaptToPlatform(
  command: string,
  env: Readonly<Record<string, string>>,
  platform: NodeJS.Platform,
): { command: string; env: Record<string, string> } {
  if (platform !== 'win32') return { command, env: { ...env } }
  const encoding = { CHCP: '65001', PYTHONUTF8: '1', PYTHONIOENCODING: 'utf-8' }
  return {
    command: `chcp 65001 >nul 2>&1 && ${command}`,
    env: { LANG: 'C.UTF-8', ...env, ...encoding },
  }
}

function describeStartFailure(error: unknown, folder: string): CommandOutcome {
  const reason = isDirectory(folder) ? getErrorMessage(error) : `工作目录不存在: ${folder}`
  return { exitCode: null, cause: `命令无法启动: ${reason}` }
}

function formatDuration(milliseconds: number): string {
  const seconds = Math.round(milliseconds / 1000)
  return seconds >= 60 ? `${Math.round(seconds / 60)} 分钟` : `${seconds} 秒`
}

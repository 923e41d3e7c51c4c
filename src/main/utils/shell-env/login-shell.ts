import { type ChildProcess, spawn } from 'node:child_process'

const DEFAULT_TIMEOUT_MS = 15_000
const DEFAULT_MAX_BUFFER_BYTES = 2 * 1024 * 1024
/** For output that is still on its way when the shell has ended. */
const LAST_OUTPUT_MS = 300

/** The environment as the user's own terminal has it. Fails when the shell does, or takes too long. */
export async function readLoginShell(
  env: NodeJS.ProcessEnv,
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<Record<string, string>> {
  // In a session of its own: an interactive shell takes over the terminal that the host was started in.
  const child = spawn(env.SHELL?.trim() || '/bin/sh', ['-l', '-i', '-c', 'env -0'], {
    env,
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const { promise, resolve, reject } = Promise.withResolvers<Record<string, string>>()
  const fail = (reason: string) => {
    endSession(child)
    reject(new Error(reason))
  }
  const timer = setTimeout(() => fail(`shell 超时 (${timeoutMs}ms)`), timeoutMs)

  const output: Buffer[] = []
  let bytes = 0
  child.stdout.on('data', (data: Buffer) => {
    output.push(data)
    bytes += data.length
    if (bytes > DEFAULT_MAX_BUFFER_BYTES) fail('shell 输出过大')
  })
  // What a profile starts in the background may hold the output open for good.
  child.on('exit', () => setTimeout(() => child.stdout.destroy(), LAST_OUTPUT_MS))
  child.on('error', reject)
  child.on('close', (code) => {
    if (code === 0) resolve(parseShellEnv(Buffer.concat(output).toString()))
    else reject(new Error(`shell 退出码: ${code}`))
  })
  try {
    return await promise
  } finally {
    clearTimeout(timer)
  }
}

function endSession({ pid }: ChildProcess): void {
  try {
    if (pid) process.kill(-pid, 'SIGKILL')
  } catch {}
}

/** Reads what `env -0` prints. Whatever the profile printed stands before the first name. */
export function parseShellEnv(output: string): Record<string, string> {
  const variables = output.split('\0').flatMap((entry, index) => {
    const end = entry.indexOf('=')
    const start = index === 0 ? entry.lastIndexOf('\n', end) + 1 : 0
    return end > start ? [[entry.slice(start, end), entry.slice(end + 1)]] : []
  })
  return Object.fromEntries(variables)
}

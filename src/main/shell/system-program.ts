import { execFile } from 'node:child_process'

export interface ProgramResult {
  /** Null when a signal ended it. */
  exitCode: number | null
  output: string
  errorOutput: string
}

/** Runs one of the system's programs to its end, without a shell. Undefined when it isn't installed. */
export function runSystemProgram(
  program: string,
  programArguments: string[],
  environment: NodeJS.ProcessEnv = {},
): Promise<ProgramResult | undefined> {
  const env = { ...process.env, ...environment }
  return new Promise((resolve, reject) => {
    const child = execFile(
      program,
      programArguments,
      { env, windowsHide: true },
      (error, output, errorOutput) => {
        process.off('exit', end)
        if (error && typeof error.code === 'string') {
          return error.code === 'ENOENT' ? resolve(undefined) : reject(error)
        }
        resolve({ exitCode: child.exitCode, output, errorOutput })
      },
    )
    // Else a dialog would stay on the screen without its host.
    const end = () => child.kill()
    process.once('exit', end)
  })
}

/** Values for the script travel in the environment: nothing in them can become code. */
export function runPowerShell(
  script: string,
  environment: NodeJS.ProcessEnv,
): Promise<ProgramResult | undefined> {
  const encoded = Buffer.from(`$ErrorActionPreference = 'Stop'\n${script}`, 'utf16le').toString('base64')
  // Windows' dialogs and its clipboard need the single-threaded mode.
  const options = ['-NoProfile', '-NonInteractive', '-Sta', '-EncodedCommand', encoded]
  return runSystemProgram('powershell.exe', options, environment)
}

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

export interface ProgramOptions {
  /** Milliseconds after which the program is ended. */
  timeout: number
  env?: NodeJS.ProcessEnv
}

/** What a program prints. Runs it without a shell and without input; fails unless it exits with status 0 in time. */
export type ReadProgramOutput = (program: string, args: string[], options: ProgramOptions) => Promise<string>

export const readProgramOutput: ReadProgramOutput = async (program, args, options) => {
  const run = promisify(execFile)(program, args, {
    ...options,
    maxBuffer: 2 * 1024 * 1024,
    windowsHide: true,
  })
  run.child.stdin?.end()
  return (await run).stdout
}

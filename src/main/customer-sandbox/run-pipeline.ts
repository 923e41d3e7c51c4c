import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { readSkillEnvVars } from '#main/config/skill-env.ts'
import type { ShellCommand } from './command-line.ts'
import type { PreparedCommand } from './prepared-command.ts'

type Stage = Extract<PreparedCommand, { kind: 'program' }> & Pick<ShellCommand, 'output' | 'errors'>

interface PipelineRun {
  folder: string
  searchPath: string
  signal: AbortSignal
  onOutput: (text: string) => void
}

const EXIT_NOT_FOUND = 127

/** Answers the last program's exit code; none when the run was ended. */
export async function runPipeline(stages: readonly Stage[], run: PipelineRun): Promise<number | null> {
  if (run.signal.aborted) return null
  const children: ChildProcess[] = []
  const end = () => children.forEach(endProcessGroup)
  run.signal.addEventListener('abort', end)
  try {
    for (const [index, stage] of stages.entries()) children.push(start(stage, index > 0, run))
    for (const [index, child] of children.entries()) {
      connect(child, stages[index], children[index + 1]?.stdin, run)
    }
    const codes = await Promise.all(
      children.map((child, index) => waitForEnd(child, stages[index]?.program, run)),
    )
    return run.signal.aborted ? null : (codes.at(-1) ?? null)
  } finally {
    run.signal.removeEventListener('abort', end)
    end()
  }
}

function start(stage: Stage, hasInput: boolean, { folder, searchPath }: PipelineRun): ChildProcess {
  const child = spawn(stage.program, stage.args, {
    cwd: folder,
    env: createEnvironment(stage, searchPath),
    stdio: [hasInput && stage.readsInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
    // A group of its own, so that what the program has started ends with it and can't hold its output open.
    detached: process.platform !== 'win32',
    windowsHide: true,
  })
  return child.on('exit', () => endProcessGroup(child))
}

const PASSED_VARIABLES = ['LANG', 'LC_ALL', 'LC_CTYPE', 'TZ', 'SystemRoot', 'PATHEXT', 'TEMP', 'TMP']

/** Only scripts know the home folder: other programs look there for start-up files. */
function createEnvironment({ script }: Stage, searchPath: string): NodeJS.ProcessEnv {
  const names = [...PASSED_VARIABLES, ...(script ? ['HOME', 'USERPROFILE'] : [])]
  return {
    ...Object.fromEntries(names.map((name) => [name, process.env[name]])),
    ...(script?.skillFolder !== undefined && readSkillEnvVars(script.skillFolder)),
    PATH: searchPath,
  }
}

function connect(
  { stdout, stderr }: ChildProcess,
  stage: Stage | undefined,
  nextInput: Writable | null | undefined,
  { onOutput }: PipelineRun,
): void {
  if (!stdout || !stderr) return
  const isMerged = stage?.errors === 'merged'
  const piped = [...(stage?.output === 'shown' ? [stdout] : []), ...(isMerged ? [stderr] : [])]
  // Each decodes its own: a character may arrive in two parts, with other output in between.
  const show = (stream: Readable) => stream.setEncoding('utf8').on('data', onOutput)
  if (nextInput === undefined) piped.forEach(show)
  else if (nextInput) feed(piped, nextInput)
  if (stage?.errors === 'shown') show(stderr)
  // Whatever nobody reads must still flow, or the program waits for ever.
  for (const stream of [stdout, stderr]) stream.resume()
}

function feed(sources: readonly Readable[], target: Writable): void {
  let open = sources.length
  if (open === 0) target.end()
  for (const source of sources) {
    source.pipe(target, { end: false })
    source.on('close', () => {
      open--
      if (open === 0) target.end()
    })
  }
  // The reader may have seen enough.
  target.on('error', () => {})
  target.on('close', () => {
    for (const source of sources) source.destroy()
  })
}

function waitForEnd(
  child: ChildProcess,
  program: string | undefined,
  { onOutput }: PipelineRun,
): Promise<number | null> {
  return new Promise((resolve) => {
    child.on('error', () => {
      onOutput(`${program}: command not found\n`)
      resolve(EXIT_NOT_FOUND)
    })
    child.on('close', resolve)
  })
}

function endProcessGroup(child: ChildProcess): void {
  try {
    if (child.pid === undefined) return
    if (process.platform === 'win32') child.kill()
    else process.kill(-child.pid, 'SIGKILL')
  } catch {
    // It has ended by itself.
  }
}

/*
 * Finds a Python that can run markitdown and tells how to start it, or why that isn't possible.
 * Detection collects interpreters, inspects them side by side, and prefers one that has the
 * module; next comes a markitdown command of its own, and last a reason for the failure. The
 * programs it starts go through one probe, which gives them the login shell's environment and a
 * time limit. Callers normally ask for the kept status, which shares a single detection among
 * them.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { isDockerMode } from '#main/base/container.ts'
import { isPathInsideOrEqual } from '#main/base/paths.ts'
import { type ReadProgramOutput, readProgramOutput } from '#main/base/program-output.ts'
import { getShellEnvFromLoginShell } from '#main/utils/shell-env/shell-env.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'

// Documents are converted by markitdown, a program in Python, which the user installs.

export const MARKITDOWN_MIN_PYTHON = { major: 3, minor: 10 } as const

/** The newest first. */
const PYTHON_COMMANDS = ['14', '13', '12', '11', '10', '9', '8'].map((minor) => `python3.${minor}`)
/**
 * The order is the order of preference, as the search keeps it. Versions below the minimum are
 * looked for too, so that the message about unsupported versions can name them.
 */
const COMMANDS = {
  windows: {
    python: ['python.exe', 'python3.exe', 'python', 'python3', 'py.exe', 'py'],
    markitdown: ['markitdown.exe', 'markitdown.cmd', 'markitdown'],
  },
  others: { python: [...PYTHON_COMMANDS, 'python3', 'python'], markitdown: ['markitdown'] },
}
const DOCKER_PYTHON_PATH = '/usr/bin/python3'
const DOCKER_MARKITDOWN_PATH = '/data/scripts/bin/markitdown'

const ENVIRONMENT_TIMEOUT_MS = 15_000
/**
 * Holds for each program call, not for the detection as a whole.
 */
const COMMAND_TIMEOUT_MS = 8_000
const UNAVAILABLE_STATUS_MS = 5_000

export interface PythonVersion {
  major: number
  minor: number
  patch: number
  /** As the interpreter tells it. */
  raw: string
}

export interface PythonCandidate {
  path: string
  /** They stand before all others. */
  args: string[]
  /**
   * Missing when the interpreter failed to run or printed something unreadable.
   */
  version?: PythonVersion
  pipAvailable: boolean
  /**
   * Stays false for an unsupported version, where the module isn't tried at all.
   */
  markitdownAvailable: boolean
  virtualEnvironment: boolean
  /**
   * Also set when just markitdown failed to start, so a candidate with an error may still be a
   * usable Python.
   */
  error?: string
}

/** How the converter is run. Its own arguments follow. */
export interface MarkitdownInvocation {
  command: string
  args: string[]
}

export type PythonRuntimeStatus =
  | { available: true; python: PythonCandidate; invocation: MarkitdownInvocation }
  | {
      available: false
      code: 'PYTHON_NOT_INSTALLED' | 'PYTHON_VERSION_UNSUPPORTED' | 'MARKITDOWN_NOT_INSTALLED'
      message: string
      candidates: PythonCandidate[]
      /** Where markitdown can be installed. */
      compatiblePython?: PythonCandidate
    }

/**
 * Holds the promise and not its result, so callers that come during a detection join it.
 */
let latest: { status: Promise<PythonRuntimeStatus>; expiresAt: number } | undefined

/** Looks again only when nothing was found, and then not at once. Never fails. */
export function getPythonRuntimeStatus(): Promise<PythonRuntimeStatus> {
  if (latest && Date.now() < latest.expiresAt) return latest.status
  // Without an end while it runs: a slow detection isn't started a second time.
  const detection = { status: detectPythonRuntime(), expiresAt: Number.POSITIVE_INFINITY }
  latest = detection
  // Changes its own record and not `latest`, so a detection that ends after a reset leaves its
  // successor alone. The handler is attached before the caller's own, so the expiry is set by the
  // time the caller sees the result.
  void detection.status.then(({ available }) => {
    if (!available) detection.expiresAt = Date.now() + UNAVAILABLE_STATUS_MS
  })
  return detection.status
}

/**
 * A running detection still answers those who wait for it. The login shell's environment is cached
 * elsewhere and stays.
 */
export function resetPythonRuntimeCache(): void {
  latest = undefined
}

/** In which the converter runs too. */
export function getPythonRuntimeEnvironment(): Promise<Readonly<Record<string, string>>> {
  // The time limit counts only if this call is the first to load the environment; later calls
  // share what was read.
  return getShellEnvFromLoginShell({ env: process.env, timeoutMs: ENVIRONMENT_TIMEOUT_MS })
}

type Probe = (program: string, args: string[]) => Promise<string>

/**
 * Runs a fresh detection without touching the kept status. The platform given here selects the
 * command names and path rules, while the environment is still read for the platform of the
 * process.
 */
export async function detectPythonRuntime(
  platform: NodeJS.Platform = process.platform,
  readOutput: ReadProgramOutput = readProgramOutput,
): Promise<PythonRuntimeStatus> {
  const env = await getPythonRuntimeEnvironment()
  const probe: Probe = async (program, args) =>
    (await readOutput(program, args, { env, timeout: COMMAND_TIMEOUT_MS })).trim()
  const commands = platform === 'win32' ? COMMANDS.windows : COMMANDS.others
  const find = (names: string[]) => findCommandPaths(names, platform, probe)

  // In Docker mode there is no search, so the candidates always hold one entry, whether or not
  // that file exists.
  const interpreters = isDockerMode() ? [DOCKER_PYTHON_PATH] : await find(commands.python)
  // The results keep the order of the interpreters, however long each one takes, so the preference
  // survives.
  const candidates = await Promise.all(
    interpreters.map((interpreter) => inspectPython(interpreter, platform, env.VIRTUAL_ENV, probe)),
  )
  // The first in order wins, which needn't be the newest version.
  const python = candidates.find(({ markitdownAvailable }) => markitdownAvailable)
  if (python) {
    return {
      available: true,
      python,
      invocation: { command: python.path, args: [...python.args, '-m', 'markitdown'] },
    }
  }
  const supported = candidates.filter(({ version }) => isSupportedPython(version))
  const converters = isDockerMode() ? [DOCKER_MARKITDOWN_PATH] : await find(commands.markitdown)
  const command = await findWorkingCommand(converters, probe)
  if (command) {
    // A converter can work with no supported Python on the search path, yet the status must name
    // one. Its own path then fills that place. If a supported Python exists it is named instead,
    // though the module wasn't found in it.
    const substitute = {
      path: command,
      args: [],
      pipAvailable: false,
      markitdownAvailable: true,
      virtualEnvironment: false,
    }
    return { available: true, python: supported[0] ?? substitute, invocation: { command, args: [] } }
  }

  // Must come before the version check: an empty list has no compatible Python either and would be
  // reported as outdated.
  if (candidates.length === 0) {
    return {
      available: false,
      code: 'PYTHON_NOT_INSTALLED',
      message: '未检测到可执行的 Python。',
      candidates,
    }
  }
  // Pip is needed for the installation, so a Python with pip goes before an earlier one without.
  // With 3.12 lacking pip and 4.0.1 having it, the latter is chosen.
  const compatiblePython = supported.find(({ pipAvailable }) => pipAvailable) ?? supported[0]
  if (!compatiblePython) {
    const message = `检测到 Python，但版本均低于 markitdown 要求的 Python 3.10+：${candidates.map(describe).join('、')}`
    return { available: false, code: 'PYTHON_VERSION_UNSUPPORTED', message, candidates }
  }
  const message = `已检测到可用 Python（${describe(compatiblePython)}），但该 Python 环境中没有可运行的 markitdown。`
  return { available: false, code: 'MARKITDOWN_NOT_INSTALLED', message, candidates, compatiblePython }
}

/** Every file of these names on the search path, names in order. */
async function findCommandPaths(names: string[], platform: NodeJS.Platform, probe: Probe): Promise<string[]> {
  const isWindows = platform === 'win32'
  // Each lookup catches its own failure, as one unknown name would otherwise discard what the
  // others found.
  const outputs = await Promise.all(
    names.map((name) =>
      (isWindows ? probe('where.exe', [name]) : probe('which', ['-a', name])).catch(() => ''),
    ),
  )
  // Trimming also takes off the carriage return that `where.exe` puts at the end of a line.
  const files = outputs.flatMap((output) => output.split('\n')).map((line) => line.trim())
  // Windows keeps placeholders there, which only open its store.
  const isPlaceholder = (file: string) => isWindows && /\\WindowsApps\\/i.test(file)
  // The set keeps the first occurrence, so `/a`, `/b`, `/b` becomes `/a`, `/b`. Two different
  // paths to the same program both stay.
  return [...new Set(files)].filter((file) => file && !isPlaceholder(file))
}

/**
 * Tries one after the other and stops at the first that runs; what it prints doesn't matter.
 */
async function findWorkingCommand(commands: string[], probe: Probe): Promise<string | undefined> {
  for (const command of commands) {
    try {
      await probe(command, ['--help'])
      return command
    } catch {
      // A broken one doesn't hide the next.
    }
  }
  return undefined
}

/**
 * Asks for the version, then pip, then markitdown. A failure on the way keeps what was learnt
 * before it, and is recorded in the candidate instead of being thrown.
 */
async function inspectPython(
  interpreter: string,
  platform: NodeJS.Platform,
  virtualEnvironment: string | undefined,
  probe: Probe,
): Promise<PythonCandidate> {
  const candidate: PythonCandidate = {
    path: interpreter,
    // The launcher would start Python 2 as well.
    args: platform === 'win32' && /(?:^|[\\/])py(?:\.exe)?$/i.test(interpreter) ? ['-3'] : [],
    pipAvailable: false,
    markitdownAvailable: false,
    virtualEnvironment: isVirtualEnvironmentPath(interpreter, virtualEnvironment),
  }
  const run = (...args: string[]) => probe(interpreter, [...candidate.args, ...args])
  try {
    candidate.version = parsePythonVersion(await run('--version'))
    if (!candidate.version) return { ...candidate, error: '无法识别 Python 版本' }
    // Turned into a boolean here, since a missing pip would otherwise jump to the catch and skip
    // the converter.
    candidate.pipAvailable = await run('-m', 'pip', '--version').then(
      () => true,
      () => false,
    )
    if (isSupportedPython(candidate.version)) {
      await run('-m', 'markitdown', '--help')
      candidate.markitdownAvailable = true
    }
  } catch (error) {
    candidate.error = getErrorMessage(error)
  }
  return candidate
}

/**
 * Besides the active environment, looks for the marker file beside the interpreter and one folder
 * up: for `/x/.venv/bin/python3` that is `/x/.venv/bin` and `/x/.venv`.
 */
function isVirtualEnvironmentPath(interpreter: string, virtualEnvironment: string | undefined): boolean {
  const folder = path.dirname(interpreter)
  return (
    (!!virtualEnvironment && isPathInsideOrEqual(virtualEnvironment, interpreter)) ||
    [folder, path.dirname(folder)].some((place) => existsSync(path.join(place, 'pyvenv.cfg')))
  )
}

function parsePythonVersion(output: string): PythonVersion | undefined {
  // `Python 3.12` has no third number and gets patch 0; text without a version leaves `major`
  // undefined.
  const [, major, minor, patch = 0] = /Python\s+(\d+)\.(\d+)(?:\.(\d+))?/i.exec(output) ?? []
  if (!major) return undefined
  const raw = output.split('\n')[0]?.trim() || output
  return { major: Number(major), minor: Number(minor), patch: Number(patch), raw }
}

function isSupportedPython(version: PythonVersion | undefined): boolean {
  const { major, minor } = MARKITDOWN_MIN_PYTHON
  // Compared as numbers: 3.9 fails, 3.10 passes, and 4.0 passes by its major number alone.
  return !!version && (version.major > major || (version.major === major && version.minor >= minor))
}

function describe({ path: interpreter, version }: PythonCandidate): string {
  return `${interpreter} (${version?.raw ?? '版本未知'})`
}

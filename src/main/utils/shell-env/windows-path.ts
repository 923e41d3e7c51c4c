import { type ReadProgramOutput, readProgramOutput } from '#main/base/program-output.ts'
import { readRegistryValues } from '#main/utils/windows-registry.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { mergePaths } from './search-path.ts'

const logger = createLogger('Shell Env')

const REGISTRY_KEYS = [
  'HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment',
  'HKCU\\Environment',
]

/**
 * The stored folders come first: tools installed since the host started lie there, and before the Store's placeholder
 * programs.
 */
export async function getWindowsMergedPath(
  currentPath: string,
  environment: NodeJS.ProcessEnv = process.env,
  readOutput: ReadProgramOutput = readProgramOutput,
): Promise<string> {
  const stored = await Promise.all(REGISTRY_KEYS.map((key) => readRegistryPath(key, environment, readOutput)))
  return mergePaths([...stored, currentPath], 'win32')
}

async function readRegistryPath(
  key: string,
  environment: NodeJS.ProcessEnv,
  readOutput: ReadProgramOutput,
): Promise<string | undefined> {
  try {
    const [value] = await readRegistryValues(key, ['Path'], readOutput)
    return value?.replace(
      /%([^%]+)%/g,
      (_, name: string) => environment[name] ?? environment[name.toUpperCase()] ?? '',
    )
  } catch (error) {
    logger.warn(`读取注册表 PATH 失败 (${key.slice(0, 4)}):`, error)
    return undefined
  }
}

/** Windows takes `PATH` and `Path` for one variable: a child process must get exactly one of them. */
export function normalizeWindowsPathEnv(env: NodeJS.ProcessEnv, pathValue: string): Record<string, string> {
  const others = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && entry[0].toLowerCase() !== 'path',
  )
  return { ...Object.fromEntries(others), Path: pathValue }
}

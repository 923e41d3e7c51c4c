import { getAllSkillEnvVars } from '#main/config/skill-env.ts'
import { getErrorMessage } from '#shared/utils/errors.ts'
import { createLogger } from '#shared/utils/logger.ts'
import { readLoginShell } from './login-shell.ts'
import { mergePaths } from './search-path.ts'
import { getEnvFromShellConfigs, getPathFromShellConfigs } from './start-up-files.ts'
import { getWindowsMergedPath, normalizeWindowsPathEnv } from './windows-path.ts'

const logger = createLogger('Shell Env')

export interface ShellEnvOptions {
  /** The environment to start from. */
  env: NodeJS.ProcessEnv
  /** How long the login shell may take. */
  timeoutMs?: number
}

/** Read once, since the login shell runs the user's whole profile. The first caller's options decide. */
let environment: Promise<Readonly<Record<string, string>>> | undefined

/**
 * The environment for the user's own programs. A desktop program is started without the shell's profile, so its own
 * one lacks the folders and keys that are set there. Never fails. Callers share the record: copy it to change it.
 */
export function getShellEnvFromLoginShell(
  options: ShellEnvOptions,
): Promise<Readonly<Record<string, string>>> {
  environment ??= process.platform === 'win32' ? readWindowsEnvironment(options) : readEnvironment(options)
  return environment
}

/** The search path of the same environment. */
export async function getShellPathFromLoginShell(options: ShellEnvOptions): Promise<string> {
  const { PATH, Path } = await getShellEnvFromLoginShell(options)
  return PATH ?? Path ?? ''
}

/** The next caller reads everything anew. */
export function resetShellPathCache(): void {
  environment = undefined
  logger.info('🔄 PATH 和环境变量缓存已重置')
}

async function readEnvironment({ env, timeoutMs }: ShellEnvOptions): Promise<Record<string, string>> {
  let fromShell: Record<string, string> = {}
  try {
    fromShell = await readLoginShell(env, timeoutMs)
  } catch (error) {
    logger.warn('获取登录 shell 环境变量失败，使用配置文件 fallback:', getErrorMessage(error))
  }
  const home = process.env.HOME
  const variables = { ...definedVariables(env), ...fromShell }
  const fallbacks = home ? { ...getEnvFromShellConfigs(home), ...getAllSkillEnvVars() } : {}
  for (const [name, value] of Object.entries(fallbacks)) variables[name] ||= value

  const folders = home ? getPathFromShellConfigs(home) : []
  variables.PATH = mergePaths([getCurrentPath(env), fromShell.PATH?.trim(), ...folders])
  logger.info(`✅ 环境变量加载完成: 共 ${Object.keys(variables).length} 个`)
  return variables
}

async function readWindowsEnvironment({ env }: ShellEnvOptions): Promise<Record<string, string>> {
  const searchPath = await getWindowsMergedPath(getCurrentPath(env))
  // For the programs that are started with the host's own environment.
  process.env.Path = searchPath
  const variables = normalizeWindowsPathEnv(env, searchPath)
  logger.info(`✅ Windows 环境变量加载完成: 共 ${Object.keys(variables).length} 个`)
  return variables
}

function getCurrentPath(env: NodeJS.ProcessEnv): string {
  return env.PATH ?? env.Path ?? process.env.PATH ?? process.env.Path ?? ''
}

function definedVariables(env: NodeJS.ProcessEnv): Record<string, string> {
  const entries = Object.entries(env).filter((entry): entry is [string, string] => entry[1] !== undefined)
  return Object.fromEntries(entries)
}

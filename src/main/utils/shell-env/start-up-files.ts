import { existsSync, readdirSync } from 'node:fs'
import path from 'node:path'
import { isDirectory, safeReadFile } from '#main/base/files.ts'
import { createLogger } from '#shared/utils/logger.ts'

const logger = createLogger('Shell Env')

// What the shell's start-up files set, read without a shell. It only fills the gaps that the login shell leaves.

/** A later file wins. */
const VARIABLE_FILES = ['.zprofile', '.bash_profile', '.bash_login', '.profile', '.zshrc', '.bashrc']
const PATH_FILES = ['.zshrc', '.zprofile', '.bashrc', '.bash_profile', '.bash_login', '.profile']

const EXPORT = /^export\s+([A-Za-z_]\w*)=["']?([^"']*)["']?$/
const PATH_ASSIGNMENT = /^(?:export\s+)?PATH=["']?([^"']+)/
const PATH_REFERENCE = /\$\{?PATH\b\}?/
const NVM_FOLDER = /export\s+NVM_DIR=["']?([^"'\n]+)/

export function getEnvFromShellConfigs(home: string): Record<string, string> {
  const variables = VARIABLE_FILES.flatMap((name) => readLines(home, name)).flatMap((line) => {
    const [, name, value] = EXPORT.exec(line) ?? []
    return name && name !== 'PATH' && value ? [[name, expandShellVariables(value, home)]] : []
  })
  return Object.fromEntries(variables)
}

/** The existing folders that the files add to the search path, and the one of nvm's default version. */
export function getPathFromShellConfigs(home: string): string[] {
  const folders = PATH_FILES.flatMap((name) => readLines(home, name))
    .flatMap((line) => PATH_ASSIGNMENT.exec(line)?.[1]?.split(':') ?? [])
    .map((folder) => expandShellVariables(folder.replace(PATH_REFERENCE, '').trim(), home))
    .filter((folder) => folder && !folder.includes('$') && existsSync(folder))
  return [...folders, ...getNvmPath(home)]
}

function readLines(home: string, name: string): string[] {
  return safeReadFile(path.join(home, name))
    .split('\n')
    .map((line) => line.trim())
}

/** Only with what the host itself knows; anything else stays as written. */
function expandShellVariables(value: string, home: string): string {
  return value
    .replace(/\$(?:\{(\w+)\}|([A-Za-z_]\w*))/g, (reference, braced?: string, plain?: string) => {
      const name = braced ?? plain ?? ''
      return process.env[name] || process.env[name.toUpperCase()] || reference
    })
    .replace(/^~/, () => home)
}

/** nvm makes its default version known only inside a shell. */
function getNvmPath(home: string): string[] {
  try {
    const folder = findNvmPrograms(process.env.NVM_DIR || findNvmFolder(home))
    return folder ? [folder] : []
  } catch (error) {
    logger.error('❌ 检测 nvm PATH 失败:', error)
    return []
  }
}

function findNvmPrograms(folder: string): string | undefined {
  const version = safeReadFile(path.join(folder, 'alias/default')).trim().replace(/^v/, '')
  const versions = path.join(folder, 'versions/node')
  if (!version || !isDirectory(versions)) return undefined
  // The alias may name a whole line of versions: `24` stands for `v24.11.1`.
  const installed = readdirSync(versions).find((name) => `${name}.`.startsWith(`v${version}.`))
  const programs = installed && path.join(versions, installed, 'bin')
  return programs && isDirectory(programs) ? programs : undefined
}

function findNvmFolder(home: string): string {
  for (const name of PATH_FILES.slice(0, -1)) {
    const folder = NVM_FOLDER.exec(safeReadFile(path.join(home, name)))?.[1]
    if (folder) return expandShellVariables(folder, home)
  }
  return path.join(home, '.nvm')
}

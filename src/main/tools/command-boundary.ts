import { type DisallowedCommandPath, findDisallowedCommandPath } from '#main/utils/command-path-security.ts'
import {
  getAllowedDirectoriesForTab,
  getSessionAllowedFiles,
  SENSITIVE_FILE_PATTERNS,
} from '#main/utils/path-security.ts'
import { getShellEnvFromLoginShell } from '#main/utils/shell-env/shell-env.ts'

/** Device files that any command may name. */
const SYSTEM_FILES = [
  '/dev/null',
  '/dev/zero',
  '/dev/stdin',
  '/dev/stdout',
  '/dev/stderr',
  '/dev/urandom',
  '/dev/random',
  '/dev/tty',
  '/dev/full',
  '/dev/ptmx',
]

/** System folders that any command may name, with everything below them. */
const SYSTEM_FOLDERS = ['/proc/', '/sys/', '/run/', '/var/run/', '/var/log/']

/**
 * Finds the first path in a command that the tab may not touch. With `null` for the tab the global boundary holds, and
 * without one that of the running tool call.
 */
export async function findCommandPathOutsideBoundary(
  command: string,
  workspaceDir: string,
  tabId?: string | null,
): Promise<DisallowedCommandPath | null> {
  return findDisallowedCommandPath({
    command,
    cwd: workspaceDir,
    allowedDirs: getAllowedDirectoriesForTab(tabId),
    platform: process.platform,
    // The variables that the command will find.
    env: await getShellEnvFromLoginShell({ env: process.env }),
    ignoredExactPaths: [...SYSTEM_FILES, ...getSessionAllowedFiles(tabId)],
    ignoredPathPrefixes: SYSTEM_FOLDERS,
    deniedBasenames: SENSITIVE_FILE_PATTERNS,
  })
}

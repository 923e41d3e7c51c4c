import {
  canonicalizePathForBoundary,
  followLinks,
  isPathInsideBoundary,
  isPathTooLong,
  pathRules,
} from '#main/base/paths.ts'
import { listOwnDatabaseFiles } from '#main/base/sensitive-files.ts'
import { CommandReader } from './command-scan/command-reader.ts'
import { matchesWildcards } from './command-scan/wildcards.ts'

export interface CommandPathQuery {
  command: string
  /** Where relative paths start. */
  cwd: string
  allowedDirs: readonly string[]
  platform?: NodeJS.Platform
  /** The variables that the command may use. */
  env?: NodeJS.ProcessEnv
  /** Single paths that may be named as well. */
  ignoredExactPaths?: readonly string[]
  /** Folders that may be named as well, with everything in them. */
  ignoredPathPrefixes?: readonly string[]
  /** File names that may be named nowhere. */
  deniedBasenames?: readonly string[]
  deniedBasenamePrefixes?: readonly string[]
}

export interface DisallowedCommandPath {
  /** As the command writes it. */
  inputPath: string
  resolvedPath: string
  /** Only for a part of the command that can't be read: what to tell the model instead. */
  advice?: string
}

/**
 * Finds the first path in a shell command that lies outside the folders or has a refused name. The command is only
 * read: what a script or a computed value leads to can't be seen here.
 */
export function findDisallowedCommandPath(query: CommandPathQuery): DisallowedCommandPath | null {
  const { command, cwd, platform = process.platform, env = process.env } = query
  const { resolve, isAbsolute } = pathRules(platform)
  const home = platform === 'win32' ? env.USERPROFILE : env.HOME
  const expandHome = (candidate: string) =>
    home ? candidate.replace(/^~(?=$|[/\\])/, () => home) : candidate

  const isDeniedName = createNameCheck(query, platform)
  const isAllowedPlace = createPlaceCheck(query, platform)
  const reader = new CommandReader(command, cwd, platform, env, (word) =>
    isDeniedName(resolve(cwd, expandHome(word))),
  )
  for (const inputPath of reader.candidates) {
    const target = expandHome(inputPath)
    const resolvedPath = resolve(cwd, target)
    if (isPathTooLong(resolvedPath) || isDeniedName(resolvedPath)) return { inputPath, resolvedPath }
    const places = [canonicalizePathForBoundary(resolvedPath, platform)]
    if (target.includes('..') && platform === process.platform) {
      places.push(followLinks(isAbsolute(target) ? target : `${cwd}/${target}`))
    }
    if (places.some((place) => isDeniedName(place) || !isAllowedPlace(place, target)))
      return { inputPath, resolvedPath }
  }
  const [part] = reader.unreadableParts
  return part === undefined
    ? null
    : { inputPath: part, resolvedPath: cwd, advice: describeUnreadablePart(part) }
}

function describeUnreadablePart(part: string): string {
  return `无法检查命令中的这一部分: ${part}\n请直接写出要执行的命令；如需执行下载或生成的脚本，请先保存为工作目录内的文件，再运行该文件`
}

type PathCheck = (absolutePath: string) => boolean

/** Also finds wildcards in whose place the shell would put one of the system's databases. */
function createNameCheck(
  { deniedBasenames = [], deniedBasenamePrefixes = [] }: CommandPathQuery,
  platform: NodeJS.Platform,
): PathCheck {
  const names = new Set(deniedBasenames.map((name) => name.toLowerCase()))
  const prefixes = deniedBasenamePrefixes.map((prefix) => prefix.toLowerCase())
  const databases = platform === process.platform ? listOwnDatabaseFiles() : []
  return (absolutePath) => {
    const name = pathRules(platform).basename(absolutePath).toLowerCase()
    if (names.has(name) || prefixes.some((prefix) => name.startsWith(prefix))) return true
    if (!/[*?[]|\{\}/.test(absolutePath) || isPathTooLong(absolutePath)) return false
    // Other commands put names in the place of `{}`.
    const pattern = canonicalizePathForBoundary(absolutePath, platform).replaceAll('{}', '*')
    return databases.some((database) => matchesWildcards(pattern, database))
  }
}

function createPlaceCheck(
  { allowedDirs, ignoredExactPaths = [], ignoredPathPrefixes = [] }: CommandPathQuery,
  platform: NodeJS.Platform,
): (canonical: string, target: string) => boolean {
  const canonicalize = (paths: readonly string[]) =>
    paths.map((entry) => canonicalizePathForBoundary(entry, platform))
  const files = new Set(canonicalize(ignoredExactPaths))
  const systemFolders = canonicalize(ignoredPathPrefixes)
  const folders = canonicalize(allowedDirs)
  return (canonical, target) => {
    const isInside = (folder: string) => isPathInsideBoundary(canonical, folder, platform)
    // Below such a folder a value that isn't known yet may name a link to anywhere, as in `/proc/$PPID/root`.
    const isKnown = !/[$`]|[*?[{].*[\\/]/.test(target)
    return files.has(canonical) || (isKnown && systemFolders.some(isInside)) || folders.some(isInside)
  }
}

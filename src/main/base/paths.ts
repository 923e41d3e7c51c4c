import { readlinkSync, realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

export function pathRules(platform: NodeJS.Platform): path.PlatformPath {
  return platform === 'win32' ? path.win32 : path.posix
}

export function getUserHomeDir(): string {
  return homedir()
}

export function startsWithTilde(input: string): boolean {
  return input.trim().startsWith('~')
}

/** Makes a path that a user or a setting gave absolute; `~name` stays a literal name. */
export function expandUserPath(input: string): string {
  const trimmed = input.trim()
  return trimmed && path.resolve(trimmed.replace(/^~(?=$|[/\\])/, getUserHomeDir))
}

/** Unlike a setting, a tool's path isn't trimmed: blanks at its ends belong to the file's name. */
export function expandHomePath(input: string): string {
  return /^~(?:$|[/\\])/.test(input) ? path.join(getUserHomeDir(), input.slice(2)) : input
}

/**
 * Resolves a path as a model writes it. These are the rules of the file tools, so that a boundary check tests the
 * very file that the tool will touch.
 */
export function resolveWorkspacePath(
  input: string,
  folder: string,
  platform: NodeJS.Platform = process.platform,
): string {
  const windows = platform === 'win32'
  const rules = pathRules(platform)
  let result = input.replace(/[\u00A0\u2000-\u200A\u202F\u205F\u3000]/g, ' ').replace(/^@/, '')
  if (windows) result = convertUnixDrivePath(result)
  if (result === '~') result = getUserHomeDir()
  else if (result.startsWith('~/') || (windows && result.startsWith('~\\'))) {
    result = rules.join(getUserHomeDir(), result.slice(2))
  }
  if (result.startsWith('file://')) result = fileURLToPath(result, { windows })
  return rules.resolve(folder, result)
}

/** Git Bash, WSL and Cygwin write `C:\work` as `/c/work`, `/mnt/c/work` and `/cygdrive/c/work`. */
function convertUnixDrivePath(input: string): string {
  const match = /^\/(?:(?:mnt|cygdrive)\/)?([a-z])(?:\/([^\\]*))?$/i.exec(input)
  if (!match?.[1]) return input
  return `${match[1].toUpperCase()}:\\${(match[2] ?? '').replaceAll('/', '\\')}`
}

/** Compares the paths as written, without following links; a child named `..x` counts as outside. */
export function isPathInsideOrEqual(parent: string, candidate: string): boolean {
  const relative = path.relative(path.resolve(parent), path.resolve(candidate))
  return !relative.startsWith('..') && !path.isAbsolute(relative)
}

/** As many links as the system itself follows in one path. */
const MAX_LINKS = 40

/** No system call takes a longer path. On Windows the limit is higher, but nothing real comes near it. */
const MAX_PATH_BYTES = 4096

export function isPathTooLong(value: string): boolean {
  return value.length > MAX_PATH_BYTES || Buffer.byteLength(value) > MAX_PATH_BYTES
}

/**
 * Where a file of this path really lies, or would lie once created: the real path of the nearest existing ancestor
 * with the missing rest. For a platform other than the running one, and for a path that is too long to be opened,
 * nothing is looked up on disk.
 */
export function canonicalizePathForBoundary(
  value: string,
  platform: NodeJS.Platform = process.platform,
): string {
  const normalized = pathRules(platform).resolve(value)
  return platform === process.platform && !isPathTooLong(normalized) ? followLinks(normalized) : normalized
}

/** The same for an absolute path as a program gets it, where `..` behind a linked folder leads elsewhere. */
export function followLinks(absolutePath: string): string {
  let current = absolutePath
  for (let links = 0; ; links++) {
    const { existing, missing } = splitAtMissing(current)
    const [first, ...rest] = missing
    if (first === undefined) return existing
    // Writing through a link whose target is missing creates the target.
    const target = links < MAX_LINKS ? attempt(() => readLink(path.join(existing, first))) : undefined
    if (target === undefined) return path.join(existing, ...missing)
    current = [target, ...rest].join(path.sep)
  }
}

/** The real path of the part that exists, and the names behind it. */
function splitAtMissing(absolutePath: string): { existing: string; missing: string[] } {
  const found = attempt(() => realpathSync.native(absolutePath))
  if (found !== undefined) return { existing: found, missing: [] }

  const { root } = path.parse(absolutePath)
  const names = absolutePath.slice(root.length).split(path.sep).filter(Boolean)
  const findRealPath = (length: number) =>
    attempt(() => realpathSync.native(root + names.slice(0, length).join(path.sep)))
  // Halving the distance: a path may have two thousand parts, and a command thousands of paths.
  let shortest = 0
  let longest = names.length - 1
  let existing = findRealPath(0) ?? root
  while (shortest < longest) {
    const middle = Math.ceil((shortest + longest) / 2)
    const realPath = findRealPath(middle)
    if (realPath === undefined) longest = middle - 1
    else {
      shortest = middle
      existing = realPath
    }
  }
  return { existing, missing: names.slice(shortest) }
}

/** Not normalised: `..` behind a linked folder leads to the parent of the folder that the link names. */
function readLink(link: string): string {
  const target = readlinkSync(link)
  return path.isAbsolute(target) ? target : realpathSync.native(path.dirname(link)) + path.sep + target
}

function attempt<T>(action: () => T): T | undefined {
  try {
    return action()
  } catch {
    return undefined
  }
}

/** Follows no links: pass canonical paths (`canonicalizePathForBoundary`) on both sides. */
export function isPathInsideBoundary(
  target: string,
  folder: string,
  platform: NodeJS.Platform = process.platform,
): boolean {
  const rules = pathRules(platform)
  const comparable = (value: string) =>
    platform === 'win32' ? rules.resolve(value).toLowerCase() : rules.resolve(value)
  const relative = rules.relative(comparable(folder), comparable(target))
  return relative !== '..' && !relative.startsWith(`..${rules.sep}`) && !rules.isAbsolute(relative)
}

import path from 'node:path'
import { isDirectory } from '#main/base/files.ts'
import { expandHomePath } from '#main/base/paths.ts'
import { isValidFilePath } from '#main/database/recent-files.ts'

// Finds the files that a command line plainly names as written: redirections, `tee`, `cp`, `mv` and edits in place.
// What depends on a variable, a substitution or a wildcard is left out, never guessed.

const UNCERTAIN = /[$`*?|<>!]/

const REDIRECTION = /(?:^|[^>])>>?\s*(["']?)([^"'\s;|&>]+)\1/g
const TEE = /\btee\s+(?:-[a-zA-Z]+\s+)*(["']?)([^"'\s;|&]+)\1/g

/** Absolute paths in the order in which the command names them. Folders aren't looked up, except as copy targets. */
export function extractBashMutationPaths(command: string, cwd: string): string[] {
  const found = new Set<string>()
  let folder = cwd
  for (const clause of splitClauses(command)) {
    const tokens = tokenizeShellLine(clause)
    const [executable, firstArgument] = [getExecutable(tokens), tokens[1]]
    if (executable === 'cd' && firstArgument !== undefined && !UNCERTAIN.test(firstArgument)) {
      folder = path.resolve(folder, expandHomePath(firstArgument))
      continue
    }
    const rawTargets = [...clause.matchAll(REDIRECTION), ...clause.matchAll(TEE)].map(
      (match) => match[2] ?? '',
    )
    const targets = [
      ...rawTargets.map((raw) => resolveBashMutationPath(raw, folder)),
      executable === 'cp' || executable === 'mv' ? findCopyTarget(tokens, folder) : undefined,
      ...findInplaceEdits(tokens, folder),
    ]
    for (const target of targets) if (target !== undefined) found.add(target)
  }
  return [...found]
}

/** The absolute path, when the text certainly names a file worth listing. */
export function resolveBashMutationPath(raw: string, cwd: string): string | undefined {
  const text = raw.trim().replace(/^['"]/, '').replace(/['"]$/, '')
  if (!text || UNCERTAIN.test(text)) return undefined
  const resolved = isAbsolutePath(text) ? expandHomePath(text) : resolveRelativePath(text, cwd)
  const target = resolved && path.normalize(resolved)
  return isValidFilePath(target) ? target : undefined
}

function isAbsolutePath(text: string): boolean {
  return path.isAbsolute(text) || /^(?:~(?:$|[/\\])|[a-z]:[\\/]|\\\\[^\\/]+[\\/][^\\/]+)/i.test(text)
}

/** A single word such as `out` or `LICENSE` may be anything. */
function resolveRelativePath(text: string, cwd: string): string | undefined {
  const relative = text.replace(/^\.[/\\]/, '')
  const leadsUp = /^\.\.(?:$|[/\\])/.test(relative)
  return !leadsUp && /[/\\]|\.[a-z\d]{1,8}$/i.test(relative) ? path.resolve(cwd, relative) : undefined
}

/** Quotes count for nothing here, so that a separator within them yields one clause too many, never one too few. */
function splitClauses(command: string): string[] {
  return command
    .split(/[;&|]+/)
    .map((clause) => clause.trim())
    .filter(Boolean)
}

/** Without escapes: a backslash belongs to its word, as in Windows paths. */
function tokenizeShellLine(line: string): string[] {
  const tokens: string[] = []
  let token: string | undefined
  let quote = ''
  for (const character of line) {
    if (quote) {
      if (character === quote) quote = ''
      else token += character
    } else if (character === '"' || character === "'") {
      quote = character
      token ??= ''
    } else if (/\s/.test(character)) {
      if (token !== undefined) tokens.push(token)
      token = undefined
    } else {
      token = (token ?? '') + character
    }
  }
  if (token !== undefined) tokens.push(token)
  return tokens
}

function getExecutable([first = '']: string[]): string {
  return path.basename(first)
}

function findCopyTarget(tokens: string[], folder: string): string | undefined {
  const operands = tokens.slice(1).filter((token) => !token.startsWith('-'))
  if (operands.length !== 2) return undefined
  const [source, destination] = operands.map((operand) => resolveBashMutationPath(operand, folder))
  if (!source || !destination) return undefined
  return isDirectory(destination) ? path.join(destination, path.basename(source)) : destination
}

function findInplaceEdits(tokens: string[], folder: string): (string | undefined)[] {
  const executable = getExecutable(tokens)
  const isAwk = executable === 'awk'
  if (!isAwk && !['sed', 'gsed', 'perl'].includes(executable)) return []
  const takesScriptOption = isAwk || executable === 'perl'

  const files: (string | undefined)[] = []
  let isInplace = false
  let hasScript = false
  for (let index = 1; index < tokens.length; index++) {
    const token = tokens[index] ?? ''
    const next = tokens[index + 1]
    if (token.startsWith('-i')) {
      isInplace = true
      // `-i ''` asks for no backup, and `-i inplace` loads the extension of awk.
      if (token === '-i' && (next === '' || (isAwk && next === 'inplace'))) index++
    } else if ((takesScriptOption && (token === '-e' || token === '--exec')) || (isAwk && token === '-f')) {
      hasScript = true
      index++
    } else if (token.startsWith('-')) {
      // Without a value.
    } else if (!hasScript) {
      hasScript = true
    } else if (isInplace) {
      files.push(resolveBashMutationPath(token, folder))
    }
  }
  return files
}

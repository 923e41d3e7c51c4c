import { extractPathCandidate, extractWholeStringPathCandidate } from './path-candidates.ts'
import type { EffectiveCommand } from './shell-words.ts'

// Interpreters get whole programs on the command line. Their paths are the string literals that the program hands to
// the calls that open, list, move or start files.

export type CodeLanguage = 'javascript' | 'hash-comment'

export function isNodeCommand(name: string): boolean {
  return /^node(?:js|\.exe)?$/.test(name)
}

export function isStaticCodeCommand(name: string): boolean {
  return isNodeCommand(name) || /^(?:python(?:\d+(?:\.\d+)*)?|ruby|bun|deno)(?:\.exe)?$/.test(name)
}

export function staticCodeLanguage(name: string): CodeLanguage {
  return isNodeCommand(name) || /^(?:bun|deno)(?:\.exe)?$/.test(name) ? 'javascript' : 'hash-comment'
}

export interface InlineCode {
  /** Positions of the words that are program text. */
  indexes: Set<number>
  /** Program texts that stand in one word with their option. */
  attached: string[]
}

export function collectInlineCodeArguments(words: readonly string[], command: EffectiveCommand): InlineCode {
  const indexes = new Set<number>()
  const attached: string[] = []
  const first = command.index + 1
  if (/^deno(?:\.exe)?$/.test(command.name)) {
    if (words[first] === 'eval' && words[first + 1] !== undefined) indexes.add(first + 1)
    return { indexes, attached }
  }
  const takesCode = getCodeOption(command.name)
  for (let index = first; index < words.length; index++) {
    const word = words[index] ?? ''
    if (takesCode?.test(word) && words[index + 1]) indexes.add(index + 1)
    const code = /^(?:--eval=|--print=|-[ce])([\s\S]+)/.exec(word)?.[1]
    if (code && isStaticCodeCommand(command.name)) attached.push(code)
  }
  return { indexes, attached }
}

/** The options whose next word is a program. */
function getCodeOption(name: string): RegExp | undefined {
  if (isNodeCommand(name)) return /^(?:--eval|--print|-[a-df-oq-z]*[ep][a-z]*)$/i
  if (/^python(?:\d|\.exe$|$)/.test(name)) return /^-c$/
  if (/^(?:ruby|bun)(?:\.exe)?$/.test(name)) return /^(?:-e|--eval)$/
  return undefined
}

/** The paths in the order of the text. An unclosed string ends the search. */
export function collectStaticCodePathCandidates(
  code: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  language: CodeLanguage,
): string[] {
  const candidates: string[] = []
  const isScript = language === 'javascript'
  let position = 0
  while (position < code.length) {
    const character = code[position] ?? ''
    if (isScript && character === '/') {
      position = skipSlash(code, position)
    } else if (!isScript && character === '#') {
      position = findEnd(code, '\n', position)
    } else if (/["'`]/.test(character)) {
      const isTriple = !isScript && character !== '`' && code.startsWith(character.repeat(3), position)
      const start = position + (isTriple ? 3 : 1)
      const end = isTriple
        ? code.indexOf(character.repeat(3), start)
        : findClosingQuote(code, character, start)
      if (end < 0) break
      const extract = isTriple ? extractWholeStringPathCandidate : extractPathCandidate
      const candidate = extract(decodeStaticStringLiteral(code.slice(start, end)), platform, env)
      if (
        candidate !== undefined &&
        isUsedAsPath(code.slice(Math.max(0, position - 180), position), language)
      ) {
        candidates.push(candidate)
      }
      position = end + (isTriple ? 3 : 1)
    } else {
      position++
    }
  }
  return candidates
}

function findEnd(code: string, end: string, start: number): number {
  const index = code.indexOf(end, start)
  return index < 0 ? code.length : index + end.length
}

function findClosingQuote(code: string, quote: string, start: number): number {
  for (let index = start; index < code.length; index++) {
    if (code[index] === '\\') index++
    else if (code[index] === quote) return index
  }
  return -1
}

/** A comment, a regular expression, whose quotes open no string, or a division. */
function skipSlash(code: string, position: number): number {
  if (code[position + 1] === '/') return findEnd(code, '\n', position)
  if (code[position + 1] === '*') return findEnd(code, '*/', position + 2)
  const before = code.slice(Math.max(0, position - 180), position)
  return isJavaScriptRegexLiteralStart(before) ? skipJavaScriptRegexLiteral(code, position) : position + 1
}

const REGEX_KEYWORDS =
  /(?<![\w$])(?:case|delete|do|else|in|instanceof|of|return|throw|typeof|void|yield|await)$/

function isJavaScriptRegexLiteralStart(before: string): boolean {
  const text = before.trimEnd()
  return !text || /[([{:;,=!&|?~*%^+\-<>]$/.test(text) || REGEX_KEYWORDS.test(text)
}

/** Longer ones aren't looked for: every slash without an end would cost the rest of the text. */
const MAX_REGEX_LENGTH = 2000

function skipJavaScriptRegexLiteral(code: string, start: number): number {
  let isInClass = false
  for (let index = start + 1; index < Math.min(code.length, start + MAX_REGEX_LENGTH); index++) {
    const character = code[index]
    if (character === '\\') index++
    else if (character === '[') isInClass = true
    else if (character === ']') isInClass = false
    else if (character === '/' && !isInClass) {
      while (/[a-z]/i.test(code[index + 1] ?? '')) index++
      return index + 1
    }
  }
  return start + 1
}

export function decodeStaticStringLiteral(body: string): string {
  const decode = (_escape: string, ...codes: (string | undefined)[]) => {
    const code = Number.parseInt(codes.slice(0, 3).find(Boolean) ?? '', 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : ''
  }
  return body
    .replace(/\\x([\da-f]{2})|\\u\{([\da-f]+)\}|\\u([\da-f]{4})/gi, decode)
    .replace(/\\([\\/'"`])/g, '$1')
}

const FILE_METHODS = [
  ...['access', 'appendFile', 'chmod', 'chown', 'copyFile', 'cp', 'createReadStream', 'createWriteStream'],
  ...['exists', 'lstat', 'mkdir', 'mkdtemp', 'readFile', 'readdir', 'readlink', 'realpath', 'rename', 'rm'],
  ...['rmdir', 'stat', 'symlink', 'truncate', 'unlink', 'utimes', 'watch', 'writeFile'],
].join('|')

const JAVASCRIPT_FILE_CALL = new RegExp(
  String.raw`(?:${[
    String.raw`\bfs\s*\.\s*(?:open|opendir|${FILE_METHODS})(?:Sync)?`,
    String.raw`\brequire\s*\(\s*["'](?:node:)?fs["']\s*\)\s*\.\s*(?:open|opendir|${FILE_METHODS})(?:Sync)?`,
    String.raw`\b(?:${FILE_METHODS})(?:Sync)?`,
    String.raw`\bprocess\s*\.\s*chdir|\bpath\s*\.\s*(?:resolve|join|normalize)`,
  ].join('|')})\s*\([^()]*$`,
)

// Without a word boundary in front, so `urlopen` and other aliases count too.
const PYTHON_OPEN_CALL = /(?:open|Path|PurePath|PosixPath|WindowsPath)\s*\(\s*[rubfRUBF]*$/
const PYTHON_MODULE_CALL = /(?:os(?:\s*\.\s*path)?|pathlib|shutil|tempfile|subprocess)\s*\.\s*\w+\s*\([^()]*$/
const PYTHON_REGEX_CALL =
  /\bre\s*\.\s*(?:compile|search|match|fullmatch|findall|finditer|split|subn?)\s*\(\s*[rubfRUBF]*$/
const PYTHON_STRIP_CALL = /\.\s*[lr]?strip\s*\(\s*[rubfRUBF]*$/

/** Judges by the text before the string: other strings are addresses, patterns and messages. */
function isUsedAsPath(before: string, language: CodeLanguage): boolean {
  // Added to a folder, it isn't a path from the root.
  if (before.trimEnd().endsWith('+')) return false
  if (language === 'javascript') return JAVASCRIPT_FILE_CALL.test(before)
  return (
    !PYTHON_REGEX_CALL.test(before.slice(-80)) &&
    !PYTHON_STRIP_CALL.test(before.slice(-100)) &&
    (PYTHON_OPEN_CALL.test(before) || PYTHON_MODULE_CALL.test(before))
  )
}

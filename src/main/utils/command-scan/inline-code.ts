import { existsSync } from 'node:fs'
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

/** What the strings of a program stand for, in the order of the text. */
export interface ProgramStrings {
  paths: string[]
  /** Relative ones that don't look like paths, or may be anything else. */
  possiblePaths: string[]
  /** Command lines that it hands to a shell. */
  commands: string[]
}

export function readProgramStrings(
  code: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  language: CodeLanguage,
): ProgramStrings {
  const paths: string[] = []
  const possiblePaths: string[] = []
  const commands: string[] = []
  for (const { text, before, quote } of findStrings(code, language)) {
    const extract = quote.length > 1 ? extractWholeStringPathCandidate : extractPathCandidate
    const path = extract(text, platform, env)
    const isPath = isUsedAsPath(before, language)
    if (path !== undefined && (isPath || (KEPT_VALUE.test(before) && mayBeFile(path)))) paths.push(path)
    else if (isPath || /^\/?\.\.\//.test(text)) possiblePaths.push(text.replace(/^\//, ''))
    if (COMMAND_TEXT.test(before) || (quote === '`' && language === 'hash-comment')) commands.push(text)
  }
  return { paths, possiblePaths, commands }
}

interface StringLiteral {
  text: string
  /** As much of the code in front of it as tells what it is for. */
  before: string
  quote: string
}

/** An unclosed string ends the search. */
function* findStrings(code: string, language: CodeLanguage): Generator<StringLiteral> {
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
      const quote = isTriple ? character.repeat(3) : character
      const start = position + quote.length
      const end = isTriple ? code.indexOf(quote, start) : findClosingQuote(code, character, start)
      if (end < 0) return
      const text = decodeStaticStringLiteral(code.slice(start, end))
      yield { text, before: code.slice(Math.max(0, position - 180), position), quote }
      position = end + quote.length
    } else {
      position++
    }
  }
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

/** A value that the program may use anywhere: of a variable, a field, a named argument, a list or a loop. */
const KEPT_VALUE = /(?:(?<![=!<>])=|[:[]|\b(?:in|of))\s*(?:[[(][^()[\]]*)?[rubf]{0,2}$/i

/** Addresses on servers look like paths, too. */
function mayBeFile(candidate: string): boolean {
  return !candidate.startsWith('/') || (/^\/[^/]+\/./.test(candidate) && existsSync(candidate))
}

/** In front of a command line: the calls that start one, and the names that it is kept under. */
const COMMAND_TEXT =
  /\b(?:system|popen|getoutput|getstatusoutput|run|call|check_call|check_output|Popen|exec(?:File)?(?:Sync)?|spawn(?:Sync)?|create_subprocess_shell)\s*(?:\([^()]*)?$|(?:cmd|command)\s*=\s*[rubf]*$/i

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
    String.raw`\brequire|\bprocess\s*\.\s*chdir|\bpath\s*\.\s*(?:resolve|join|normalize)`,
  ].join('|')})\s*\([^()]*$`,
)

// Without a word boundary in front, so `urlopen` and other aliases count too.
const PYTHON_OPEN_CALL = /(?:open|Path|PurePath|PosixPath|WindowsPath)\s*\(\s*[rubfRUBF]*$/
const PYTHON_MODULE_CALL =
  /(?:os(?:\s*\.\s*path)?|pathlib|shutil|tempfile|subprocess|\b(?:io|glob|codecs|fileinput|linecache|sqlite3|zipfile|tarfile|runpy))\s*\.\s*\w+\s*\([^()]*$/
/** Those of libraries for tables, and of Ruby. */
const OTHER_READERS =
  /\.\s*read_\w+\s*\(\s*[rubf]*$|\b(?:File|IO|Dir|FileUtils)\s*(?:\.\s*\w+\??\s*\(?|\[)[^()]*$/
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
    (PYTHON_OPEN_CALL.test(before) || PYTHON_MODULE_CALL.test(before) || OTHER_READERS.test(before))
  )
}

import { existsSync } from 'node:fs'
import path from 'node:path'
import { isDirectory } from '#main/base/files.ts'
import { isPathTooLong } from '#main/base/paths.ts'
import { extractHeredocBlocks } from './heredocs.ts'
import {
  collectInlineCodeArguments,
  isStaticCodeCommand,
  readProgramStrings,
  staticCodeLanguage,
} from './inline-code.ts'
import { findLinkedFile } from './links.ts'
import { expandEnvironmentVariables, extractPathCandidate } from './path-candidates.ts'
import { collectProgramCommands } from './program-texts.ts'
import { findPathBehindValue, listShellSpellings } from './shell-spellings.ts'
import {
  collectLocalWords,
  collectNonPathArgumentIndexes,
  type EffectiveCommand,
  isShellCommand,
  OUTPUT_ONLY_COMMANDS,
  resolveEffectiveCommand,
  splitTopLevelShellSegments,
  tokenizeShellLike,
} from './shell-words.ts'
import { findAssignedNames } from './variables.ts'

/** How deep commands may stand in the arguments of others. */
const MAX_DEPTH = 4

/** Commands that take what they read for words or commands. */
const WORD_READERS = /^(?:xargs|parallel|while|until|read|mapfile|readarray|eval|source|\.|perl|php)$/

/** Of a command whose words are text, patterns or programs, or that runs elsewhere. */
const REDEFINITION =
  /\balias\s|(?<![\w-])(?:echo|printf|logger|tr|basename|dirname|[ef]?grep|rg|ripgrep|g?sed|[gmn]?awk|jq|git|gh|ssh|docker|podman|kubectl)\s*\(\s*\)|\bfunction\s/

/** What may keep a `cd` to an existing folder from being run, or from succeeding. */
const FOLDER_CHANGE = /\b(?:if|for|while|until|case|select|alias|rm|rmdir|mv|CDPATH)\b|[{}]/

/** Tells programs where others are installed. A command that names such a variable is read with its value. */
const PROGRAM_FOLDERS = /^(?!CDPATH)(?:\w*PATH|\w+_HOME)=[^`(]*$/

/** It may stand in one word with its program. */
const PROGRAM_OPTION = /^(?:-e|--expression=)/

function isReader(name: string): boolean {
  return isShellCommand(name) || isStaticCodeCommand(name) || WORD_READERS.test(name)
}

/** Reads a command as text and collects the paths that it names, in the order of their first appearance. */
export class CommandReader {
  readonly #cwd: string
  readonly #platform: NodeJS.Platform
  /** The values of the moment: the command may set variables on its way. */
  readonly #env: NodeJS.ProcessEnv
  readonly #assignedNames: Set<string>
  /** A command may have another meaning than its name says. */
  readonly #definesCommands: boolean
  readonly #isDeniedName: (word: string) => boolean
  /** Where the command stands after its `cd`s; empty for the folder in which it starts. */
  #folder = ''
  /** No command can stand anywhere else. */
  #isFolderCertain: boolean
  /** A command also runs when a `cd` before it has failed. */
  readonly #passesFailures: boolean
  /** What is read is a quoted text that hardly is a command: a pattern, a query, a message. */
  #isText = false
  readonly #candidates = new Set<string>()
  readonly #unreadableParts = new Set<string>()

  /** `isDeniedName` finds words that count as paths whatever their form. */
  constructor(
    command: string,
    cwd: string,
    platform: NodeJS.Platform,
    env: NodeJS.ProcessEnv,
    isDeniedName: (word: string) => boolean,
  ) {
    this.#cwd = cwd
    this.#platform = platform
    // On Windows the letter case of names doesn't count, which a copy wouldn't know.
    this.#env = platform === 'win32' ? env : { ...env, PWD: cwd, OLDPWD: cwd }
    this.#assignedNames = findAssignedNames(command)
    this.#passesFailures = /[;\n]/.test(command)
    this.#isFolderCertain =
      !/[()`]|\|\||(?<![&>])&(?!&)/.test(command) && !(this.#passesFailures && FOLDER_CHANGE.test(command))
    this.#definesCommands = REDEFINITION.test(command)
    this.#isDeniedName = isDeniedName
    const script = platform === 'win32' ? command : joinValues(command)
    this.#readScript(script)
    // Bash knows escaped quotes within `$'…'`, other shells end the string there: both readings count.
    if (script.includes("$'") && script.includes("\\'")) this.#readScript(script.replaceAll("\\'", ''))
    // A shell joins lines within a word, too.
    if (platform !== 'win32' && script.includes('\\\n')) this.#readScript(script.replaceAll('\\\n', ''))
  }

  get candidates(): ReadonlySet<string> {
    return this.#candidates
  }

  /** What starts commands that don't stand in the text. */
  get unreadableParts(): ReadonlySet<string> {
    return this.#unreadableParts
  }

  #readScript(script: string): void {
    const { command, blocks } = extractHeredocBlocks(script)
    for (const { before, after, body, isExpanded } of blocks) {
      const owner = this.#split(before).at(-1)
      const followers = this.#split(after).filter(({ link }) => link === 'pipe')
      for (const { command } of [owner, ...followers].filter((segment) => segment !== undefined)) {
        if (isStaticCodeCommand(command.name)) this.#readCode(body, command.name, 0)
        else if (isReader(command.name)) this.#readCommands(body, 0)
      }
      if (isExpanded) this.#readCommands(extractSubstitutions(body), 0)
    }
    this.#readCommands(command, 0)
  }

  #split(text: string) {
    return splitTopLevelShellSegments(text, this.#platform).map((segment) => {
      const words = tokenizeShellLike(segment.text, this.#platform)
      return { ...segment, words, command: resolveEffectiveCommand(words) }
    })
  }

  #readCommands(text: string, depth: number): void {
    const segments = this.#split(text)
    // Whether the output of a segment is taken for words or commands further down its pipe.
    const isRead: boolean[] = []
    for (let index = segments.length - 2; index >= 0; index--) {
      const next = segments[index + 1]
      const isReadNext = next?.link === 'pipe' && isReader(next.command.name)
      isRead[index] = next?.link !== 'next' && (isReadNext || isRead[index + 1] === true)
    }
    let source = ''
    for (const [index, { text, words, command, link, isConditional }] of segments.entries()) {
      // No command gets there, and the path would be looked at again for each word.
      if (isPathTooLong(this.#folder)) break
      // What these print stands in the text or in a file, and can be judged as any script can.
      const isKnown = link !== 'pipe' || /^(?:cat|echo|printf)$/.test(source)
      if (!isKnown && readsProgram(words, command)) this.#unreadableParts.add(`| ${text}`)
      if (link !== 'redirection') source = command.name
      const substitutions = extractSubstitutions(text)
      if (substitutions) this.#readCommands(substitutions, depth)
      this.#readWords(words, isRead[index] === true, depth, link === 'redirection')
      if (command.name !== 'cd') continue
      // In a pipe or another shell it changes nothing here.
      const isOwn =
        depth === 0 && words[0] === 'cd' && link !== 'pipe' && segments[index + 1]?.link !== 'pipe'
      this.#isFolderCertain &&= isOwn && !(isConditional && this.#passesFailures)
      this.#changeFolder(words[command.index + 1])
    }
  }

  #readWords(allWords: string[], isRead: boolean, depth: number, isTarget: boolean): void {
    const words = this.#definesCommands
      ? allWords
      : collectLocalWords(allWords, resolveEffectiveCommand(allWords))
    const command = resolveEffectiveCommand(words)
    const { indexes: codeIndexes, attached } = collectInlineCodeArguments(words, command)
    const isReadText = isRead && OUTPUT_ONLY_COMMANDS.includes(command.name)
    const nonPathIndexes =
      isReadText || this.#definesCommands ? new Set() : collectNonPathArgumentIndexes(words, command)
    const startsShell = command.name === 'eval' || words.some((word) => isShellCommand(path.basename(word)))

    for (const code of attached) this.#readCode(code, command.name, depth)
    for (const [index, word] of words.entries()) {
      if (nonPathIndexes.has(index)) {
        const program = word.replace(PROGRAM_OPTION, '')
        for (const text of collectProgramCommands(command.name, program)) this.#readNested(text, depth)
      } else if (codeIndexes.has(index)) {
        this.#readCode(word, command.name, depth)
      } else if (index === command.index && !isTarget && this.#findLinkedFile(word) === 'program') {
        if (word.startsWith('.')) this.#addCandidates(path.dirname(word))
      } else if (index <= command.index && !isTarget && this.#isInstalledProgram(word)) {
        // It runs under its name as well.
      } else if (PROGRAM_FOLDERS.test(word)) {
        this.#assign(word)
      } else if (word) {
        this.#readWord(word, depth, startsShell)
      }
    }
  }

  #readWord(word: string, depth: number, mayBeCommand: boolean): void {
    const isPath = this.#addCandidates(word)
    if (this.#folder && word.includes('PWD') && this.#platform !== 'win32') {
      this.#env.PWD = this.#folder.startsWith('/') ? this.#folder : `${this.#cwd}/${this.#folder}`
      this.#addCandidates(word)
      this.#env.PWD = this.#cwd
    }
    // The name of a variable in a variable.
    if (/\$\{!\w+\}/.test(word)) this.#unreadableParts.add(word)
    const value = /^[\w-]+=\(?(.+)/s.exec(word)?.[1]
    if (value) this.#addCandidates(value)
    this.#assign(word)
    const mayHoldCommand = mayBeCommand || !isPath || /[;&|<>\n]/.test(word)
    if (!mayHoldCommand || !/["'\s;&|<>]/.test(word)) return
    if (depth === MAX_DEPTH && mayBeCommand) this.#unreadableParts.add(word)
    const isOuterText = this.#isText
    this.#isText ||= !mayBeCommand
    this.#readNested(word, depth)
    const unescaped = unescapeQuoted(word)
    if (unescaped !== word) this.#readNested(unescaped, depth)
    this.#isText = isOuterText
  }

  #readNested(text: string, depth: number): void {
    if (depth < MAX_DEPTH) this.#readCommands(text, depth + 1)
  }

  #readCode(code: string, interpreter: string, depth: number): void {
    const language = staticCodeLanguage(interpreter)
    const unescaped = unescapeQuoted(code)
    if (unescaped !== code) this.#readCode(unescaped, interpreter, depth)
    const strings = readProgramStrings(code, this.#platform, this.#env, language)
    for (const candidate of strings.paths) this.#addCandidate(candidate)
    for (const name of strings.possiblePaths) {
      if (this.#leadsElsewhere(`./${name}`) && existsSync(this.#getPlace(name))) this.#addCandidate(name)
    }
    for (const command of strings.commands) this.#readNested(command, depth)
  }

  /** Answers whether the word is a path as it is written. */
  #addCandidates(word: string): boolean {
    const spellings =
      this.#platform === 'win32'
        ? []
        : listShellSpellings(word, this.#env, (name) => this.#assignedNames.has(name))
    const [asWritten, ...others] = [word, ...spellings].map((spelling) => {
      const place = this.#join(spelling)
      if (this.#isDeniedName(place)) this.#candidates.add(place)
      const candidate = extractPathCandidate(spelling, this.#platform, this.#env)
      if (candidate === undefined && this.#leadsElsewhere(spelling)) this.#addCandidate(spelling)
      return candidate
    })
    if (this.#platform === process.platform) others.push(...[word, ...spellings].map(findPathBehindValue))
    for (const candidate of [asWritten, ...others]) if (candidate !== undefined) this.#addCandidate(candidate)
    return asWritten !== undefined
  }

  /**
   * A plain word may be a path too, which counts once it leads to another place than its text says. Links to programs
   * don't: the Python of a project is one to the system's, which runs under its name as well.
   */
  #leadsElsewhere(word: string): boolean {
    if (isPathTooLong(word)) return false
    const climbs = /[\\/]\.\.(?:[\\/]|$)/.test(word) && !/\s/.test(word)
    return climbs || this.#findLinkedFile(word) === 'other'
  }

  #findLinkedFile(word: string) {
    if (this.#platform !== process.platform) return undefined
    return findLinkedFile(this.#getPlace(), word)
  }

  #isInstalledProgram(word: string): boolean {
    const folders = this.#env.PATH?.split(path.delimiter) ?? []
    return path.isAbsolute(word) && folders.includes(path.dirname(word))
  }

  #getPlace(name = ''): string {
    const folder = this.#folder.replace(/^~(?=\/|$)/, () => this.#env.HOME ?? '~')
    return path.resolve(this.#cwd, folder, name)
  }

  #addCandidate(candidate: string): void {
    if (this.#isText && this.#platform === process.platform && !hasTopFolder(candidate)) return
    this.#candidates.add(this.#join(candidate))
    if (!this.#isFolderCertain) this.#candidates.add(candidate)
  }

  #changeFolder(target = '~'): void {
    const expanded = expandEnvironmentVariables(target, this.#platform, this.#env)
    this.#isFolderCertain &&= !/^-|[$`*?[{]/.test(expanded)
    if (target === '-') return
    if (target === '~') this.#addCandidate(target)
    this.#folder = this.#join(expanded)
    if (isPathTooLong(this.#folder)) this.#candidates.add(this.#folder)
    if (this.#passesFailures) this.#isFolderCertain &&= isDirectory(this.#getPlace())
  }

  #join(target: string): string {
    return !this.#folder || /^(?:[\\/~]|[a-z]:)/i.test(target) ? target : `${this.#folder}/${target}`
  }

  /** A value that the command computes stays unknown. */
  #assign(word: string): void {
    const [, name, isAdded, value = ''] = /^([a-z_]\w*)(\+?)=(.*)$/is.exec(word) ?? []
    if (!name || this.#platform === 'win32') return
    const added = expandEnvironmentVariables(value, this.#platform, this.#env)
    const expanded = isAdded ? (this.#env[name] ?? '') + added : added
    this.#env[name] = /[$`]/.test(expanded) || isPathTooLong(expanded) ? undefined : expanded
  }
}

/** Addresses on servers and patterns between slashes look like paths as well. */
function hasTopFolder(candidate: string): boolean {
  const [, folder] = path.normalize(candidate).split(path.sep)
  return !candidate.startsWith('/') || !folder || /[*?[{$`]/.test(folder) || existsSync(`/${folder}`)
}

/** As the inner command or program gets what stood between double quotes. Whether it did isn't known any more. */
function unescapeQuoted(text: string): string {
  return /\\["$`]/.test(text) ? text.replace(/\\(["$`\\])/g, '$1') : text
}

/** The variable of blanks parts words, and blanks within braces don't. */
function joinValues(command: string): string {
  return command
    .replace(/\$\(\s*pwd\s*\)|`\s*pwd\s*`/g, '$PWD')
    .replace(/\$(?:IFS\b|\{IFS\b(?:(?!\$\{IFS)[^}])*\})/g, ' ')
    .replace(/(?<=\$\{\w+:)[ \t]+/g, '0')
}

/** Whether a shell or interpreter takes its program from its input. */
function readsProgram(words: readonly string[], { index, name }: EffectiveCommand): boolean {
  if (!isShellCommand(name) && !isStaticCodeCommand(name)) return false
  const operands = words.slice(index + 1)
  return (
    operands.every((word) => /^-(?:$|-?[a-z]*$)/i.test(word) && !/^-\w*[cemp]/.test(word)) ||
    operands[0] === '-s'
  )
}

/**
 * The commands that stand in `$(…)` and backquotes, each on a line of its own. What an inner one prints becomes words of
 * the outer one, so none of its own words is mere text: `:` takes them all.
 */
function extractSubstitutions(text: string): string {
  if (!/\$\(|`/.test(text)) return ''
  let result = ''
  let depth = 0
  let isInBackquotes = false
  for (let index = 0; index < text.length; index++) {
    const character = text[index] ?? ''
    const isInside = depth > 0 || isInBackquotes
    if (text.startsWith('$(', index)) {
      depth++
      index++
      result += isInside ? '\n: ' : '\n'
    } else if (character === '`') {
      isInBackquotes = !isInBackquotes
      result += isInBackquotes && isInside ? '\n: ' : '\n'
    } else if (depth > 0 && /[()]/.test(character)) {
      depth += character === '(' ? 1 : -1
      result += '\n'
    } else if (isInside) {
      result += character
    }
  }
  return result
}

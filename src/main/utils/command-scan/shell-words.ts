export interface EffectiveCommand {
  /** Where the command stands among the words. */
  index: number
  /** In lower case and without its folder. */
  name: string
}

export interface ShellSegment {
  text: string
  /** How it hangs on the segment before: as the next command, the reader of its output, or a file that it names. */
  link: 'next' | 'pipe' | 'redirection'
  /** It runs only when the one before has succeeded. */
  isConditional: boolean
}

/** Cuts at everything that starts another command, and at redirections, so that their targets are examined too. */
export function splitTopLevelShellSegments(text: string, platform: NodeJS.Platform): ShellSegment[] {
  const segments: ShellSegment[] = []
  let start = 0
  let link: ShellSegment['link'] = 'next'
  let isConditional = false
  const endSegment = (end: number) => {
    const segment = text.slice(start, end).trim()
    if (!segment) return
    segments.push({ text: segment, link, isConditional })
    link = 'next'
    isConditional = false
  }
  const isWindows = platform === 'win32'
  let wordStart = 0
  for (let index = 0; index < text.length; index++) {
    const character = text[index] ?? ''
    if (/\s/.test(character)) wordStart = index + 1
    if (character === '#' && index === wordStart && !isWindows) {
      // A quote in a comment opens nothing.
      const end = text.indexOf('\n', index)
      index = (end < 0 ? text.length : end) - 1
      wordStart = -1
    } else if (character === (isWindows ? '^' : '\\')) index++
    else if (character === '"' || (character === "'" && !isWindows))
      index = findQuoteEnd(text, index, platform)
    else if (/[;&|<>\n]/.test(character)) {
      endSegment(index)
      start = index + 1
      wordStart = index + 1
      if (character === '&' && text[index - 1] === '&') isConditional = true
      // Of several signs in a row, as in `|&` and `>&`, the strongest counts.
      if (character === '|' && text[index - 1] !== '|' && text[index + 1] !== '|') link = 'pipe'
      else if (/[<>]/.test(character) && link === 'next') link = 'redirection'
    }
  }
  endSegment(text.length)
  return segments
}

/** An unclosed quote takes the rest. Backslashes escape nothing between single quotes, and nothing on Windows. */
function findQuoteEnd(text: string, start: number, platform: NodeJS.Platform): number {
  const quote = text[start] ?? ''
  if (quote === "'" || platform === 'win32') {
    const end = text.indexOf(quote, start + 1)
    return end < 0 ? text.length : end
  }
  let end = start + 1
  while (end < text.length && text[end] !== quote) end += text[end] === '\\' ? 2 : 1
  return end
}

/** Backslashes stay in their words, since they may be the separators of a Windows path. */
export function tokenizeShellLike(text: string, platform: NodeJS.Platform): string[] {
  const words: string[] = []
  let word: string | undefined
  for (let index = 0; index < text.length; index++) {
    const character = text[index] ?? ''
    if (character === '"' || character === "'") {
      const end = findQuoteEnd(text, index, platform)
      word = (word ?? '') + text.slice(index + 1, end)
      index = end
    } else if (/[\s|&;<>]/.test(character)) {
      if (word !== undefined) words.push(word)
      word = undefined
    } else {
      word = (word ?? '') + character
    }
  }
  if (word !== undefined) words.push(word)
  return words
}

const ASSIGNMENT = /^[a-z_]\w*=/i

const ENV_OPTIONS_WITH_VALUE = ['-u', '--unset', '-C', '--chdir', '-S', '--split-string']

const MAX_WRAPPERS = 4

/** Looks through assignments and the commands that only start another one. */
export function resolveEffectiveCommand(words: readonly string[]): EffectiveCommand {
  let index = words.findIndex((word) => !ASSIGNMENT.test(word))
  if (index < 0) index = words.length
  for (let wrappers = 0; wrappers < MAX_WRAPPERS; wrappers++) {
    const name = commandNameOf(words[index])
    if (name === 'env') {
      index++
      while (isEnvArgument(words[index])) index += ENV_OPTIONS_WITH_VALUE.includes(words[index] ?? '') ? 2 : 1
    } else if (name === 'command' || name === 'builtin' || name === 'nohup') {
      index++
      while (words[index]?.startsWith('-')) index++
    } else {
      break
    }
  }
  return { index, name: commandNameOf(words[index]) }
}

function isEnvArgument(word = ''): boolean {
  return ASSIGNMENT.test(word) || (word.startsWith('-') && word !== '-')
}

function commandNameOf(word = ''): string {
  return (word.split(/[\\/]/).at(-1) || word).toLowerCase()
}

export function isShellCommand(name: string): boolean {
  return /^(?:ba|da|k|z)?sh(?:\.exe)?$/.test(name)
}

const SSH_OPTIONS_WITH_VALUE = [
  ...['-B', '-b', '-c', '-D', '-E', '-e', '-F', '-I', '-i', '-J', '-L', '-l', '-m', '-O', '-o', '-P', '-p'],
  ...['-R', '-S', '-W', '-w', '-config', '-identityfile', '-certificatefile', '-proxyjump', '-proxycommand'],
]

/** Without what runs on another machine or in a container, where paths lead elsewhere. */
export function collectLocalWords(words: readonly string[], { index, name }: EffectiveCommand): string[] {
  if (name === 'ssh') return [...words.slice(0, index), ...collectLocalSshTokens(words.slice(index))]
  const end = words.indexOf('exec', index) + 1
  const start = words.slice(index, end).join(' ')
  return words.slice(0, CONTAINER_COMMAND.test(start) ? end : undefined)
}

const CONTAINER_COMMAND = /^(?:docker|podman|kubectl|docker-compose|docker compose) exec$/

/** The list begins with `ssh` itself. */
function collectLocalSshTokens(words: readonly string[]): string[] {
  let end = 1
  while (words[end]?.startsWith('-')) {
    const option = words[end] ?? ''
    if (option === '--') return words.slice(0, end + 1)
    end += SSH_OPTIONS_WITH_VALUE.includes(option) && words[end + 1] ? 2 : 1
  }
  return words.slice(0, end + 1)
}

/** Their words are texts, and none of them a file to open. */
export const OUTPUT_ONLY_COMMANDS = ['echo', 'printf', 'logger', 'tr', 'basename', 'dirname']
const SEARCH_COMMANDS = ['grep', 'egrep', 'fgrep', 'rg', 'ripgrep']
const PROGRAM_COMMANDS = ['sed', 'gsed', 'awk', 'gawk', 'mawk', 'nawk', 'jq']
const SEARCH_OPTIONS_WITH_VALUE = [
  ...['-A', '-B', '-C', '-m', '--after-context', '--before-context', '--context', '--max-count'],
  ...['-g', '--glob', '-t', '--type', '-T', '--type-not'],
]
/** What people are to read stands behind such options. */
const MESSAGE_OPTIONS: [command: RegExp, option: RegExp][] = [
  [/^git (?:commit|merge|stash|tag) /, /^(?:-[a-z]*m|--message[= ])./s],
  [/^gh (?:issue|pr|release) /, /^(?:-[bt]|--(?:body|notes|title)[= ])./s],
]
const DYNAMIC_EXPANSION = /\$[({[]|`/

/** Positions of words that are text, a pattern or a program, whatever they look like. */
export function collectNonPathArgumentIndexes(
  words: readonly string[],
  command: EffectiveCommand,
): Set<number> {
  const indexes = new Set<number>()
  const first = command.index + 1
  if (OUTPUT_ONLY_COMMANDS.includes(command.name)) {
    // It prints into a variable.
    if (words[first] === '-v') return indexes
    for (let index = first; index < words.length; index++) {
      if (!DYNAMIC_EXPANSION.test(words[index] ?? '')) indexes.add(index)
    }
    return indexes
  }
  const start = words.slice(command.index, first + 2).join(' ')
  const isMessage = MESSAGE_OPTIONS.find(([messenger]) => messenger.test(start))?.[1]
  if (isMessage) {
    for (const [index, word] of words.entries()) {
      const isText = isMessage.test(word) || isMessage.test(`${words[index - 1]} ${word}`)
      if (isText && !DYNAMIC_EXPANSION.test(word)) indexes.add(index)
    }
    return indexes
  }
  const isSearch = SEARCH_COMMANDS.includes(command.name)
  const isAwk = command.name.endsWith('awk')
  if (!isSearch && !PROGRAM_COMMANDS.includes(command.name)) return indexes

  let hasPattern = false
  for (let index = first; index < words.length; index++) {
    const word = words[index] ?? ''
    if (/^(?:-e|--regexp|--expression)$/.test(word)) {
      hasPattern = true
      indexes.add(++index)
    } else if (/^(?:-e|--regexp=|--expression=)/.test(word)) {
      hasPattern = true
      indexes.add(index)
    } else if (word === '-f' || word === '--file') {
      // The file that holds the patterns is read like any other.
      hasPattern = true
      index++
    } else if (isAwk && word === '-v') {
      // The value may be a file that the program opens.
      index++
    } else if ((isSearch && SEARCH_OPTIONS_WITH_VALUE.includes(word)) || (isAwk && word === '-F')) {
      indexes.add(++index)
    } else if (!word.startsWith('-') && !(word === '' && words[index - 1] === '-i')) {
      // An empty one is a pattern as well, but behind `-i` it asks for no backup.
      if (!hasPattern) indexes.add(index)
      break
    }
  }
  return indexes
}

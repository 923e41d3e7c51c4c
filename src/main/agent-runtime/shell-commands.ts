import { getUserHomeDir } from '#main/base/paths.ts'

/** One word as the command gets it: without its quotes and escapes, and with the home folder for `$HOME`. */
export interface ShellWord {
  text: string
  /** Written without quotes, escapes, variables and wildcards: the shell takes it as it stands. */
  isPlain: boolean
  /** Holds a value that `text` doesn't show. */
  hasVariable: boolean
  /** The shell may put the names of files in its place. */
  hasWildcard: boolean
}

export interface ShellCommand {
  words: ShellWord[]
  /** Files that are redirected into it. */
  inputs: ShellWord[]
  /** Its output or errors go to a file. */
  writesFile: boolean
  /** What stands behind it; a line break counts as `;`. */
  separator: '&&' | '||' | '|' | '&' | ';'
}

/**
 * Cuts a line into the commands that a POSIX shell or Bash would start. Answers nothing for syntax that starts
 * commands from within a word, hides them from this reading, or that the two understand differently.
 */
export function parseShellCommands(line: string): ShellCommand[] | undefined {
  // Some expansions run what a variable holds, and an escaped line break after the dollar sign hides them. In Bash,
  // `$_` is the last word of the command before.
  if (/`|\$(?:[([]|\\\n|\{(?!\w+\})|\{?_\b)/.test(line)) return undefined

  const commands: ShellCommand[] = []
  const startCommand = (): ShellCommand => ({ words: [], inputs: [], writesFile: false, separator: ';' })
  let command = startCommand()
  let redirection = ''
  for (const token of readTokens(line)) {
    if (!token) return undefined
    if (typeof token === 'object') {
      if (!redirection) command.words.push(token)
      else if (redirection === '<') command.inputs.push(token)
      else if (isFileWrite(redirection, token)) command.writesFile = true
      redirection = ''
    } else if (redirection) {
      return undefined
    } else if (/[<>]/.test(token)) {
      redirection = token
    } else if (command.words.length > 0 || command.writesFile) {
      command.separator = token === '\n' ? ';' : (token as ShellCommand['separator'])
      commands.push(command)
      command = startCommand()
    }
  }
  return commands
}

function isFileWrite(redirection: string, target: ShellWord): boolean {
  if (redirection === '<&') return false
  if (redirection === '>&' && /^(?:\d+|-)$/.test(target.text)) return false
  // To a POSIX shell, `&>` ends the command, and what follows is the next one.
  return redirection.startsWith('&') || redirection === '<>' || target.text !== '/dev/null' || !target.isPlain
}

const VARIABLE = String.raw`\$(?:\{\w+\}|[a-zA-Z_]\w*|[\d@*#?!$-])`
const VARIABLES = new RegExp(VARIABLE, 'g')

/** The text as it is when its variables are empty. */
export function removeVariables(text: string): string {
  return text.replace(VARIABLES, '')
}

/** Braces have no place here: Bash makes several words of one. */
const TOKEN = new RegExp(
  [
    String.raw`(?<escapedLineBreak>\\\n)|(?<blank>[ \t]+)`,
    String.raw`(?<redirection>&>>?|>>|>\||[<>]&|<>|<(?!<)|>)|(?<separator>&&|\|\||[;|&\n])`,
    String.raw`'(?<single>[^']*)'|"(?<double>(?:[^"\\]|\\.)*)"|\\(?<escaped>.)|(?<variable>${VARIABLE})`,
    String.raw`(?<plain>(?:[\w./:,=+@%-]|\{\})+)|(?<character>[^(){}<'"\\])`,
  ].join('|'),
  'sy',
)

/** Words and operators, and a line break at the end; an empty token where the syntax isn't understood. */
function* readTokens(line: string): Generator<ShellWord | string> {
  let word: ShellWord | undefined
  const extend = (text: string, flags: Partial<ShellWord> = {}) => {
    const flagsSoFar = word ?? { isPlain: true, hasVariable: false, hasWildcard: false }
    word = { ...flagsSoFar, ...flags, text: (word?.text ?? '') + text }
  }
  const extendByVariable = (variable: string) => {
    const isHome = /^\$\{?HOME\}?$/.test(variable)
    extend(isHome ? getUserHomeDir() : variable, { isPlain: false, ...(!isHome && { hasVariable: true }) })
  }

  for (let position = 0; position < line.length; position = TOKEN.lastIndex) {
    TOKEN.lastIndex = position
    const token = TOKEN.exec(line)?.groups
    if (!token) return yield ''
    const next = line[TOKEN.lastIndex] ?? ''

    if (token.escapedLineBreak) continue
    if (token.character === '#' && !word) {
      const end = line.indexOf('\n', position)
      TOKEN.lastIndex = end < 0 ? line.length : end
    } else if (token.single !== undefined) {
      // After a dollar sign, Bash alone knows escapes.
      if (line[position - 1] === '$' && /\\(?![nt])/.test(token.single)) return yield ''
      extend(token.single, { isPlain: false })
    } else if (token.double !== undefined) {
      extend('', { isPlain: false })
      for (const part of token.double.match(QUOTED_PART) ?? []) {
        if (part.startsWith('$') && part !== '$') extendByVariable(part)
        else extend(part.replace(/^\\(?:([$"\\])|\n)/, '$1'))
      }
    } else if (token.escaped !== undefined) {
      extend(token.escaped, { isPlain: false })
    } else if (token.variable !== undefined) {
      extendByVariable(token.variable)
    } else if (token.plain !== undefined) {
      extend(token.plain)
    } else if (token.character === '$' && /['"]/.test(next)) {
      // Bash takes it for a part of the quotes.
      extend('', { isPlain: false, hasVariable: true })
    } else if (token.character !== undefined) {
      extend(token.character, describeCharacter(token.character, next, word === undefined))
    } else {
      // The digit right before `<` or `>` names a stream.
      const isStream = /^[<>]/.test(token.redirection ?? '') && word?.isPlain && /^\d$/.test(word.text)
      if (word && !isStream) yield word
      word = undefined
      if (!token.blank) yield token.redirection ?? token.separator ?? ''
    }
  }
  if (word) yield word
  yield '\n'
}

/** A variable, an escape, or text. */
const QUOTED_PART = new RegExp(String.raw`${VARIABLE}|\\.|[^$\\]+|\$`, 'gs')

/** What an unquoted character makes of its word. */
function describeCharacter(character: string, next: string, isFirst: boolean): Partial<ShellWord> {
  if (/[*?[]/.test(character)) return { isPlain: false, hasWildcard: true }
  // `~+` and `~-` are the present and the last folder, `~name` is another user's.
  const isOtherFolder = character === '~' && isFirst && !/^[/\s]?$/.test(next)
  return character === '$' || isOtherFolder ? { isPlain: false } : {}
}

/** One word as the command gets it: without its quotes and escapes. */
export interface ShellWord {
  text: string
  /** Written without quotes, escapes, variables, wildcards and braces: the shell takes it as it stands. */
  isPlain: boolean
  /** The shell may put options in its place that `text` doesn't show. */
  isUnpredictable: boolean
}

export interface ShellCommand {
  words: ShellWord[]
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
  // Some expansions run what a variable holds, and an escaped line break after the dollar sign hides them.
  if (/`|\$(?:[([]|\\\n|\{(?!\w+\}))/.test(line)) return undefined

  const commands: ShellCommand[] = []
  let command: ShellCommand = { words: [], writesFile: false, separator: ';' }
  let redirection = ''
  for (const token of readTokens(line)) {
    if (!token) return undefined
    if (typeof token === 'object') {
      if (!redirection) command.words.push(token)
      else if (isFileWrite(redirection, token)) command.writesFile = true
      redirection = ''
    } else if (redirection) {
      return undefined
    } else if (/[<>]/.test(token)) {
      redirection = token
    } else if (command.words.length > 0 || command.writesFile) {
      command.separator = token === '\n' ? ';' : (token as ShellCommand['separator'])
      commands.push(command)
      command = { words: [], writesFile: false, separator: ';' }
    }
  }
  return commands
}

function isFileWrite(redirection: string, target: ShellWord): boolean {
  if (redirection === '<' || redirection === '<&') return false
  if (redirection === '>&' && /^(?:\d+|-)$/.test(target.text)) return false
  return redirection === '<>' || target.text !== '/dev/null' || !target.isPlain
}

const TOKEN =
  /(?<escapedLineBreak>\\\n)|(?<blank>[ \t]+)|(?<redirection>&>>?|>>|>\||[<>]&|<>|<(?!<)|>)|(?<separator>&&|\|\||[;|&\n])|'(?<single>[^']*)'|"(?<double>(?:[^"\\]|\\.)*)"|\\(?<escaped>.)|(?<plain>[\w./:,=+@%-]+)|(?<character>[^()<'"\\])/sy

/** Words and operators, and a line break at the end; an empty token where the syntax isn't understood. */
function* readTokens(line: string): Generator<ShellWord | string> {
  let word: ShellWord | undefined
  const extend = (text: string, flags: Partial<ShellWord> = {}) => {
    word = { isPlain: true, isUnpredictable: false, ...word, ...flags, text: (word?.text ?? '') + text }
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
      // After a dollar sign, Bash alone takes `\'` for an escaped quote.
      if (line[position - 1] === '$' && token.single.endsWith('\\')) return yield ''
      extend(token.single, { isPlain: false })
    } else if (token.double !== undefined) {
      const text = token.double.replace(/\\(?:([$"\\])|\n)/g, '$1')
      const isExpanded = /\$[\w{@*#?!$-]/.test(token.double.replace(/\\./gs, ''))
      extend(text, { isPlain: false, ...(isExpanded && { isUnpredictable: true }) })
    } else if (token.escaped !== undefined) {
      extend(token.escaped, { isPlain: false })
    } else if (token.plain !== undefined) {
      extend(token.plain)
    } else if (token.character !== undefined) {
      extend(token.character, describeCharacter(token.character, next, word?.text ?? ''))
    } else {
      // The digits right before `<` or `>` name a stream.
      const isStream = /^[<>]/.test(token.redirection ?? '') && word?.isPlain && /^\d+$/.test(word.text)
      if (word && !isStream) yield word
      word = undefined
      if (!token.blank) yield token.redirection ?? token.separator ?? ''
    }
  }
  if (word) yield word
  yield '\n'
}

/** What an unquoted character makes of its word. */
function describeCharacter(character: string, next: string, wordSoFar: string): Partial<ShellWord> {
  if (character === '$') {
    return { isPlain: false, ...(/[\w{@*#?!$'"-]/.test(next) && { isUnpredictable: true }) }
  }
  if (character === '{' || character === '}') return { isPlain: false, isUnpredictable: true }
  // A wildcard may stand for a file whose name looks like an option.
  if (/[*?[]/.test(character)) {
    return { isPlain: false, ...(/^(?:$|-)/.test(wordSoFar) && { isUnpredictable: true }) }
  }
  // `~+` and `~-` are the present and the last folder, `~name` is another user's.
  if (character === '~' && wordSoFar === '' && !/^[/\s]?$/.test(next)) return { isPlain: false }
  return {}
}

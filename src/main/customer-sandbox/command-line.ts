// The part of the shell's language that customers' agents may write: words, quotes, pipes and lists of commands.
// There are no variables, substitutions and files to write to, so a line means what it says.

export interface ShellWord {
  text: string
  /** Where wildcards stand outside of quotes. */
  hasWildcard: boolean
  /** Begins with `~` for the home folder. */
  isInHome: boolean
}

export interface ShellCommand {
  words: ShellWord[]
  output: 'shown' | 'dropped'
  /** `merged` errors go where the output goes, also into a pipe. */
  errors: 'shown' | 'dropped' | 'merged'
}

/** Commands that run at the same time, each reading what the one before writes. */
export interface Pipeline {
  /** After which outcome of the pipeline before it runs. */
  after: 'any' | 'success' | 'failure'
  commands: ShellCommand[]
}

const TOKEN = new RegExp(
  [
    String.raw`(?<blank>[ \t\r]+)|(?<merge>2>&1)(?=[\s;|&]|$)`,
    String.raw`(?<dropped>[12&]?)>>?[ \t]*/dev/null(?=[\s;|&]|$)|(?<operator>&&|\|\||[;|&\n])`,
    String.raw`'(?<single>[^']*)'|"(?<double>(?:[^"\\$]|\\.)*)"|\\(?<escaped>[^\n])`,
    String.raw`(?<wildcard>[*?])|(?<plain>[^\s;&|<>(){}[\]'"\\$*?#]+)`,
  ].join('|'),
  'sy',
)

export type ParsedLine = { pipelines: Pipeline[] } | { problem: 'syntax' | 'file-write' }

export function parseCommandLine(line: string): ParsedLine {
  if (/\$\(|[`\0]/.test(line)) return { problem: 'syntax' }
  const pipelines: Pipeline[] = []
  let after: Pipeline['after'] = 'any'
  let pipeline: Pipeline | undefined
  let command: ShellCommand | undefined
  let word: ShellWord | undefined
  const startCommand = () => {
    if (command) return command
    command = { words: [], output: 'shown', errors: 'shown' }
    pipeline ??= { after, commands: [] }
    pipeline.commands.push(command)
    return command
  }
  const extendWord = (text: string, isPlain = false) => {
    if (!word) {
      word = { text: '', hasWildcard: false, isInHome: isPlain && /^~(?:\/|$)/.test(text) }
      startCommand().words.push(word)
    }
    word.text += text
    return word
  }

  for (let position = 0; position < line.length; position = TOKEN.lastIndex) {
    TOKEN.lastIndex = position
    const token = TOKEN.exec(line)?.groups
    if (!token)
      return { problem: /^[12&]?>/.test(line.slice(position, position + 2)) ? 'file-write' : 'syntax' }
    if (token.blank !== undefined) {
      word = undefined
    } else if (token.single !== undefined) {
      extendWord(token.single)
    } else if (token.double !== undefined) {
      extendWord(token.double.replace(/\\(?:(["\\$])|\n)/g, '$1'))
    } else if (token.escaped !== undefined) {
      extendWord(token.escaped)
    } else if (token.plain !== undefined) {
      extendWord(token.plain, true)
    } else if (token.wildcard !== undefined) {
      extendWord(token.wildcard).hasWildcard = true
    } else if (token.merge !== undefined) {
      const { output } = startCommand()
      startCommand().errors = output === 'dropped' ? 'dropped' : 'merged'
      word = undefined
    } else if (token.dropped !== undefined) {
      if (token.dropped !== '2') startCommand().output = 'dropped'
      if (/[2&]/.test(token.dropped)) startCommand().errors = 'dropped'
      word = undefined
    } else {
      // A line break may follow an operator, but no other operator may.
      if (!command && token.operator !== '\n') return { problem: 'syntax' }
      if (token.operator === '|') {
        command = undefined
      } else if (command) {
        if (pipeline) pipelines.push(pipeline)
        pipeline = undefined
        command = undefined
        after = token.operator === '&&' ? 'success' : token.operator === '||' ? 'failure' : 'any'
      }
      word = undefined
    }
  }
  if (pipeline) pipelines.push(pipeline)
  return { pipelines }
}

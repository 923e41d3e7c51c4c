import type { ShellWord } from './command-line.ts'
import type { Program } from './programs.ts'

export interface ReadArguments {
  /** As the program gets them. */
  options: string[]
  /** The patterns and programs that stand in the line. */
  scripts: string[]
  operands: ShellWord[]
}

/**
 * Sorts the words into options and operands. Systems differ in whether an option may follow an operand, so the program
 * gets all options first. Answers the word that isn't allowed.
 */
export function readArguments(
  words: readonly ShellWord[],
  program: Program,
): ReadArguments | { refused: string } {
  const read: ReadArguments = { options: [], scripts: [], operands: [] }
  if (program.hasNoOptions) return { ...read, operands: [...words] }

  const rest = [...words]
  for (let word = rest.shift(); word; word = rest.shift()) {
    const { text } = word
    if (text === '--') {
      read.operands.push(...rest.splice(0))
    } else if (text === '-' || !text.startsWith('-')) {
      read.operands.push(word)
    } else if (program.hasNumberOption && /^-\d+$/.test(text)) {
      read.options.push(text)
    } else if (!(text.startsWith('--') ? readLongOption : readShortOptions)(text, rest, program, read)) {
      return { refused: text }
    }
  }
  if (program.script && read.scripts.length === 0) {
    const script = read.operands.shift()?.text ?? ''
    // Where no option stands in front of it, the program would take it for one itself.
    if (!script || (!program.script.option && script.startsWith('-'))) return { refused: script }
    read.scripts.push(script)
  }
  const refused = read.scripts.find((script) => !program.script?.isHarmless(script))
  return refused === undefined ? read : { refused }
}

function readLongOption(
  text: string,
  rest: ShellWord[],
  { long = [] }: Program,
  read: ReadArguments,
): boolean {
  const name = text.slice(2).split('=', 1)[0] ?? ''
  const hasValue = text.includes('=')
  if (!hasValue && long.includes(name)) {
    read.options.push(text)
    return true
  }
  if (!long.includes(`${name}=`)) return false
  const value = hasValue ? undefined : rest.shift()?.text
  if (!hasValue && value === undefined) return false
  read.options.push(hasValue ? text : `${text}=${value}`)
  return true
}

/** Several letters may stand together, and the last one's value right behind it. */
function readShortOptions(text: string, rest: ShellWord[], program: Program, read: ReadArguments): boolean {
  for (let index = 1; index < text.length; index++) {
    const letter = text[index] ?? ''
    if (program.flags?.includes(letter)) {
      // Links are followed only when they are named, where they can be checked.
      read.options.push(letter === 'R' && program.followsLinks ? '-r' : `-${letter}`)
      continue
    }
    if (!program.values?.includes(letter)) return false
    const value = text.slice(index + 1) || rest.shift()?.text
    if (value === undefined) return false
    if (letter === program.script?.option) read.scripts.push(value)
    else read.options.push(`-${letter}`, value)
    return true
  }
  return true
}

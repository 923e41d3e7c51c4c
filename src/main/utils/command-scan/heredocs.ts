/** Lines that a command reads as its input. */
export interface HeredocBlock {
  /** The text before the operator, whose last command reads the body. */
  before: string
  /** The text behind it, in which that command's output may go on. */
  after: string
  body: string
  /** The shell runs the commands that stand in the body as substitutions. */
  isExpanded: boolean
}

const OPERATOR = /<<(-?)[ \t]*(?:'([^'\n]*)'|"([^"\n]*)"|([a-z_]\w*))(?=[\s;&|<>)]|$)/iy

/**
 * Takes the here-documents out of a command. An operator counts only where the shell sees one: text between quotes
 * that looks like it would otherwise hide the commands in the lines below.
 */
export function extractHeredocBlocks(text: string): { command: string; blocks: HeredocBlock[] } {
  const lines = text.split('\n')
  const findTerminator = createTerminatorSearch(lines)
  const command: string[] = []
  const blocks: HeredocBlock[] = []
  const open: string[] = []
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] ?? ''
    const operator = walkLine(line, open, (position) => {
      OPERATOR.lastIndex = position
      const match = OPERATOR.exec(line)
      if (!match) return undefined
      const [{ length }, dash, single, double, bare] = match
      const delimiter = single ?? double ?? bare ?? ''
      const end = findTerminator(delimiter, index, dash === '-')
      return end === undefined ? undefined : { position, length, end, isExpanded: bare !== undefined }
    })
    if (!operator) {
      command.push(line)
      continue
    }
    const before = line.slice(0, operator.position)
    const after = line.slice(operator.position + operator.length)
    const body = lines.slice(index + 1, operator.end).join('\n')
    blocks.push({ before, after, body, isExpanded: operator.isExpanded })
    command.push(before + after)
    index = operator.end
  }
  return { command: command.join('\n'), blocks }
}

/** Finds the next line that ends a here-document, without reading all lines again for each operator. */
function createTerminatorSearch(lines: readonly string[]) {
  // The first line of each text comes last.
  const positions = new Map<string, number[]>()
  for (let index = lines.length - 1; index >= 0; index--) {
    const line = lines[index] ?? ''
    for (const key of [`=${line}`, `-${line.replace(/^\t+/, '')}`]) {
      const known = positions.get(key)
      if (known) known.push(index)
      else positions.set(key, [index])
    }
  }
  return (delimiter: string, after: number, ignoresTabs: boolean): number | undefined => {
    const candidates = positions.get((ignoresTabs ? '-' : '=') + delimiter)
    while (candidates && (candidates.at(-1) ?? Infinity) <= after) candidates.pop()
    return candidates?.at(-1)
  }
}

/** Follows quotes, substitutions and arithmetic, which may stay open over several lines, up to the first operator. */
function walkLine<Operator>(
  line: string,
  open: string[],
  readOperator: (position: number) => Operator | undefined,
): Operator | undefined {
  let operator: Operator | undefined
  for (let index = 0; index < line.length; index++) {
    const character = line[index] ?? ''
    const innermost = open.at(-1)
    if (innermost === "'") {
      if (character === "'") open.pop()
    } else if (character === '\\') {
      index++
    } else if (character === innermost) {
      open.pop()
    } else if (innermost === '"') {
      if (character === '`') open.push('`')
      else if (line.startsWith('$(', index)) index += pushBracket(line, index + 1, open)
    } else if (/["'`]/.test(character)) {
      open.push(character)
    } else if (character === '(') {
      index += pushBracket(line, index, open) - 1
    } else if (innermost === '))' && line.startsWith('))', index)) {
      open.pop()
      index++
    } else if (character === '#' && /^$|[\s;&|()]/.test(line[index - 1] ?? '')) {
      break
    } else if (line.startsWith('<<<', index)) {
      index += 2
    } else if (character === '<' && !operator && !open.includes('))')) {
      operator = readOperator(index)
    }
  }
  return operator
}

/** Answers how many characters the bracket takes. Between double ones stands arithmetic, where `<<` shifts bits. */
function pushBracket(line: string, position: number, open: string[]): number {
  const isDouble = line.startsWith('((', position)
  open.push(isDouble ? '))' : ')')
  return isDouble ? 2 : 1
}

export interface MarkdownBlock {
  /** Where it begins in the whole text. */
  start: number
  text: string
  /** What it needs of the other text to be read alone: link definitions, the first lines of long code or a table. */
  preface: string
  /** What it goes on with. */
  joint?: 'list' | 'text'
}

const LIST_ITEM = /^ {0,3}(?:[-+*]|\d{1,9}[.)])(?:[ \t]+|$)/
const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/
const FENCE_END = /^ {0,3}(`+|~+)$/
const DEFINITION =
  /^ {0,3}\[((?:[^[\]\\]|\\.)+)\]:\s*(?:<[^<>]*>|[^<\s]\S*)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?$/

/** The HTML that may hold blank lines, and what ends it. */
const RAW_HTML: [start: RegExp, end: RegExp][] = [
  [/^ {0,3}<(?:script|pre|style|textarea)(?:[\s>]|$)/i, /<\/(?:script|pre|style|textarea)>/i],
  [/^ {0,3}<!--/, /-->/],
  [/^ {0,3}<\?/, /\?>/],
  [/^ {0,3}<![a-z]/i, />/],
  [/^ {0,3}<!\[CDATA\[/, /\]\]>/],
]

const TABLE_SEPARATOR = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/
/** It gives the line before it another meaning. */
const UNDERLINE = /^[-=|: ]+$/

/** Each reading has its own cost, so that many small blocks take longer than one. */
const MIN_BLOCK_LENGTH = 1000
// What is longer is cut where it does little harm: the time for reading it grows faster than the text.
const MAX_PARAGRAPH_LENGTH = 4000
const MAX_BLOCK_LENGTH = 15_000

/** What the text before a place means for the text behind it. */
interface ReadingState {
  /** Tells the last line of the code or the HTML that the text is in. */
  endsRaw?: (line: string) => boolean
  /** How far the text of an open list item is indented; 0 outside lists. */
  itemIndentation: number
  follows: 'blank' | 'definition' | 'text'
  /** The lines that open the code or the table that the text is in. */
  head: string
}

interface Cut extends ReadingState {
  start: number
  joint?: MarkdownBlock['joint']
}

interface Definition {
  start: number
  label: string
  line: string
}

export interface SplitMarkdown {
  markdown: string
  blocks: MarkdownBlock[]
  cuts: Cut[]
  definitions: Definition[]
}

/**
 * Cuts a text into pieces that mean the same when each is read alone, so that a growing text changes only its last
 * piece. With what is known of its beginning, only that piece is looked at. A cut is at a blank line, before a line
 * that isn't indented and doesn't go on with a list; very long paragraphs, tables and code are cut as well.
 */
export function splitMarkdown(markdown: string, known?: SplitMarkdown): SplitMarkdown {
  if (known?.markdown === markdown) return known
  const before = known && markdown.startsWith(known.markdown) ? known : undefined
  const { cuts, definitions } = findCuts(markdown, before)
  const getLines = (split?: Pick<SplitMarkdown, 'definitions'>) =>
    split?.definitions.map(({ line }) => line).join('\n')
  const hasSameDefinitions = getLines(before) === getLines({ definitions })
  const blocks = cuts.map(({ start, head, joint }, index): MarkdownBlock => {
    const end = cuts[index + 1]?.start ?? markdown.length
    const block = hasSameDefinitions ? before?.blocks[index] : undefined
    if (block && start + block.text.length === end) return block
    const text = markdown.slice(start, end)
    return { start, text, preface: findDefinitions(text, definitions) + head, joint }
  })
  return { markdown, blocks, cuts, definitions }
}

function findCuts(markdown: string, before?: SplitMarkdown): Pick<SplitMarkdown, 'cuts' | 'definitions'> {
  const cuts: Cut[] = before?.cuts.slice() ?? [{ start: 0, itemIndentation: 0, follows: 'blank', head: '' }]
  const { start: lastStart, joint: _, ...state } = cuts.at(-1)!
  let blockStart = lastStart
  const definitions = before?.definitions.filter(({ start }) => start < lastStart) ?? []
  const cutAt = (start: number, joint?: Cut['joint']) => {
    cuts.push({ ...state, start, joint })
    blockStart = start
  }

  let lineBefore = ''
  for (let start = blockStart, next = 0; start < markdown.length; start = next) {
    next = markdown.indexOf('\n', start) + 1 || markdown.length
    const line = markdown.slice(start, next).trimEnd()
    const indentation = /^\s*/.exec(line)![0].replaceAll('\t', '    ').length
    const item = state.endsRaw ? null : LIST_ITEM.exec(line)
    const goesOnWithList = item && state.itemIndentation > 0
    // A list that begins with 1 again would be counted anew.
    const canCut = goesOnWithList ? !/^1[.)]/.test(line) : state.follows === 'blank' && !state.endsRaw
    const isSimple = !state.endsRaw && !state.itemIndentation && indentation === 0
    const maxLength = isSimple ? MAX_PARAGRAPH_LENGTH : MAX_BLOCK_LENGTH
    if (line && canCut && indentation === 0 && start - blockStart >= MIN_BLOCK_LENGTH) {
      cutAt(start, goesOnWithList ? 'list' : undefined)
    } else if (line && next - blockStart > maxLength && start > blockStart) {
      if (!UNDERLINE.test(line) && !state.endsRaw?.(line)) cutAt(start, 'text')
    }

    if (state.endsRaw) {
      if (state.endsRaw(line)) Object.assign(state, { endsRaw: undefined, head: '' })
      state.follows = 'text'
    } else if (!line) {
      state.follows = 'blank'
      state.head = ''
    } else {
      let endsRaw = findRawEnd(line)
      if (indentation < state.itemIndentation && (state.follows === 'blank' || endsRaw))
        state.itemIndentation = 0
      if (item && !state.itemIndentation) state.itemIndentation = item[0].length
      // An unindented line ends whatever a list item holds.
      if (state.itemIndentation) endsRaw = undefined
      state.endsRaw = endsRaw
      if (endsRaw || item) state.head = FENCE.test(line) ? `${line}\n` : ''
      else if (lineBefore.includes('|') && TABLE_SEPARATOR.test(line)) state.head = `${lineBefore}\n${line}\n`

      const canDefine = state.follows !== 'text' && !endsRaw && line.length < MIN_BLOCK_LENGTH
      const label = canDefine && DEFINITION.exec(line)?.[1]
      if (label) definitions.push({ start, label: `[${label.toLowerCase()}]`, line })
      state.follows = label ? 'definition' : 'text'
    }
    lineBefore = line
    for (let rest = start; next - rest > maxLength; rest = blockStart) {
      cutAt(findLineCut(markdown, rest, rest + maxLength), 'text')
    }
  }
  return { cuts, definitions }
}

/** The best places first. A letter begins nothing but text. */
const LINE_CUTS = [/^.*\s(?=\p{L})/su, /^.*(?=\p{L})/su, /^.*\s/su, /^.*(?=.)/su]

function findLineCut(markdown: string, start: number, end: number): number {
  const middle = Math.ceil((start + end) / 2)
  const part = markdown.slice(middle, end)
  return middle + LINE_CUTS.reduce((length, cut) => length || (cut.exec(part)?.[0].length ?? 0), 0)
}

function findRawEnd(line: string): ((line: string) => boolean) | undefined {
  if (!/^ {0,3}[`~<]/.test(line)) return undefined
  const fence = FENCE.exec(line)?.[1]
  if (fence) return (later) => FENCE_END.exec(later)?.[1]?.startsWith(fence) === true
  const end = RAW_HTML.find(([start]) => start.test(line))?.[1]
  return end && !end.test(line) ? (later) => end.test(later) : undefined
}

function findDefinitions(text: string, definitions: Definition[]): string {
  if (definitions.length === 0) return ''
  const searched = text.toLowerCase()
  const lines = definitions.filter(({ label }) => searched.includes(label)).map(({ line }) => `${line}\n`)
  return lines.length > 0 ? `${lines.join('')}\n` : ''
}

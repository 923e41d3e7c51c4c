export interface MarkdownBlock {
  /** Where it begins in the whole text. */
  start: number
  text: string
  /** The link definitions from the whole text that it refers to. */
  definitions: string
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

/** Each reading has its own cost, so that many small blocks take longer than one. */
const MIN_BLOCK_LENGTH = 1000

/**
 * Cuts a text into pieces that mean the same when each is read alone, so that a growing text changes only its last
 * piece. A cut is at a blank line, before a line that isn't indented and doesn't go on with a list.
 */
export function splitMarkdownBlocks(markdown: string): MarkdownBlock[] {
  const starts = [0]
  const definitions: { label: string; line: string }[] = []
  /** Tells the last line of the code or the HTML that the text is in. */
  let endsRaw: ((line: string) => boolean) | undefined
  /** How far the text of an open list item is indented; 0 outside lists. */
  let itemIndentation = 0
  let follows: 'blank' | 'definition' | 'text' = 'blank'

  for (let start = 0, next = 0; start < markdown.length; start = next) {
    next = markdown.indexOf('\n', start) + 1 || markdown.length
    const line = markdown.slice(start, next).trimEnd()
    if (endsRaw) {
      if (endsRaw(line)) endsRaw = undefined
      follows = 'text'
      continue
    }
    if (!line) {
      follows = 'blank'
      continue
    }

    const indentation = /^\s*/.exec(line)![0].replaceAll('\t', '    ').length
    const item = LIST_ITEM.exec(line)
    const goesOnWithList = item && itemIndentation > 0
    // A list that begins with 1 again would be counted anew.
    const canCut = goesOnWithList ? !/^1[.)]/.test(line) : follows === 'blank'
    if (canCut && indentation === 0 && start - starts.at(-1)! >= MIN_BLOCK_LENGTH) starts.push(start)

    endsRaw = findRawEnd(line)
    if (indentation < itemIndentation && (follows === 'blank' || endsRaw)) itemIndentation = 0
    if (item && !itemIndentation) itemIndentation = item[0].length
    // An unindented line ends whatever a list item holds.
    if (itemIndentation) endsRaw = undefined

    const label: string | false | undefined = follows !== 'text' && !endsRaw && DEFINITION.exec(line)?.[1]
    if (label) definitions.push({ label: `[${label.toLowerCase()}]`, line })
    follows = label ? 'definition' : 'text'
  }

  return starts.map((start, index) => {
    const text = markdown.slice(start, starts[index + 1])
    return { start, text, definitions: findDefinitions(text, definitions) }
  })
}

function findRawEnd(line: string): ((line: string) => boolean) | undefined {
  const fence = FENCE.exec(line)?.[1]
  if (fence) return (later) => FENCE_END.exec(later)?.[1]?.startsWith(fence) === true
  const end = RAW_HTML.find(([start]) => start.test(line))?.[1]
  return end && !end.test(line) ? (later) => end.test(later) : undefined
}

function findDefinitions(text: string, definitions: { label: string; line: string }[]): string {
  if (definitions.length === 0) return ''
  const searched = text.toLowerCase()
  return definitions
    .filter(({ label }) => searched.includes(label))
    .map(({ line }) => `${line}\n`)
    .join('')
}

// Where a growing Markdown text may be cut, so that no link, code, table, path or marker is shown half written.

/** A segment is at least this long unless it is the whole text or ends a paragraph. */
export const MIN_CUT_OFFSET = 240
/** Text up to this length is shown whole when it ends well. */
export const SEGMENT_THRESHOLD = 450
const MAX_SEGMENT_LENGTH = 1600

const STRONG_BOUNDARY_PATTERN = /\n{2,}|[。！？!?]["'”’」』）)】\]]*[^\S\n]*\n?|[；;：:][^\S\n]*\n?/g
const WEAK_BOUNDARY_PATTERN = /[，,、][^\S\n]*|\n/g
const PATH_CHAR_PATTERN = /[A-Za-z0-9_./\\~:@%+?=&()[\]-]/

const FENCE = '```'
const MARKER_OPENING = '⟦korvane-'
const DELIMITER_PAIRS = [
  [MARKER_OPENING, '⟧'],
  [FENCE, FENCE],
  ['`', '`'],
  ['**', '**'],
  ['](', ')'],
] as const

/** A position, or null when there is no good one. */
type Cut = number | null

/** The beginning of the text that may be shown now, or null when it is better to wait for more. */
export function findRevealSegment(text: string): string | null {
  if (text.length <= SEGMENT_THRESHOLD) return hasUnsafeEnding(text) ? null : text
  const target = getSegmentTarget(text.length)
  const part = text.slice(0, target)
  const boundary =
    findLastBoundary(part, STRONG_BOUNDARY_PATTERN) ?? findLastBoundary(part, WEAK_BOUNDARY_PATTERN)
  const cut = findSafeCutPoint(text, boundary ?? target, target)
  return cut === null ? null : text.slice(0, cut)
}

function getSegmentTarget(length: number): number {
  return Math.min(MAX_SEGMENT_LENGTH, Math.max(SEGMENT_THRESHOLD, Math.ceil(length / 2)))
}

function findLastBoundary(text: string, pattern: RegExp): number | undefined {
  const ends = [...text.matchAll(pattern)].map((match) => match.index + match[0].length)
  return ends.findLast((end) => end >= MIN_CUT_OFFSET)
}

/** The proposed cut, moved out of whatever it would tear apart. The first rule that has an answer decides. */
function findSafeCutPoint(text: string, cut: number, limit: number): Cut {
  const rules = [
    () => checkLongCodeFence(text, cut, limit),
    () => checkLinkSpan(text, cut),
    ...DELIMITER_PAIRS.map((pair) => () => checkDelimiterPair(text, cut, pair)),
    () => checkTable(text, cut, limit),
    () => checkPathToken(text, cut),
  ]
  for (const rule of rules) {
    const answer = rule()
    if (answer !== undefined) return answer
  }
  return cut
}

function cutBefore(position: number): Cut {
  return position >= MIN_CUT_OFFSET ? position : null
}

/** Long code is shown line by line before its fence closes. */
function checkLongCodeFence(text: string, cut: number, limit: number): Cut | undefined {
  const fences = findOccurrences(text, FENCE, cut)
  const opening = fences.at(-1)
  if (opening === undefined || fences.length % 2 === 0) return undefined
  if (text.includes(FENCE, opening + FENCE.length) || text.length - opening <= limit) return undefined
  return findLineStart(text, text.indexOf('\n', opening), cut)
}

function checkLinkSpan(text: string, cut: number): Cut | undefined {
  const opening = findLast(text, '[', cut)
  if (opening < 0) return undefined
  const closing = text.indexOf(']', opening)
  if (closing >= 0 && text[closing + 1] !== '(') return undefined
  const end = closing < 0 ? -1 : text.indexOf(')', closing)
  if (end < 0) return cutBefore(opening)
  return cut <= end ? end + 1 : undefined
}

function checkDelimiterPair(
  text: string,
  cut: number,
  [opening, closing]: readonly [string, string],
): Cut | undefined {
  let open: number | undefined
  if (opening === closing) {
    const marks = findOccurrences(text, opening, cut)
    if (marks.length % 2 === 1) open = marks.at(-1)
  } else {
    const last = findLast(text, opening, cut)
    const isClosed = findLast(text, closing, cut) >= last + opening.length
    if (last >= 0 && !isClosed) open = last
  }
  if (open === undefined) return undefined
  const end = text.indexOf(closing, open + opening.length)
  return end < 0 ? cutBefore(open) : end + closing.length
}

function checkTable(text: string, cut: number, limit: number): Cut | undefined {
  const start = findParagraphStart(text, cut)
  if (!isTableStart(text.slice(start, cut))) return undefined
  const end = text.indexOf('\n\n', cut)
  if (end >= 0) return end + 2
  const separatorEnd = text.indexOf('\n', text.indexOf('\n', start) + 1)
  const row = text.length - start > limit ? findLineStart(text, separatorEnd, cut) : undefined
  return row ?? cutBefore(start)
}

function checkPathToken(text: string, cut: number): Cut | undefined {
  if (!isPathChar(text[cut - 1]) || !isPathChar(text[cut])) return undefined
  const start = findPathStart(text, cut)
  let end = cut
  while (isPathChar(text[end])) end++
  if (!isPathToken(text.slice(start, end))) return undefined
  return end < text.length ? end : cutBefore(start)
}

function hasUnsafeEnding(text: string): boolean {
  const isUnclosed = (pair: readonly [string, string]) =>
    checkDelimiterPair(text, text.length, pair) !== undefined
  return (
    DELIMITER_PAIRS.some(isUnclosed) ||
    isTableStart(text.slice(findParagraphStart(text, text.length))) ||
    // More of it may follow.
    isPathToken(text.slice(findPathStart(text, text.length)))
  )
}

/** Where a text that can't wait any longer is best cut; none when it can be shown whole. */
export function findLastUnsafePosition(text: string): number | undefined {
  const marker = text.lastIndexOf(MARKER_OPENING)
  if (marker > text.lastIndexOf('⟧')) return marker
  const fences = findOccurrences(text, FENCE)
  if (fences.length % 2 === 1) return fences.at(-1)
  const withoutBlocks = text.replace(/```.*?```/gs, (block) => ' '.repeat(block.length))
  if (findOccurrences(withoutBlocks, '`').length % 2 === 1) return withoutBlocks.lastIndexOf('`')

  const token = findPathStart(text, text.length)
  if (!isPathToken(text.slice(token))) return undefined
  const target = text.lastIndexOf('](')
  const link = target < 0 || text.includes(')', target) ? -1 : text.lastIndexOf('[', target)
  return link < 0 ? token : link
}

/** The places of a mark that begin before the end. They don't overlap. */
function findOccurrences(text: string, mark: string, end = text.length): number[] {
  const places: number[] = []
  let place = text.indexOf(mark)
  while (place >= 0 && place < end) {
    places.push(place)
    place = text.indexOf(mark, place + mark.length)
  }
  return places
}

/** The last place of a mark that begins before the end, or -1. */
function findLast(text: string, mark: string, end: number): number {
  return end > 0 ? text.lastIndexOf(mark, end - 1) : -1
}

/** The start of the last line before the cut that follows the given line break, if it lies far enough. */
function findLineStart(text: string, lineBreak: number, cut: number): number | undefined {
  const start = text.lastIndexOf('\n', cut - 2) + 1
  return lineBreak >= 0 && start > lineBreak && start >= MIN_CUT_OFFSET ? start : undefined
}

function findParagraphStart(text: string, end: number): number {
  const blankLine = end < 2 ? -1 : text.lastIndexOf('\n\n', end - 2)
  return blankLine < 0 ? 0 : blankLine + 2
}

function isTableStart(block: string): boolean {
  const [header = '', separator = ''] = block.split('\n', 2)
  const cells = header.split('|').filter((cell) => cell.trim())
  return cells.length >= 2 && /^\s*\|?\s*:?-{3}/.test(separator)
}

function isPathChar(character: string | undefined): boolean {
  return character !== undefined && PATH_CHAR_PATTERN.test(character)
}

function findPathStart(text: string, end: number): number {
  let start = end
  while (isPathChar(text[start - 1])) start--
  return start
}

/** Whether a run of such characters looks like a path, an address or a file's name. */
function isPathToken(run: string): boolean {
  return /[\\/]|\.[A-Za-z0-9]{1,12}(?:[?#].*)?$/.test(run)
}

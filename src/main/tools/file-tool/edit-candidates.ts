import { type EditReplacement, findOccurrences } from './text-edits.ts'

/** A replacement that may be what a failed one meant. */
export interface EditCandidate extends EditReplacement {
  /** What the decision model sees of it. */
  description: string
}

const SIMILARITY_THRESHOLD = 0.35
const MAX_CANDIDATES = 8
const MAX_CONTEXT_LINES = 5
/** Nobody can tell more of them apart. */
const MAX_OCCURRENCES = 50

/** The runs of lines that have most words in common with a text that the file doesn't hold, the best first. */
export function buildEditCandidates(text: string, { oldText, newText }: EditReplacement): EditCandidate[] {
  const lines = text.split('\n')
  const wordsOfLines = lines.map(getWords)
  const wanted = getWords(oldText)
  const length = oldText.split('\n').length
  const lengths = new Set([length, Math.max(1, length - 1), length + 1])
  const windows = [...lengths]
    .flatMap((windowLength) => scoreWindows(wordsOfLines, windowLength, wanted))
    .filter(({ score }) => score >= SIMILARITY_THRESHOLD)
    .sort((a, b) => b.score - a.score)

  const texts = new Set<string>()
  for (const { start, end } of windows) {
    if (texts.size === MAX_CANDIDATES) break
    texts.add(lines.slice(start, end).join('\n'))
  }
  return [...texts].map((candidate) => ({ oldText: candidate, newText, description: candidate }))
}

function getWords(text: string): Set<string> {
  return new Set(text.match(/\S+/g))
}

/** The Dice coefficient of the words of each run of lines and the wanted ones. */
function scoreWindows(
  wordsOfLines: readonly Set<string>[],
  length: number,
  wanted: ReadonlySet<string>,
): { start: number; end: number; score: number }[] {
  const counts = new Map<string, number>()
  let common = 0
  const add = (words: Set<string>) => {
    for (const word of words) {
      const count = counts.get(word) ?? 0
      if (count === 0 && wanted.has(word)) common++
      counts.set(word, count + 1)
    }
  }
  const remove = (words: Set<string>) => {
    for (const word of words) {
      const count = counts.get(word) ?? 0
      if (count > 1) counts.set(word, count - 1)
      else counts.delete(word)
      if (count === 1 && wanted.has(word)) common--
    }
  }
  return wordsOfLines.flatMap((words, index) => {
    add(words)
    const start = index - length + 1
    if (start < 0) return []
    const score = (2 * common) / (wanted.size + counts.size)
    remove(wordsOfLines[start]!)
    return { start, end: index + 1, score }
  })
}

/**
 * One candidate for each place of a text that the file holds several times, with as many lines around it as make it
 * unique. The lines (from 1) of the nearest replacements that matched tell on which side of them it lies.
 */
export function buildDuplicateOccurrencesCandidates(
  text: string,
  { oldText, newText }: EditReplacement,
  precedingMatchLine?: number,
  followingMatchLine?: number,
): EditCandidate[] {
  const occurrences = findOccurrences(text, oldText)
  if (occurrences.length < 2 || occurrences.length > MAX_OCCURRENCES) return []
  const lineStarts = [0, ...findOccurrences(text, '\n').map((position) => position + 1)]
  const height = oldText.split('\n').length

  return occurrences.flatMap((position) => {
    const line = lineStarts.findLastIndex((start) => start <= position)
    for (let context = 1; context <= MAX_CONTEXT_LINES; context++) {
      const first = Math.max(0, line - context)
      const last = Math.min(lineStarts.length - 1, line + height - 1 + context)
      const start = lineStarts[first]!
      const snippet = text.slice(start, (lineStarts[last + 1] ?? text.length + 1) - 1)
      if (findOccurrences(text, snippet).length !== 1) continue
      const before = snippet.slice(0, position - start)
      const after = snippet.slice(position - start + oldText.length)
      const order = describeOrder(line + 1, precedingMatchLine, followingMatchLine)
      return {
        oldText: snippet,
        newText: before + newText + after,
        description: `位置：约第 ${first + 1}-${last + 1} 行${order}\n代码片段：\n${snippet}`,
      }
    }
    return []
  })
}

function describeOrder(line: number, preceding?: number, following?: number): string {
  if (preceding !== undefined && line < preceding) return `（位于前序已匹配编辑行 L${preceding} 之前）`
  if (following !== undefined && line > following) return `（位于后序已匹配编辑行 L${following} 之后）`
  if (preceding !== undefined && line > preceding) return `（位于前序已匹配编辑行 L${preceding} 之后）`
  return ''
}

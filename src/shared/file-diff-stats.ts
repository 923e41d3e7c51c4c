export interface FileDiffStats {
  additions: number
  deletions: number
}

/**
 * How many lines a minimal line diff adds and removes. Both numbers follow from the length of the longest common
 * subsequence alone, which takes milliseconds for texts whose whole diff takes the better part of a second.
 */
export function calculateFileDiffStats(beforeText: string, afterText: string): FileDiffStats {
  const before = splitLines(beforeText)
  const after = splitLines(afterText)

  let start = 0
  while (start < before.length && before[start] === after[start]) start++
  let beforeEnd = before.length
  let afterEnd = after.length
  while (beforeEnd > start && afterEnd > start && before[beforeEnd - 1] === after[afterEnd - 1]) {
    beforeEnd--
    afterEnd--
  }

  const common = countCommonLines(before.slice(start, beforeEnd), after.slice(start, afterEnd))
  return { additions: afterEnd - start - common, deletions: beforeEnd - start - common }
}

/** Every line keeps its line feed, so a last line without one differs from the same line with one. */
function splitLines(text: string): string[] {
  return text.match(/[^\n]*\n|[^\n]+$/g) ?? []
}

/** With 30 bits a word, a sum of two words and a carry is still a small integer. */
const WORD_BITS = 30
const WORD_MASK = 2 ** WORD_BITS - 1

/** Where one line occurs: the bits of its positions in one word. */
interface Occurrence {
  word: number
  bits: number
}

/**
 * The length of the longest common subsequence, by Hyyrö's bit-parallel method: each line of `before` is one bit,
 * and after every line of `after` the number of bits that are 0 is the length so far.
 */
function countCommonLines(before: string[], after: string[]): number {
  const words = new Int32Array(Math.ceil(before.length / WORD_BITS)).fill(WORD_MASK)

  const advance = (word: number, occurrenceBits: number, carry: number): number => {
    const open = words[word]!
    const hits = open & occurrenceBits
    const sum = open + hits + carry
    words[word] = (sum & WORD_MASK) | (open & ~hits)
    return sum >>> WORD_BITS
  }

  const occurrencesOf = findOccurrences(before)
  for (const line of after) {
    let word = 0
    let carry = 0
    for (const occurrence of occurrencesOf.get(line) ?? []) {
      while (carry && word < occurrence.word) carry = advance(word++, 0, carry)
      carry = advance(occurrence.word, occurrence.bits, carry)
      word = occurrence.word + 1
    }
    while (carry && word < words.length) carry = advance(word++, 0, carry)
  }

  let common = 0
  for (const word of words) {
    for (let zeros = ~word & WORD_MASK; zeros; zeros &= zeros - 1) common++
  }
  return common
}

function findOccurrences(lines: string[]): Map<string, Occurrence[]> {
  const occurrencesOf = new Map<string, Occurrence[]>()
  for (const [index, line] of lines.entries()) {
    const word = Math.floor(index / WORD_BITS)
    const bit = 1 << (index % WORD_BITS)
    const occurrences = occurrencesOf.get(line)
    const last = occurrences?.at(-1)
    if (last?.word === word) last.bits |= bit
    else if (occurrences) occurrences.push({ word, bits: bit })
    else occurrencesOf.set(line, [{ word, bits: bit }])
  }
  return occurrencesOf
}

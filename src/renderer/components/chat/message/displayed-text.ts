import { removeEnclosed } from '#shared/utils/enclosed-text.ts'

const HINT_BLOCKS = /(?<![\r\n])[\r\n]*\[系统提示:[\s\S]*?\[\/系统提示\]/g
/** An opening that never closes ends at the next one: none is searched for through a whole line. */
const HINT_LINES = /(?<![\r\n])[\r\n]*\[系统提示:(?:(?!\[系统提示:)[^\]\r\n])*\]/g

/** Hides what the host told the agent beside the conversation. */
export function stripSystemHints(text: string): string {
  if (!text.includes('[系统提示:')) return text.trim()
  const withoutBlocks = removeEnclosed(text, HINT_BLOCKS, '[/系统提示]')
  return removeEnclosed(withoutBlocks, HINT_LINES, ']').trim()
}

export interface TextRange {
  start: number
  end: number
}

/** The piece of text that fades in. */
export interface StreamReveal extends TextRange {
  /** Another one starts the fade again. */
  version: number
}

/** Where the piece that was released last stands in the displayed text. Hidden text has no place there. */
export function findStreamRevealRange(text: string, piece: string): TextRange | undefined {
  for (const candidate of [piece, piece.trim()]) {
    const start = candidate ? text.lastIndexOf(candidate) : -1
    if (start >= 0) return { start, end: start + candidate.length }
  }
  return undefined
}

/** What of the range lies in a piece of the text, seen from its start. */
export function clipRange({ start, end }: TextRange, from: number, length: number): TextRange | undefined {
  const clipped = { start: Math.max(start - from, 0), end: Math.min(end - from, length) }
  return clipped.start < clipped.end ? clipped : undefined
}

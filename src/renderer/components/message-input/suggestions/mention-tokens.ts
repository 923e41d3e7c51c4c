import type { TextEdit } from '#renderer/state/text-edit.ts'

// A token is plain text of the message: `#agent#`, `$skill$`, or `@附件1@` for the first attachment. The agent reads
// it as it stands.

/** What is being written behind a character that opens a list. */
export interface MentionQuery {
  /** Where that character stands. */
  position: number
  query: string
}

export interface TextRange {
  start: number
  end: number
}

const ATTACHMENT = /@附件\d+@/g
const SKILL = /\$[^$\s]+\$/g

/** Tokens of agents that there are. Their titles may contain `#`, and the longest one wins. */
export function findAgentTokenRanges(text: string, agentNames: readonly string[]): TextRange[] {
  const ranges: TextRange[] = []
  let tokens: string[] | undefined
  let start = text.indexOf('#')
  while (start >= 0) {
    tokens ??= agentNames
      .filter(Boolean)
      .map((name) => `#${name}#`)
      .sort((a, b) => b.length - a.length)
    const token = tokens.find((token) => text.startsWith(token, start))
    const end = start + (token?.length ?? 1)
    if (token) ranges.push({ start, end })
    start = text.indexOf('#', end)
  }
  return ranges
}

/** Everything in the text that names an agent, a skill or an attachment. */
export function findMentionRanges(text: string, agentNames: readonly string[]): TextRange[] {
  const agents = findAgentTokenRanges(text, agentNames)
  const others = [...findRanges(text, ATTACHMENT), ...findRanges(text, SKILL)].filter(({ start, end }) =>
    agents.every((agent) => end <= agent.start || start >= agent.end),
  )
  return [...agents, ...others].sort((a, b) => a.start - b.start)
}

/** A single `#` opens an agent's name and the next one closes it; several in a row begin a heading. */
export function detectAgentMentionQuery(
  text: string,
  caret: number,
  agentNames: readonly string[],
): MentionQuery | undefined {
  const [line, lineStart] = lineAround(text, caret)
  const end = caret - lineStart
  const tokens = findAgentTokenRanges(line, agentNames)
  let opened: number | undefined
  let position = line.indexOf('#')
  while (position >= 0 && position < end) {
    const token = tokens.find(({ start }) => start === position)
    if (token && token.end >= end) return
    const length = /^#+/.exec(line.slice(position, end))![0].length
    if (!token && length === 1) opened = opened === undefined ? position : undefined
    position = line.indexOf('#', token?.end ?? position + length)
  }
  return opened === undefined ? undefined : queryAt(text, lineStart + opened, caret)
}

/** `$` opens and closes a skill's name. Chinese keyboards write `¥` in its place. */
export function detectSkillMentionQuery(text: string, caret: number): MentionQuery | undefined {
  const lineStart = lineStartBefore(text, caret)
  let opened: number | undefined
  for (const { 0: sign, index } of text.slice(lineStart, caret).matchAll(/[$¥]/g)) {
    opened = opened !== undefined && text[opened] === sign ? undefined : lineStart + index
  }
  return opened === undefined ? undefined : queryAt(text, opened, caret)
}

export function detectAtMentionQuery(
  text: string,
  caret: number,
  agentNames: readonly string[],
): MentionQuery | undefined {
  const [line, lineStart] = lineAround(text, caret)
  const end = caret - lineStart
  const position = end > 0 ? line.lastIndexOf('@', end - 1) : -1
  if (position < 0 || /[ \t]/.test(line.slice(position, end))) return
  const tokens = [...findAgentTokenRanges(line, agentNames), ...findRanges(line, ATTACHMENT)]
  if (tokens.some((token) => token.start < end && token.end > position)) return
  return queryAt(text, lineStart + position, caret)
}

/** Backspace and Delete take as a whole what names something. Answers nothing when the key touches none of it. */
export function deleteMentionToken(
  text: string,
  selectionStart: number,
  selectionEnd: number,
  key: 'Backspace' | 'Delete',
  agentNames: readonly string[],
): TextEdit | undefined {
  const isTouched = ({ start, end }: TextRange) => {
    if (selectionStart < selectionEnd) return start < selectionEnd && end > selectionStart
    return key === 'Backspace'
      ? start < selectionStart && selectionStart <= end
      : start <= selectionStart && selectionStart < end
  }
  const tokens = findMentionRanges(text, agentNames).filter(isTouched)
  if (tokens.length === 0) return
  const { start, end } = expandRangeOverSpace(
    text,
    Math.min(selectionStart, tokens[0]!.start),
    Math.max(selectionEnd, tokens.at(-1)!.end),
  )
  return { content: text.slice(0, start) + text.slice(end), caret: start }
}

/** What goes takes one blank along, so that none is left doubled or at an end of the text. */
export function expandRangeOverSpace(text: string, start: number, end: number): TextRange {
  const isSpaceBefore = text[start - 1] === ' '
  if (text[end] === ' ' && (isSpaceBefore || start === 0)) return { start, end: end + 1 }
  if (end === text.length && isSpaceBefore) return { start: start - 1, end }
  return { start, end }
}

function findRanges(text: string, pattern: RegExp): TextRange[] {
  return [...text.matchAll(pattern)].map(({ 0: { length }, index }) => ({
    start: index,
    end: index + length,
  }))
}

function queryAt(text: string, position: number, caret: number): MentionQuery {
  return { position, query: text.slice(position + 1, caret) }
}

function lineStartBefore(text: string, caret: number): number {
  return caret > 0 ? text.lastIndexOf('\n', caret - 1) + 1 : 0
}

/** The line of the caret, and where it starts. */
function lineAround(text: string, caret: number): [line: string, start: number] {
  const start = lineStartBefore(text, caret)
  const end = text.indexOf('\n', caret)
  return [text.slice(start, end < 0 ? undefined : end), start]
}

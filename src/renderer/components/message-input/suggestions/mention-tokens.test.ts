/*
 * Checks how mention tokens are found, how an unfinished mention is recognised at the caret, and
 * how deletion takes a token whole. Texts are written with `|` for the caret; `readCaret` turns
 * them into offsets, and the last test puts the mark back to compare text and caret at once.
 */
import { expect, it } from 'vitest'
import {
  deleteMentionToken,
  detectAgentMentionQuery,
  detectAtMentionQuery,
  detectSkillMentionQuery,
  findAgentTokenRanges,
  findMentionRanges,
} from './mention-tokens.ts'

/**
 * Awkward titles on purpose: one is the beginning of another, one ends in the agent sign, and one
 * holds the sign for files.
 */
const AGENTS = ['开发', '开发助手', 'C#', 'a@b']

/** `|` stands for the caret, or for both ends of a selection. */
function readCaret(marked: string) {
  // Without a second `|` the last part is undefined and both offsets agree. An empty last part
  // still means a selection, one that reaches the end of the text.
  const [before = '', middle = '', after] = marked.split('|')
  const text = before + middle + (after ?? '')
  return { text, start: before.length, end: after === undefined ? before.length : (before + middle).length }
}

it('of two agents the one with the longer title is meant', () => {
  // `#开发 #` is no token, as a blank stands before its closing sign.
  expect(findAgentTokenRanges('#开发助手# #C## #开发 #', AGENTS)).toEqual([
    { start: 0, end: 6 },
    { start: 7, end: 11 },
  ])
})

it('marks what is named, whatever lies between single signs', () => {
  const text = '# 1: #C## reads @附件1@ with $skill$ for $5 # not #x#'
  const marked = findMentionRanges(text, AGENTS).map(({ start, end }) => text.slice(start, end))
  expect(marked).toEqual(['#C##', '@附件1@', '$skill$'])
})

it.each([
  ['see #ag|', 'ag', '', ''],
  ['## notes #ag|ent', 'ag', '', ''],
  ['#foo# bar|', undefined, '', ''],
  ['#C## #x|', 'x', '', ''],
  ['# then #C##|', undefined, '', ''],
  ['#open\nnext|', undefined, '', ''],
  ['$a$ $b|', undefined, 'b', ''],
  ['¥ab|', undefined, 'ab', ''],
  ['¥a$b|', undefined, 'b', ''],
  ['$a\nb|', undefined, undefined, ''],
  ['ab@cd|', undefined, '', 'cd'],
  ['a@b c|', undefined, '', undefined],
  ['@附件1@x|', undefined, '', undefined],
  ['#a@b|#', undefined, '', undefined],
  ['|@', undefined, '', undefined],
])('in “%s” an agent %s, a skill %s or a file %s is looked for', (marked, agent, skill, file) => {
  const { text, start: caret } = readCaret(marked)
  // An empty string in the table means that this kind isn't checked in that row; undefined means
  // that nothing may be found.
  if (agent !== '') expect(detectAgentMentionQuery(text, caret, AGENTS)?.query).toBe(agent)
  if (skill !== '') expect(detectSkillMentionQuery(text, caret)?.query).toBe(skill)
  if (file !== '') expect(detectAtMentionQuery(text, caret, AGENTS)?.query).toBe(file)
})

it.each([
  ['#a#| text', 'Backspace', '|text'],
  ['x #a#| y', 'Backspace', 'x |y'],
  ['x #a#|', 'Backspace', 'x|'],
  ['x#a#|y', 'Backspace', 'x|y'],
  ['#a#|#b#', 'Backspace', '|#b#'],
  ['#a#|#b#', 'Delete', '#a#|'],
  ['use $s|kill$ and| go', 'Delete', 'use |go'],
  ['@附|件12@', 'Delete', '|'],
  ['plain| #', 'Backspace', undefined],
  ['#|', 'Backspace', undefined],
  ['C# and F#|', 'Backspace', undefined],
  ['ask #C##|', 'Backspace', 'ask|'],
] as const)('“%s” and %s give “%s”', (marked, key, expected) => {
  // With a selection the whole token goes too: in `use $s|kill$ and| go` the selection 6 to 15
  // grows to 4 to 15, then takes the blank at 15, which leaves `use go`.
  const { text, start, end } = readCaret(marked)
  const edit = deleteMentionToken(text, start, end, key, [...AGENTS, 'a', 'b'])
  expect(edit && `${edit.content.slice(0, edit.caret)}|${edit.content.slice(edit.caret)}`).toBe(expected)
})

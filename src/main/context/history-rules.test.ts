/*
 * Checks both rules on single messages: which ones open a round, and which tool results keep their
 * text.
 */
import { expect, test } from 'vitest'
import { answer, toolResult, user } from '#test/support/transcript.ts'
import { isRealUserRoundMessage, shouldPreserveToolResultContent } from './history-rules.ts'

test('only messages that the user began a round with count as rounds', () => {
  const image = { type: 'image' as const, data: '', mimeType: 'image/png' }
  // The image stands before the text, so the rule has to search for the text part instead of
  // taking the first one.
  const parts = (text: string) => ({ ...user(''), content: [image, { type: 'text' as const, text }] })
  expect(
    [user('你好'), user(''), parts('你好'), { ...user(''), content: [image] }].every(isRealUserRoundMessage),
  ).toBe(true)
  expect(
    [
      user('[用户补充说明] 还有'),
      user('刚才模型被中断了,继续'),
      parts('立即执行你刚才说的操作'),
      answer('你好'),
      undefined,
    ].some(isRealUserRoundMessage),
  ).toBe(false)
})

test('only failed edits keep their text', () => {
  // The name only matches after trimming and lowercasing, which turns " Edit " into "edit".
  const edit = { toolName: ' Edit ', isError: true }
  expect(shouldPreserveToolResultContent(toolResult('1', '', edit))).toBe(true)
  expect(shouldPreserveToolResultContent(toolResult('1', '', { ...edit, isError: false }))).toBe(false)
  expect(shouldPreserveToolResultContent(toolResult('1', '', { isError: true }))).toBe(false)
  expect(shouldPreserveToolResultContent(undefined)).toBe(false)
})

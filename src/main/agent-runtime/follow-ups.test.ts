/*
 * Pins down how model failures are sorted and worded, and when an answer counts as unfinished. The
 * checks work on plain strings and small built transcripts, with no model or runtime involved. Raw
 * error texts go through the classifiers, and the formatted blocks are compared character for
 * character, so any change of wording shows up here. The last table feeds such blocks to the
 * English translation, which ties the wording to the translator.
 */
import { expect, test } from 'vitest'
import { MANUAL_LONG_THINKING_RETRY_PROMPT } from '#shared/constants/follow-up-prompts.ts'
import { translateHostNotes } from '#shared/utils/translate-host-notes.ts'
import { answer, call, toolResult, user } from '#test/support/transcript.ts'
import {
  detectUnfinishedIntent,
  EMPTY_ANSWER_BLOCK,
  formatFatalErrorBlock,
  formatRetryLimitBlock,
  formatSupplementaryDisplayBlock,
  formatSupplementaryPrompt,
} from './follow-ups.ts'
import { isFatalModelError, isResponsesContextError, isToolPairingError } from './model-errors.ts'

test('an announced execution without any tool call is unfinished, and so is a tool call that never ran', () => {
  // A complete round: the call, its result and a closing answer. Cut to its first two messages, it
  // ends with a call that has no result yet.
  const called = [user(''), answer(call('a')), toolResult('a', ''), answer('')]
  expect(detectUnfinishedIntent('好的,现在开始执行。', [user(''), answer('')])).toBe(true)
  expect(detectUnfinishedIntent('好的,现在开始执行。', called)).toBe(false)
  // The announcement stands only inside the thinking, which is stripped before the search, so
  // nothing was promised.
  expect(detectUnfinishedIntent('<think>立即执行</think>完成了。', [user(''), answer('')])).toBe(false)
  // The pending call decides alone; the text claims completion and is not even looked at.
  expect(detectUnfinishedIntent('完成了。', called.slice(0, 2))).toBe(true)
})

test.each([
  { error: '401 Unauthorized', fatal: true },
  { error: 'custom API error (401): {"message":"No"}', fatal: true },
  { error: '500: {"code":401,"message":"No"}', fatal: true },
  { error: '400: {"message":"API key not valid."}', fatal: true },
  { error: '400: {"message":"Port 401"}', fatal: false },
  { error: 'connect ECONNREFUSED 127.0.0.1:1', fatal: true },
  { error: '402: Insufficient Balance', fatal: true },
  { error: '403 Forbidden', fatal: false },
  { error: 'Network busy', fatal: false },
  { error: 'No tool call found for function call output', fatal: false, pairing: true },
  { error: "Item with id 'rs_1' not found.", fatal: false, context: true },
  { error: 'status_code=502, Upstream request failed', fatal: false, context: true },
])('$error', ({ error, fatal, pairing = false, context = false }) => {
  // The defaults make each row check all three classifiers, so an error that one claims must be
  // denied by the others unless the row says otherwise. A bare 401 inside a message, as in "Port
  // 401", must not count as a status.
  expect(isFatalModelError(error)).toBe(fatal)
  expect(isToolPairingError(error)).toBe(pairing)
  expect(isResponsesContextError(error)).toBe(context)
})

test('the user reads the reason of a failure, without foreign addresses and keys', () => {
  const block = (reason: string) =>
    `\n\n❌ **模型调用失败**:${reason}\n\n请检查模型配置(API Key、模型名称、权限等)后重试。`
  const error = { message: 'See https://api.example/help or https://korvane.example/help' }
  expect(formatFatalErrorBlock(JSON.stringify({ error }))).toBe(
    block('See [hidden-url] or https://korvane.example/help'),
  )
  expect(formatFatalErrorBlock('400: {"message":"No"}')).toBe(block('400: No'))
  // Of a web page only the title is shown, and the status in front is not repeated.
  const page = '<html>\n<head><title>502 Bad Gateway</title></head>\n<body>nginx</body></html>'
  expect(formatFatalErrorBlock(`502 ${page}`)).toBe(block('502 Bad Gateway'))
  // Without a message to pull out, the inner error object is shown as JSON.
  expect(formatFatalErrorBlock('{"error":{"code":7}}')).toBe(block('{"code":7}'))
  expect(formatFatalErrorBlock('Bad key sk-0123456789abcdef')).toBe(block('Bad key sk-***'))
})

test('a supplementary message is quoted in the answer and marked for the model', () => {
  expect(formatSupplementaryDisplayBlock('一\r\n二')).toBe('\n\n> ↗️ 补充指令: 一\n> 二\n\n')
  // The model gets the line break untouched; only the displayed quote splits at it, to put "> "
  // before the second line.
  expect(formatSupplementaryPrompt('一\r\n二')).toBe(
    '[用户补充说明,根据以下内容调整当前正在执行的任务]: 一\r\n二',
  )
  expect(formatSupplementaryPrompt(MANUAL_LONG_THINKING_RETRY_PROMPT)).toBe(MANUAL_LONG_THINKING_RETRY_PROMPT)
})

test.each([
  EMPTY_ANSWER_BLOCK,
  formatFatalErrorBlock('401: wrong key'),
  formatRetryLimitBlock('timeout'),
  formatSupplementaryDisplayBlock('in English, please'),
])('the English page translates %j', (note) => {
  // One Chinese character left over fails the test, so new wording in these blocks needs a
  // matching translation.
  expect(translateHostNotes(note, 'en')).not.toMatch(/\p{Script=Han}/u)
})

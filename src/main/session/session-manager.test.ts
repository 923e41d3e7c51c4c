/*
 * Exercises SessionManager against real files: a fresh temporary folder and manager are made
 * before a test, and the folder is removed after it. The tests save messages through the manager
 * and read them back the way an agent, the page or a round query gets them. File changes are
 * merged after an answer has been saved, so that outcome is polled for instead of being read once.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getStepFileChanges } from '#shared/file-change.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { FileChange } from '#types/file-change.ts'
import { SessionManager } from './session-manager.ts'

let folder: string
let manager: SessionManager

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'korvane-session-'))
  manager = new SessionManager(folder)
})

afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const step = (id: string, fields: Partial<ExecutionStep> = {}): ExecutionStep => ({
  id,
  toolName: 'write',
  status: 'success',
  timestamp: 1,
  ...fields,
})

const MINUTE = 60_000

/**
 * `minute` is the time of the change and `modifiedMinute` the time at which the file had last been
 * modified before it, undefined when left out. The id joins path and minute, so two changes of one
 * file at different minutes stay distinct.
 */
function changeFile(
  filePath: string,
  before: string,
  after: string,
  minute: number,
  modifiedMinute?: number,
): FileChange {
  const snapshot = (content: string) => ({ exists: true, size: content.length, content })
  return {
    id: `${filePath}-${minute}`,
    toolCallId: 'call',
    filePath,
    displayPath: filePath,
    status: 'modified',
    before: {
      ...snapshot(before),
      modifiedAt: modifiedMinute === undefined ? undefined : modifiedMinute * MINUTE,
    },
    after: snapshot(after),
    additions: 1,
    deletions: 1,
    createdAt: minute * MINUTE,
  }
}

test('answers keep one cumulative change per file, on the step that changed it last', async () => {
  await manager.saveUserMessage('a', 'question', 5)
  await manager.writeTurnCount('a', 1)
  const first = step('1', {
    fileChanges: [changeFile('/x', 'a', 'b', 0), changeFile('/y', 'a', 'b', 0)],
    result: 'done',
  })
  await manager.saveAssistantMessage('a', 'one', { executionSteps: [first] })
  const second = step('2', { fileChange: changeFile('/x', 'b', 'c', 10, 0) })
  const saved = await manager.saveAssistantMessage('a', 'two', {
    id: 'streamed',
    executionSteps: [second],
    stopReason: 'error',
  })
  // The caller gets the answer as it was passed in, with the step's own change from b to c. The
  // merged change shows up in the stored history.
  expect(saved).toMatchObject({ id: 'streamed', roundN: 1, executionSteps: [second], stopReason: 'error' })

  // The slice drops the question. A change is written as its path and the contents before and
  // after, so "/x ac" means that /x went from a to c.
  const read = async () =>
    (await manager.loadContextMessages('a')).slice(1).map(({ executionSteps = [] }) =>
      executionSteps.map((step) => ({
        result: step.result,
        changes: getStepFileChanges(step).map(
          (change) => `${change.filePath} ${change.before.content}${change.after.content}`,
        ),
      })),
    )
  // /x went from a to b and ten minutes later from b to c, so the second answer holds a → c and
  // the first one keeps just /y.
  await expect.poll(read).toEqual([[{ result: 'done', changes: ['/y ab'] }], [{ changes: ['/x ac'] }]])

  // Left alone for too long, the file starts a new record, and the old one disappears.
  await manager.saveAssistantMessage('a', 'three', {
    executionSteps: [step('3', { fileChange: changeFile('/x', 'c', 'd', 130, 10) })],
  })
  // Minute 130 is 120 minutes after the previous change of /x, so c → d isn't joined to a → c, and
  // the second answer loses its change.
  await expect
    .poll(read)
    .toEqual([[{ result: 'done', changes: ['/y ab'] }], [{ changes: [] }], [{ changes: ['/x cd'] }]])
  expect(await manager.readTurnCount('a')).toBe(1)
})

test('an answer is saved although the history holds file changes that make no sense', async () => {
  // The cast gets a change with nothing but a path past the types. It is in the history when the
  // second answer is saved and merged, and must not make that save fail.
  await manager.saveAssistantMessage('a', 'one', {
    executionSteps: [step('1', { fileChange: { filePath: '/x' } as FileChange })],
  })
  await manager.saveAssistantMessage('a', 'two', {
    executionSteps: [step('2', { fileChange: changeFile('/x', 'a', 'b', 0) })],
  })
  expect((await manager.getRoundN('a', 1)).map(({ content }) => content)).toEqual(['one', 'two'])
})

test('thinking is never stored', async () => {
  const thinking = step('t', { toolName: 'thinking', result: 'secret' })
  const save = async (executionSteps?: ExecutionStep[]) =>
    (await manager.saveAssistantMessage('a', 'x', { executionSteps })).executionSteps
  // A list that the filter empties stays a list, while a missing one stays missing.
  expect(await save([thinking])).toEqual([])
  expect(await save([thinking, step('1')])).toEqual([step('1')])
  expect(await save()).toBeUndefined()
})

test('the page gets the last 100 rounds without what the host added to a text', async () => {
  for (let round = 1; round <= 101; round++) await manager.saveUserMessage('a', `question ${round}`)
  await manager.saveAssistantMessage('a', 'answer', {
    executionSteps: [step('1', { result: 'x'.repeat(12_001) })],
  })
  const messages = await manager.loadUIMessages('a')
  // The 101 questions make 101 rounds and the answer joins the last. Rounds 2 to 101 remain: 100
  // questions and one answer.
  expect(messages).toHaveLength(101)
  expect(messages[0]).toMatchObject({ role: 'user', content: 'question 2', roundN: 2 })
  expect(new Set(messages.map(({ id }) => id)).size).toBe(101)
  expect(messages[100]?.executionSteps?.[0]?.result).toContain('原始长度 12,001 字符]')
  // Zero counts as no number given, so the default of 100 rounds applies.
  expect(await manager.loadRecentMessages('a', 0)).toHaveLength(101)

  // The cut starts at the first instruction marker, several hints at the end go together, and a
  // hint with text behind it stays.
  for (const [stored, shown] of [
    ['hello\n\n[系统指令]\nmore\n\n[系统指令]', 'hello'],
    ['hello\n\n[系统提示: one]\n\n[系统提示: two]', 'hello'],
    ['hello\n\n[系统提示: one] and more', 'hello\n\n[系统提示: one] and more'],
  ] as const) {
    await manager.saveUserMessage('b', stored)
    expect((await manager.loadUIMessages('b')).at(-1)?.content).toBe(shown)
  }
})

test('messages that cannot be shown give an empty page and a log entry', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // Loading succeeds here. It is the conversion of this message that throws, and loadUIMessages
  // has to catch that as well.
  vi.spyOn(manager, 'loadRecentMessages').mockResolvedValue([{ content: 5 } as never])
  expect(await manager.loadUIMessages('a')).toEqual([])
  expect(log.mock.calls[0]?.[0]).toContain('[SessionManager] ❌ 加载 UI 消息失败:')
})

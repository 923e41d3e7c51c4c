/*
 * Exercises the argument limits, the default execution mode and the reading of output paths. The
 * limit tests send the text in several pieces, because the guard has to carry its state from one
 * piece to the next.
 */
import { expect, test } from 'vitest'
import {
  getToolOutputFilePath,
  TOOL_CALL_ARGUMENT_MAX_BYTES,
  ToolCallArgumentGuard,
  withDefaultSequentialExecution,
} from './tool-guard.ts'

/**
 * Feeds the pieces to one call and answers with the first error message, if there is one.
 */
function append(...deltas: string[]): string | undefined {
  const guard = new ToolCallArgumentGuard()
  guard.start(0, 'write')
  return deltas.map((delta) => guard.append(0, delta)?.message).find(Boolean)
}

test('arguments may reach 1 MiB in UTF-8 and 32 levels, counted outside of strings', () => {
  const tooLarge = 'TOOL_CALL_ARGUMENT_GUARD: 工具 write 的参数生成已中止：大小超过 1048576 bytes'
  const tooDeep = 'TOOL_CALL_ARGUMENT_GUARD: 工具 write 的参数生成已中止：JSON 嵌套超过 32 层'
  const largest = 'a'.repeat(TOOL_CALL_ARGUMENT_MAX_BYTES)
  expect(append(largest)).toBeUndefined()
  expect(append(largest, 'a')).toBe(tooLarge)
  // Each of these characters takes three bytes, so 349,526 of them make 1,048,578, two over the
  // limit.
  expect(append('中'.repeat(349_526))).toBe(tooLarge)
  // Closing brackets without an opening one leave the depth at 0, not below it.
  expect(append(']]', '['.repeat(32))).toBeUndefined()
  expect(append('['.repeat(32), '{')).toBe(tooDeep)
  // The first piece ends in a backslash, so the quote that opens the second is escaped and the 40
  // brackets still belong to the string.
  expect(append('["\\', `"${'['.repeat(40)}`, '"]')).toBeUndefined()
  // Here the two backslashes cancel out and the quote closes the string. One level is open
  // already, so 32 more make 33.
  expect(append('["\\\\"', '['.repeat(32))).toBe(tooDeep)
})

test('each call of an answer is measured by itself', () => {
  const guard = new ToolCallArgumentGuard()
  guard.start(0, 'a')
  guard.start(1, '')
  guard.append(0, '['.repeat(32))
  expect(guard.append(1, '[')).toBeUndefined()
  guard.end(0)
  // After `end` the count is gone, and further text for that index is ignored.
  expect(guard.append(0, '[')).toBeUndefined()
  expect(guard.append(1, '['.repeat(32))?.message).toContain('工具 unknown')
})

test('a tool that does not say how it runs runs alone', () => {
  const tool = {
    name: 'a',
    label: '',
    description: '',
    parameters: {},
    execute: async () => ({ content: [] }),
  }
  const tools = withDefaultSequentialExecution([{ ...tool, executionMode: 'parallel' }, tool])
  expect(tools.map(({ executionMode }) => executionMode)).toEqual(['parallel', 'sequential'])
})

test.each([
  [undefined, undefined],
  [{ details: { path: ' ' } }, undefined],
  [{ details: { path: ' C:\\out\\a.png ' } }, 'C:/out/a.png'],
])('the output file of %o', (result, file) => {
  expect(getToolOutputFilePath(result)).toBe(file)
})

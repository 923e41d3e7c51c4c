/*
 * Runs a tiny adding tool through executeDirectTool and checks the answer and each kind of
 * refusal. The tool returns its number as text, so a run can be told from a refusal without any
 * outside state.
 */
import { expect, test } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import { executeDirectTool } from './direct-tool.ts'

const tool: AgentTool = {
  name: 'add',
  label: '',
  description: '',
  parameters: {
    type: 'object',
    properties: { a: { type: 'number' }, b: { type: 'string' } },
    required: ['a'],
  },
  execute: async (_id, { a }) => ({ content: [{ type: 'text', text: `${a}` }] }),
}

test('a tool runs with checked arguments, which are not converted', async () => {
  const answer = await executeDirectTool([tool], 'add', { a: 1 })
  expect(answer).toMatchObject({
    toolCallId: expect.stringMatching(/^external-add-\d/),
    result: { content: [{ text: '1' }] },
  })

  const failure = (args: unknown, list = [tool]) => expect(executeDirectTool(list, 'add', args)).rejects
  // An unknown tool is reported before the arguments are looked at.
  await failure({}, []).toMatchObject({ code: 'TOOL_UNAVAILABLE', message: '工具当前不可用: add' })
  // An array is an object in JavaScript but no record, so it is refused before the schema is
  // asked.
  await failure([]).toMatchObject({ message: '工具 add 参数预处理结果必须是 JSON 对象' })
  // The string "1" isn't turned into a number, and both faults are named in one message.
  await failure({ a: '1', b: 2 }).toMatchObject({
    code: 'TOOL_ARGUMENTS_INVALID',
    message: expect.stringMatching(/^工具 add 参数无效: \/a .+; \/b .+$/),
  })
  const prepareArguments = () => {
    throw new Error('坏')
  }
  await failure({}, [{ ...tool, prepareArguments }]).toMatchObject({ message: '工具 add 参数预处理失败: 坏' })
})

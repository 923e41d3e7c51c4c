/*
 * Drives tools through the whole wrapping, with a mock in place of the tool's own work. What
 * reaches that mock shows which calls were let through and with which arguments, and the silenced
 * console shows what was logged. The console spies and the gateway slot are global, so they are
 * put back after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentTool } from '#main/agent-loop/contract.ts'
import type { RuntimeConfig } from '#main/agent-runtime/contract.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { OperationTracker } from '#main/tools/tool-abort.ts'
import { wrapRuntimeTools } from './tool-wrapping.ts'

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  setGlobalGatewayInstance(undefined)
})

function wrap(name: string, execute: AgentTool['execute']): AgentTool {
  const tool = { name, label: name, description: '', parameters: {}, execute }
  const [wrapped] = wrapRuntimeTools([tool], new OperationTracker(), { sessionId: 'tab-1' } as RuntimeConfig)
  return wrapped!
}

test('the fourth of a row of equal calls does not run; no call logs its values', async () => {
  const execute = vi.fn<AgentTool['execute']>().mockResolvedValue({ content: [] })
  // A call that throws counts in the row as well: 1 fails, 2 and 3 run, and 4 resolves without
  // reaching the mock, which makes three.
  execute.mockRejectedValueOnce(new Error('坏'))
  const tool = wrap('write', execute)
  await expect(tool.execute('1', { content: '机密' })).rejects.toThrow('坏')
  for (const id of ['2', '3', '4']) await tool.execute(id, { content: '机密' })
  expect(execute).toHaveBeenCalledTimes(3)

  const log = JSON.stringify(vi.mocked(console.log).mock.calls)
  expect(log).toContain('TOOL_EXECUTE_START')
  expect(log).not.toContain('机密')
})

test('another agent learns who calls it, if the gateway knows', async () => {
  const execute = vi.fn<AgentTool['execute']>().mockResolvedValue({ content: [] })
  const tool = wrap('cross_agent_call', execute)
  await tool.execute('1', { message: '一' })
  // Set after the tool was wrapped, which shows that the gateway is looked up at each call.
  setGlobalGatewayInstance({ getAllTabs: () => [{ id: 'tab-1', title: '小助手' }] } as never)
  await tool.execute('2', { message: '二' })
  expect(execute.mock.calls.map(([, params]) => params)).toEqual([
    { message: '一' },
    { message: '二', senderAgentName: '小助手' },
  ])
})

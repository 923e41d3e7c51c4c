/*
 * Runs the memory tool through a gateway with scripted model answers, then checks the stored
 * files, the result details and the requests that reached the model server. startAgents sets up a
 * main agent and a second tab with different memories; its call runs the tool for one of them, and
 * readMemories reads both files back. The script is used up in order, so the order of the calls in
 * a test decides which answer lands in which memory.
 */
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolResult } from '#main/agent-loop/contract.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'
import type { ScriptedAnswer } from '#test/support/model-server-script.ts'
import { getMemoryFilePath, writeMemory } from './memory-files.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

/** A main agent that remembers "main", and another one, 乙, that remembers "own". */
async function startAgents(script: ScriptedAnswer[]) {
  const host = await startGateway(script)
  const { id } = await host.gateway.createTab({ title: '乙' })
  await writeMemory('main')
  await writeMemory('own', id)
  return {
    ...host,
    id,
    // Calls come from 乙 unless a test names another tab, such as 'default' for the main agent.
    async call(args: object, tabId = id) {
      const answer = await host.gateway.executeDirectTool(tabId, 'memory', args)
      const { content, details, isError } = (answer as { result: ToolResult }).result
      return { text: content[0]?.type === 'text' && content[0].text, details, isError }
    },
    // An undefined owner stands for the main memory, so the result reads [main, own].
    readMemories: () => [undefined, id].map((owner) => readFileSync(getMemoryFilePath(owner), 'utf8')),
    [Symbol.asyncDispose]: () => host[Symbol.asyncDispose](),
  }
}

test('an agent changes its own memory, and the main one only when asked to', async () => {
  // One answer per model request: the first update takes one, the next two calls take two each
  // with the main memory first, and the last takes one, as the main agent has no second memory to
  // change.
  await using host = await startAgents([['own 2'], ['main 2'], ['own 3'], ['main 3'], ['own 4'], ['main 5']])
  const stale = vi.spyOn(host.gateway, 'invalidateSessionSystemPrompt')
  expect(await host.call({ action: 'update', userMessage: '记住' })).toMatchObject({
    text: '记忆已更新。',
    details: { oldLength: 3, newLength: 5, tabId: host.id, updatedMainMemory: false },
  })
  expect(stale).toHaveBeenCalledWith(host.id)
  expect(host.readMemories()).toEqual(['main', 'own 2'])
  await host.call({ action: 'update', userMessage: '记住', updateMainMemory: true })
  expect(host.readMemories()).toEqual(['main 2', 'own 3'])
  await host.call({ action: 'delete', deleteContent: '事', updateMainMemory: true })
  expect(host.readMemories()).toEqual(['main 3', 'own 4'])

  const update = { action: 'update', userMessage: '记住', updateMainMemory: true }
  expect((await host.call(update, 'default')).details).toMatchObject({ updatedTabMemory: false })
  expect(host.readMemories()).toEqual(['main 5', 'own 4'])
  expect(host.server.requests[0]?.body).toMatchObject({ model: 'm' })
})

test('an agent takes over the memory of another one, or the main memory', async () => {
  await using host = await startAgents([['merged'], ['x'.repeat(20_001)]])
  expect((await host.call({ action: 'merge', sourceTabName: '乙' }, 'default')).details).toMatchObject({
    sourceTabId: host.id,
    currentTabId: 'default',
    mergedMemory: 'merged',
  })
  const request = JSON.stringify(host.server.requests[0]?.body)
  // The body is compared as JSON text, hence the escaped quotes and line breaks.
  expect(request).toContain('当前智能体的记忆：\\n\\"\\"\\"\\nmain\\n')
  expect(request).toContain('源智能体的记忆：\\n\\"\\"\\"\\nown\\n')
  const { details } = await host.call({ action: 'merge' })
  // The details give the length of the model's answer, while the file below keeps 20,000
  // characters of it.
  expect(details).toMatchObject({ sourceTabName: '主记忆', sourceTabId: 'default', newLength: 20_001 })
  expect(host.readMemories()).toEqual(['merged', 'x'.repeat(20_000)])
})

test('two facts that are told at the same time are both kept', async () => {
  // The first answer comes 50 ms late. If the two changes overlapped, the second request would
  // still carry "own", and its answer would wipe out the first fact.
  await using host = await startAgents([[{ wait: 50 }, 'first'], ['second']])
  const tell = (userMessage: string) => host.call({ action: 'update', userMessage })
  await Promise.all([tell('一'), tell('二')])
  expect(JSON.stringify(host.server.requests[1]?.body)).toContain('当前记忆内容：\\n\\"\\"\\"\\nfirst\\n')
  expect(host.readMemories()[1]).toBe('second')
})

test('what goes wrong is answered and leaves the memory as it was', async () => {
  const cutOff = '记忆操作失败: 模型返回的内容不完整，记忆未更改'
  // These serve the first three cases: an answer flagged as cut off, one that used up the token
  // limit, and a refused key. The other cases fail before the model is asked, which the request
  // count further down confirms.
  await using host = await startAgents([
    ['half', { stopReason: 'length' }],
    ['half', { usage: { output: 20_000 } }],
    { status: 401, body: { error: { message: 'bad key' } } },
  ])
  const update = { action: 'update', userMessage: '记住' }
  const cases: [args: object, text: unknown][] = [
    [update, cutOff],
    [{ action: 'delete', deleteContent: '事' }, cutOff],
    [update, expect.stringContaining('记忆操作失败: ')],
    [{ action: 'update', userMessage: '' }, '记忆操作失败: update 操作需要提供 userMessage 参数'],
    [{ action: 'delete' }, '记忆操作失败: delete 操作需要提供 deleteContent 参数'],
    [{ action: 'merge', sourceTabName: '丙' }, '记忆操作失败: 未找到名为 "丙" 的智能体'],
  ]
  for (const [args, text] of cases) expect(await host.call(args)).toMatchObject({ text, isError: true })
  // Rejects instead of answering with isError, so the action is refused before execute runs, which
  // catches its own errors.
  await expect(host.call({ action: 'forget' })).rejects.toThrow('["read","update","delete","merge"]')
  expect(host.readMemories()).toEqual(['main', 'own'])
  expect(host.server.requests).toHaveLength(3)

  // White space counts as empty. No scripted answer is left, so delete has to reply without the
  // model.
  await writeMemory(' \n', host.id)
  expect((await host.call({ action: 'delete', deleteContent: '事' })).text).toBe('当前记忆为空，无需删除。')
})

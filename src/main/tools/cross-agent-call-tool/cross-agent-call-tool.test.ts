/*
 * Checks the passing of messages between agents on a running gateway. One test follows a message
 * from the calling tab to the target tab and looks at both what was saved and what the model was
 * sent. The other checks that a name without a match is answered with the names to choose from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { startGateway } from '#test/support/gateway.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

test('an agent hands a message to another one and goes on at once', async () => {
  const call = {
    toolCall: 'cross_agent_call',
    arguments: { targetAgentName: '产品 经理', message: '看看报告', senderAgentName: '老板' },
  }
  // After the call, the caller and the target each need one more answer. Both are the same because
  // their order isn't fixed.
  await using host = await startGateway([[call], ['好'], ['好']])
  const { gateway, server } = host
  const target = await gateway.createTab({ title: '产品经理' })
  const caller = await gateway.createTab({ title: '助理' })
  await gateway.handleSendMessage('问问产品经理', caller.id)
  const load = () => gateway.getSessionManager().loadContextMessages(target.id)
  // The target works on its own after the tool has returned, so its two messages, the received one
  // and the answer, have to be waited for.
  await vi.waitFor(async () => expect(await load()).toHaveLength(2))
  const [received] = await load()
  expect(received?.content).toBe('[来自 助理]\n看看报告')
  const requests = server.requests.map(({ body }) => JSON.stringify(body))
  // The hint reaches the model but is missing from the saved content above. Line breaks appear
  // escaped because the bodies are compared as JSON.
  expect(requests.some((request) => request.includes('[来自 助理]\\n看看报告\\n\\n[系统提示: '))).toBe(true)
  expect(requests.some((request) => request.includes('✅ 消息已发送到 产品 经理'))).toBe(true)
})

test('an unknown name is answered with the names that there are', async () => {
  await using host = await startGateway([])
  await host.gateway.createTab({ title: 'Product' })
  // The lower-case name finds nothing although "Product" exists, so case matters here.
  const args = { targetAgentName: 'product', message: 'a' }
  const answer = await host.gateway.executeDirectTool('default', 'cross_agent_call', args)
  const title = host.gateway.getTabManager().getTab('default')?.title
  expect(answer).toMatchObject({
    result: {
      content: [
        {
          text: `❌ 跨智能体消息失败: 未找到名为"product"的智能体。可用的智能体: Product, ${title}`,
        },
      ],
      isError: true,
    },
  })
})

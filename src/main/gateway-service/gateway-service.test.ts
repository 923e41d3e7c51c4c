/*
 * Tests history paging and the passing on of arguments with hand-made gateways that hold just the
 * members the called methods touch.
 */
import { expect, test, vi } from 'vitest'
import type { Gateway } from '#main/gateway/gateway.ts'
import { GatewayService } from './gateway-service.ts'

/**
 * Ids run from 1 to 50, so an expected pair reads directly as positions in the history.
 */
const messages = Array.from({ length: 50 }, (_, index) => ({ id: `${index + 1}` }))

test.each([
  ['the newest', { limit: 20 }, ['31', '50']],
  ['all there are', { limit: 90 }, ['1', '50']],
  ['those before a message', { limit: 20, before: '30' }, ['10', '29']],
  ['none before the first', { limit: 20, before: '1' }, []],
  ['the newest when the message is unknown', { limit: 20, before: '?' }, ['31', '50']],
  ['none', { limit: 0 }, []],
])('a page of history holds %s', async (_, page, [first, last]) => {
  const loadUIMessages = async () => messages
  const service = new GatewayService({ getSessionManager: () => ({ loadUIMessages }) } as unknown as Gateway)
  const found = await service.getMessages('tab', page)
  // An empty page gives undefined twice, which matches the pair destructured from an empty array.
  expect([found[0]?.id, found.at(-1)?.id]).toEqual([first, last])
})

test('arguments reach the gateway in its own order', async () => {
  const gateway = { handleSendMessage: vi.fn(), createTab: vi.fn() }
  const service = new GatewayService(gateway as unknown as Gateway)
  const options = { mcpSource: 'agent-api' } as const
  await service.handleSendMessage('tab', 'content', true, 'shown', options)
  expect(gateway.handleSendMessage).toHaveBeenCalledWith('content', 'tab', {
    ...options,
    displayContent: 'shown',
    clearHistory: true,
  })
  // An empty title has to arrive as undefined, while a null folder passes through as null.
  await service.createTab('', { boundFolder: null })
  expect(gateway.createTab).toHaveBeenCalledWith({ title: undefined, boundFolder: null })
})

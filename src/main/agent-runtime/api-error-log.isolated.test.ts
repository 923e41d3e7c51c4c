import { expect, test, vi } from 'vitest'
import { startModelServer } from '#test/support/model-server.ts'
import { installApiErrorLog } from './api-error-log.ts'

test('refused model requests are logged without the query; the caller can still read the answer', async () => {
  await using server = await startModelServer(() => ({ status: 400, body: { error: { message: '不行' } } }))
  const log = vi.spyOn(console, 'error').mockReturnValue()
  installApiErrorLog(() => '')
  const wrapped = globalThis.fetch
  installApiErrorLog(() => '')
  expect(globalThis.fetch).toBe(wrapped)

  const body = JSON.stringify({ model: 'm', messages: [{ role: 'user', content: '你好' }] })
  const request = { method: 'POST', body }
  const response = await fetch(`${server.url}/v1/chat/completions?key=geheim`, request)
  expect(await response.text()).toContain('不行')
  await fetch(`${server.url}/other`, request)
  await vi.waitFor(() => expect(log).toHaveBeenCalledTimes(2))
  const lines = log.mock.calls.join('\n')
  expect(lines).toMatch(/🌐 API 错误: 400 Bad Request - http:\S+\/v1\/chat\/completions\n/)
  expect(lines).toMatch(/🌐 错误详情: .*不行/)
})

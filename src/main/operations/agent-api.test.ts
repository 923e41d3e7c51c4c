/*
 * Calls the window's operations against an API server that really runs, then once more after it
 * has stopped.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { stopAgentApiServer } from '#main/agent-api/server.ts'
import { startAgentApi } from '#test/support/agent-api.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { agentApiOperations } from './agent-api.ts'

provideTemporaryHome()
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
})

test('the window gets where the API is, its guide and a new token', async () => {
  await using api = await startAgentApi()
  // The operations are called directly, with an empty request and a dummy second argument, which
  // none of them reads.
  const call = (name: keyof typeof agentApiOperations) => agentApiOperations[name]({}, {} as never)
  const { baseUrl, token } = api
  expect(await call('agent-api:get-info')).toMatchObject({ info: { running: true, baseUrl, token } })
  const content = expect.stringContaining(baseUrl)
  expect(await call('agent-api:fetch-readme')).toEqual({ success: true, content })
  const renewed = await call('agent-api:refresh-token')
  expect(Object(renewed).token).not.toBe(token)
  // The token was renewed while the server kept running, so the helper's call is now refused.
  expect((await api.call('GET', 'status')).status).toBe(401)

  // A stopped server must give a failure answer, not a rejected call.
  stopAgentApiServer()
  expect(await call('agent-api:fetch-readme')).toEqual({ success: false, error: 'Agent API 服务未运行' })
})

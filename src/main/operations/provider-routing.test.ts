/*
 * Makes one round trip through the operations: read the built-in routing of a model, save an
 * order, read it back, then clear it and compare with the first answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { providerRoutingOperations } from './provider-routing.ts'

provideTemporaryHome()
const call = serveToPage(providerRoutingOperations)

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())

test('a routing is kept as one text, and an empty one brings the built-in routing back', async () => {
  const model = { modelId: 'glm-5.1' }
  const builtIn = await call('model-config:get-provider-routing', model)
  // Only one provider is looked for, so the rest of the built-in order can change without breaking
  // the test.
  expect(builtIn).toMatchObject({ routing: { providerOrder: expect.stringContaining('deepinfra') } })

  const save = (providerOrder: string | string[]) =>
    call('model-config:save-provider-routing', { ...model, providerOrder, allowFallbacks: true })
  expect(await save(['a', 'b'])).toEqual({ success: true })
  expect(await call('model-config:get-provider-routing', model)).toEqual({
    success: true,
    routing: { providerOrder: 'a,b', allowFallbacks: true },
  })
  // An empty order deletes the stored routing even though allowFallbacks is true in the same call.
  await save('')
  expect(await call('model-config:get-provider-routing', model)).toEqual(builtIn)
})

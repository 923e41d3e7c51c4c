/*
 * Builds a gateway whose model is a scripted local server and whose page events are recorded
 * instead of sent. The server comes first because its URL goes into the stored model profile,
 * which is saved before the gateway is created. Disposal runs the other way round, so the gateway
 * is gone before its model server.
 */
import { vi } from 'vitest'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { Gateway } from '#main/gateway/gateway.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import { startModelServer } from './model-server.ts'
import type { ScriptedAnswer } from './model-server-script.ts'

/** The whole gateway, with all tools, on the test's home folder. Its model answers by the script. */
export async function startGateway(script: ScriptedAnswer[]) {
  const server = await startModelServer(script)
  const model = { providerType: 'custom', providerId: 'custom', providerName: 'Custom', modelId: 'm' }
  SystemConfigStore.getInstance().saveModelConfigProfiles([
    { ...model, baseUrl: `${server.url}/v1`, apiKey: 'abc-test-key' },
  ])
  const pageEvents = new PageEvents()
  // Answers true, as if a page had taken the event. `getEvents` later reads the payloads from
  // these recorded calls.
  const sent = vi.spyOn(pageEvents, 'send').mockReturnValue(true)
  const gateway = new Gateway(pageEvents)
  setGlobalGatewayInstance(gateway)
  return {
    server,
    gateway,
    getEvents: (name: string) =>
      sent.mock.calls.filter(([event]) => event === name).map(([, payload]) => payload),
    async [Symbol.asyncDispose]() {
      await gateway.destroyAsync()
      setGlobalGatewayInstance(undefined)
      await server[Symbol.asyncDispose]()
    },
  }
}

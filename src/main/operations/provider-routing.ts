/*
 * Reads and saves the provider order and the fallback flag of each model, where a stored routing
 * goes before the default one and saving an empty order deletes it again.
 */
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

export const providerRoutingOperations = {
  'model-config:get-provider-routing': answerFailure(({ modelId = '' }) => {
    const store = SystemConfigStore.getInstance()
    const routing = store.getModelProviderRouting(modelId) ?? store.getDefaultModelProviderRouting(modelId)
    return { success: true, routing }
  }),
  'model-config:save-provider-routing': answerFailure(
    ({ modelId = '', providerOrder = '', allowFallbacks = false }) => {
      const store = SystemConfigStore.getInstance()
      // Takes a text or a list: 'a,b' stays as it is and ['a', 'b'] becomes the same text. An
      // empty list gives an empty text, which counts as no order.
      const order = [providerOrder].flat().join(',')
      if (order) store.saveModelProviderRouting(modelId, order, allowFallbacks)
      else store.deleteModelProviderRouting(modelId)
      return { success: true }
    },
  ),
} satisfies Group

/*
 * Reads, saves and tries out model configurations. Both ways of saving take the same path:
 * validate and normalize, store the normalized profiles, then let the gateway and the page know. A
 * failed validation is answered as it stands, with nothing stored or announced.
 */
import { tryModel } from '#main/agent-runtime/try-model.ts'
import { getGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { normalizeAndValidateModelProfiles } from '#main/utils/model-config-validator.ts'
import { getPageEvents } from '#main/utils/page-events.ts'
import type { ModelConfigProfileDraft } from '#types/config.ts'
import { answerFailure } from './answer-failure.ts'
import type { Group } from './group.ts'

const openStore = () => SystemConfigStore.getInstance()

export const modelConfigOperations = {
  'model-config:get': answerFailure(() => {
    const config = openStore().getModelConfig()
    // Spreading a falsy value adds nothing, so the config field is left out when none is stored.
    return { success: true, ...(config && { config }) }
  }),
  'model-config:save': answerFailure(async ({ config }) => {
    // One configuration is a list of one, as far as its limits go.
    const checked = normalizeAndValidateModelProfiles([config as ModelConfigProfileDraft])
    if (!checked.success) return checked
    // Stores the normalized profile that the check gave back, not the config that came in.
    openStore().saveModelConfig(checked.profiles[0]!)
    await announceModels()
    return { success: true }
  }),
  'model-config:profiles:get': answerFailure(() => {
    return { success: true, profiles: openStore().getModelConfigProfiles() }
  }),
  'model-config:profiles:save': answerFailure(async ({ profiles = [] }) => {
    const checked = normalizeAndValidateModelProfiles(profiles)
    if (!checked.success) return checked
    openStore().saveModelConfigProfiles(checked.profiles)
    await announceModels()
    return { success: true }
  }),
  'model-config:try': answerFailure(async ({ config }) => {
    if (!config) throw new Error('config is required')
    const problem = await tryModel(config)
    // A problem with the model is part of a successful answer: success says that the trial ran,
    // not that the model works.
    return { success: true, ...(problem && { problem }) }
  }),
} satisfies Group

/**
 * The reload is awaited first, so the page hears of the change only when the gateway has taken it
 * over. A reload that throws keeps the event from being sent, though the profiles are already
 * stored. Without a gateway the event still goes out.
 */
async function announceModels(): Promise<void> {
  await getGatewayInstance()?.reloadModelConfig()
  getPageEvents()?.send('model-config:updated', { success: true })
}

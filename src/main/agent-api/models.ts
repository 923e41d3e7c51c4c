/*
 * Builds the answer to the models route: chat, image and video profiles from the config store are
 * cut down to a few fields, and each non-empty list ends up with one default. The chat list is
 * then repeated in OpenAI's shape.
 */
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { log, type RequestLogContext } from './request-log.ts'

interface ModelSummary {
  id: string
  name: string
  model: string
  provider: string
  isDefault: boolean
}

/** The profiles without keys and addresses, and the chat models once more as OpenAI's clients want them. */
export function listModels(context: RequestLogContext) {
  const store = SystemConfigStore.getInstance()
  // Fields are picked by name, so whatever else a profile holds, such as its key, stays out of the
  // answer.
  const models = markDefault(
    store.getModelConfigProfiles().map(({ id, name, modelId, providerId, providerName, isDefault }) => ({
      id,
      name: name || modelId,
      model: modelId,
      provider: providerId || providerName || '',
      isDefault,
    })),
  )
  const imageModels = summarizeToolProfiles(store.getImageToolConfigProfiles())
  const videoModels = summarizeToolProfiles(store.getVideoToolConfigProfiles())
  log(context, `✅ 主模型 ${models.length}、生图模型 ${imageModels.length}、视频模型 ${videoModels.length}`)
  return { object: 'list', data: toOpenAIModelList(models), models, imageModels, videoModels }
}

function summarizeToolProfiles(profiles: readonly ModelSummary[]): ModelSummary[] {
  return markDefault(
    profiles.map(({ id, name, model, provider, isDefault }) => ({
      id,
      name: name || model,
      model,
      provider: provider || '',
      isDefault,
    })),
  )
}

function markDefault(models: readonly ModelSummary[]): ModelSummary[] {
  // The first flagged entry wins, or else the first of all: flags false, true, true become false,
  // true, false. An empty list stays empty.
  const chosen = models.find(({ isDefault }) => isDefault) ?? models[0]
  return models.map((model) => ({ ...model, isDefault: model === chosen }))
}

/**
 * Clients get the display name as `id`, not the profile's own id, so two profiles of one name give
 * the same `id` twice.
 */
function toOpenAIModelList(models: readonly ModelSummary[]) {
  // The agent's own choice comes first.
  return [{ name: 'auto', provider: 'korvane' }, ...models].map(({ name, provider }) => ({
    id: name,
    object: 'model',
    created: 0,
    owned_by: provider || 'korvane',
  }))
}

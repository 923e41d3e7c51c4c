import { ApiClient } from '#renderer/client/api-client.ts'
import { unwrapResultData } from '#renderer/client/unwrap-result-data.ts'
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import type { ModelConfigProfile } from '#types/config.ts'
import { createDefaultModelProfile, normalizeModelProfile, withDefaultProfile } from './model-profile.ts'

/** The stored profiles. Fails when the host can't tell them. */
export async function readModelProfiles(): Promise<ModelConfigProfile[]> {
  const answer = unwrapResultData(await ApiClient.getModelConfigProfiles())
  if (!answer.success) throw new Error(answer.error)
  return answer.profiles.map(normalizeModelProfile).slice(0, MAX_MODEL_PROFILES)
}

/** The profiles to edit, never none. Fails when the host can't tell what it has. */
export async function loadModelProfiles(): Promise<ModelConfigProfile[]> {
  const profiles = await readModelProfiles()
  if (profiles.length > 0) return withDefaultProfile(profiles)
  // Before there were profiles, there was a single configuration.
  const answer = unwrapResultData(await ApiClient.getModelConfig())
  if (!answer.success) throw new Error(answer.error)
  const { config } = answer
  return [
    config
      ? normalizeModelProfile({ ...config, id: 'default', isDefault: true }, 0)
      : createDefaultModelProfile(0),
  ]
}

/** The profile with which an agent runs. */
export async function readSelectedProfileId(tabId: string): Promise<string | undefined> {
  try {
    const answer = await ApiClient.getTabSelectedModelConfig(tabId)
    if (answer.success) return answer.selectedModelConfigId ?? undefined
    throw new Error(answer.error)
  } catch (error) {
    console.error('[ModelConfig] 加载当前 Tab 选中模型失败:', error)
    return undefined
  }
}

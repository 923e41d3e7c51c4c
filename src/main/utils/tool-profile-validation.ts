import { MAX_TOOL_PROFILES } from '#main/database/profiles/tool-profile-list.ts'
import type { ToolConfigProfileDraft } from '#types/config.ts'
import type { Result } from '#types/operations/operation.ts'

/** As the page hands it in: any field may be missing. */
export type RawToolProfile = Partial<ToolConfigProfileDraft>

/** What sets image profiles and video profiles apart. */
export interface ToolProfileRules {
  /** As it stands in messages: "生图" or "视频". */
  kind: string
  /** Answers the profile with a provider, and with the address and the model that the provider prescribes. */
  chooseProvider(profile: RawToolProfile): RawToolProfile
}

/** Trims and completes the profiles, or names what the first unusable one lacks. */
export function normalizeToolProfiles(
  profiles: readonly RawToolProfile[],
  { kind, chooseProvider }: ToolProfileRules,
): Result<{ profiles: ToolConfigProfileDraft[] }> {
  if (!Array.isArray(profiles) || profiles.length === 0) {
    return { success: false, error: `至少需要保留一个${kind}工具配置。` }
  }
  const normalized: ToolConfigProfileDraft[] = []
  for (const given of profiles.slice(0, MAX_TOOL_PROFILES) as RawToolProfile[]) {
    const profile = chooseProvider(given)
    const model = profile.model?.trim() ?? ''
    const apiUrl = profile.apiUrl?.trim() ?? ''
    const apiKey = profile.apiKey?.trim() ?? ''
    const missing = (!model && '模型名称') || (!apiUrl && 'API 地址') || (!apiKey && 'API Key ')
    if (missing) {
      const label = given.name || given.model || `未命名${kind}配置`
      return { success: false, error: `${kind}配置「${label}」${missing}不能为空。` }
    }
    const name = profile.name?.trim() || model
    normalized.push({ ...profile, name, model, apiUrl, apiKey, updatedAt: Date.now() })
  }
  return { success: true, profiles: normalized }
}

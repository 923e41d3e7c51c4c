/*
 * Validates video profiles with the shared rules, adding the video wording and the choice of
 * provider.
 */
import { VIDEO_GENERATION_PROVIDER_PRESETS } from '#shared/config/video-provider-presets.ts'
import { normalizeToolProfiles, type RawToolProfile } from './tool-profile-validation.ts'

const DEFAULT_PROVIDER = 'korvane-seedance'

export function normalizeAndValidateVideoToolProfiles(profiles: readonly RawToolProfile[]) {
  return normalizeToolProfiles(profiles, { kind: '视频', chooseProvider })
}

/** A provider that there is no more takes its model and address along. */
function chooseProvider(profile: RawToolProfile): RawToolProfile {
  // `hasOwn` keeps inherited names such as `toString` from passing as providers. A missing
  // provider is looked up as an empty string.
  if (Object.hasOwn(VIDEO_GENERATION_PROVIDER_PRESETS, profile.provider ?? '')) return profile
  // Model and address are replaced as a pair, so that neither is left pointing at another
  // provider; name and key stay as given.
  const { model, apiUrl } = VIDEO_GENERATION_PROVIDER_PRESETS[DEFAULT_PROVIDER]
  return { ...profile, provider: DEFAULT_PROVIDER, model, apiUrl }
}

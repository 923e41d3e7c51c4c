/*
 * Runs image tool profiles through the shared normalization, filling in a default provider.
 */
import { normalizeToolProfiles, type RawToolProfile } from './tool-profile-validation.ts'

export function normalizeAndValidateImageToolProfiles(profiles: readonly RawToolProfile[]) {
  return normalizeToolProfiles(profiles, {
    kind: '生图',
    // An empty provider is replaced too, not just a missing one.
    chooseProvider: (profile) => ({ ...profile, provider: profile.provider || 'korvane' }),
  })
}

/*
 * Makes a list of model profiles ready to be stored: it is checked, cut to the allowed number and
 * given the limits it lacks. Problems come back as a failed result with a text for the user, and
 * the given drafts are not changed.
 */
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import {
  getContextWindowFromModelId,
  getMaxTokensFromModelId,
} from '#shared/model-catalogue/model-info-fetcher.ts'
import type { ModelConfigProfileDraft } from '#types/config.ts'
import type { Result } from '#types/operations/operation.ts'

/** Fills the limits that are missing. Profiles beyond the most that are stored are left out. */
export function normalizeAndValidateModelProfiles(
  drafts: readonly ModelConfigProfileDraft[],
): Result<{ profiles: ModelConfigProfileDraft[] }> {
  if (!Array.isArray(drafts) || drafts.length === 0) {
    return { success: false, error: '至少需要保留一个模型配置。' }
  }
  // Cutting comes before the check of the ids, so a bad profile beyond the maximum doesn't refuse
  // the rest.
  const kept: ModelConfigProfileDraft[] = drafts.slice(0, MAX_MODEL_PROFILES)
  if (kept.some((profile) => typeof profile.modelId !== 'string')) {
    return { success: false, error: '模型配置缺少模型 ID。' }
  }
  const profiles = kept.map((profile) => {
    // With `||`, a 0 is filled in like a missing value. The window must be settled first, since
    // the output limit may be derived from it.
    const contextWindow = profile.contextWindow || getContextWindowFromModelId(profile.modelId)
    const maxTokens = profile.maxTokens || getMaxTokensFromModelId(profile.modelId, contextWindow)
    return { ...profile, contextWindow, maxTokens, lastFetched: Date.now() }
  })
  return { success: true, profiles }
}

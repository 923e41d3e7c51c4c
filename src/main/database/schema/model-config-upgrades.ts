/*
 * Moves stored model settings into the profile list and brings their limits up to date. One step
 * turns the unprofiled configuration and the overrides in tab rows into profiles, then points each
 * moved tab at its profile. The other works out context window and output limit from the model id
 * and leaves a marker behind, so it does its work once per database. Profiles have to exist before
 * that marker is set, or the refresh passes them by.
 */
import type { Database } from '#main/database/database.ts'
import { getKeyValueBatch, setKeyValue } from '#main/database/key-value.ts'
import {
  changeModelConfigs,
  clearModelConfigCache,
  DEFAULT_PROFILE_ID,
  getUnprofiledModelConfig,
  normalizeKorvaneResponsesConfig,
  readModelConfigProfiles,
  saveModelConfigProfile,
  writeModelConfigProfiles,
} from '#main/database/profiles/model-config.ts'
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import {
  getContextWindowFromModelId,
  getMaxTokensFromModelId,
} from '#shared/model-catalogue/model-info-fetcher.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type { ModelConfigDraft, ModelConfigProfileDraft } from '#types/config.ts'

const logger = createLogger('ModelConfig')

/** A new name makes every installation refresh its limits once more. */
const TOKEN_DEFAULTS_MARKER = 'migration:model-token-defaults-2026-10'

/** Turns the single configuration and the per-tab ones of older versions into profiles. */
export function migrateLegacyModelConfigs(db: Database): void {
  // Copies the unprofiled configuration only while the list is empty, so a later start cannot put
  // it over a default that has been edited since.
  if (readModelConfigProfiles(db).length === 0) {
    const config = getUnprofiledModelConfig(db)
    if (config) saveModelConfigProfile(db, { ...config, id: DEFAULT_PROFILE_ID, isDefault: true })
  }

  const tabs = db
    .prepare<{ id: string; model_config: string }>(
      "SELECT id, model_config FROM agent_tabs WHERE model_config IS NOT NULL AND model_config <> ''",
    )
    .all()
  if (tabs.length === 0) return

  // Read after the default was saved, so a tab whose override matches it is pointed at it and
  // takes up no further place.
  const profiles: ModelConfigProfileDraft[] = readModelConfigProfiles(db)
  let moved = 0
  for (const tab of tabs) {
    try {
      const config = normalizeKorvaneResponsesConfig(JSON.parse(tab.model_config) as ModelConfigDraft)
      let profile = profiles.find((candidate) => isSameModel(candidate, config))
      if (!profile) {
        // The override stays in its row and is tried again at the next start.
        if (profiles.length >= MAX_MODEL_PROFILES) continue
        profile = saveModelConfigProfile(db, { ...config, id: `legacy-tab-${tab.id}-${Date.now()}` })
        // Keeps the list in step with the table: a second tab with the same override finds this
        // profile, and the limit check counts it.
        profiles.push(profile)
      }
      // Setting model_config to null is what takes the row out of the query above at the next
      // start.
      db.prepare('UPDATE agent_tabs SET selected_model_config_id = ?, model_config = NULL WHERE id = ?').run(
        profile.id,
        tab.id,
      )
      moved += 1
    } catch {
      // An unreadable override stays with its tab and holds up no other.
    }
  }
  clearModelConfigCache()
  if (moved > 0) logger.info(`🔄 已迁移 ${moved} 个 Tab 模型配置到多模型配置`)
}

/**
 * Names play no part, but limits do: the same model and key with 128000 and 256000 as context
 * window make two profiles.
 */
function isSameModel(one: ModelConfigDraft, other: ModelConfigDraft): boolean {
  return (
    one.providerId === other.providerId &&
    one.baseUrl === other.baseUrl &&
    one.modelId === other.modelId &&
    one.apiKey === other.apiKey &&
    one.apiType === other.apiType &&
    one.contextWindow === other.contextWindow &&
    one.maxTokens === other.maxTokens
  )
}

/** Sets every profile's limits by the model catalogue, once: limits that the user enters later stay. */
export function refreshModelProfileTokenDefaults(db: Database): void {
  const marker = getKeyValueBatch(db, 'workspace_settings', [TOKEN_DEFAULTS_MARKER])
  if (marker[TOKEN_DEFAULTS_MARKER] === 'done') return

  // The marker is written last in this callback, so an error before it leaves the refresh due
  // again.
  const count = changeModelConfigs(db, () => {
    const profiles = readModelConfigProfiles(db)
    const refreshed = profiles.map((profile) => {
      const contextWindow = getContextWindowFromModelId(profile.modelId)
      const maxTokens = getMaxTokensFromModelId(profile.modelId, contextWindow)
      return { ...profile, contextWindow, maxTokens, lastFetched: Date.now() }
    })
    // Both lists have the same order, so the position pairs each profile with its earlier state.
    // One difference among three profiles gives a count of 1, yet all three are written.
    const changed = refreshed.filter(
      ({ contextWindow, maxTokens }, position) =>
        contextWindow !== profiles[position]?.contextWindow || maxTokens !== profiles[position]?.maxTokens,
    )
    if (changed.length > 0) writeModelConfigProfiles(db, refreshed)
    setKeyValue(db, 'workspace_settings', TOKEN_DEFAULTS_MARKER, 'done')
    return changed.length
  })
  if (count > 0) logger.info(`🔄 已按当前模型规则一次性刷新 ${count} 个模型配置的 contextWindow/maxTokens`)
}

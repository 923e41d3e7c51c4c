/*
 * Video tool profiles are stored and looked up through one ToolProfileList, set up here for its
 * table, its column in the tabs' rows and its presets. Provider, model and address pass through
 * normalizeVideoEndpoint both on saving and on reading, so stored rows follow the present presets
 * without being rewritten. All functions share that list's memory, which each save drops. The
 * getters with "Migrated" in their name can also write, since they may start an empty list from
 * the older single configuration.
 */
import type { Database } from '#main/database/database.ts'
import { getLegacyVideoGenerationToolConfig } from '#main/database/tool-settings.ts'
import { GROK_VIDEO_MODEL, VIDEO_GENERATION_PROVIDER_PRESETS } from '#shared/config/video-provider-presets.ts'
import type { ToolConfigProfileDraft, VideoToolConfigProfile } from '#types/config.ts'
import { chooseProfile } from './profile-list.ts'
import { type ToolEndpoint, ToolProfileList } from './tool-profile-list.ts'

const DEFAULT_PROVIDER = 'korvane-seedance'
const DEFAULT_PRESET = VIDEO_GENERATION_PROVIDER_PRESETS[DEFAULT_PROVIDER]

/**
 * The normalizer is a function declaration and can be named before its place in the text. It reads
 * DEFAULT_PRESET when called, so that constant has to stay above the first call.
 */
const videoProfiles = new ToolProfileList({
  tableName: 'video_tool_config_profiles',
  selectionColumn: 'selected_video_tool_config_id',
  defaultProvider: DEFAULT_PROVIDER,
  idPrefix: 'video-tool-',
  logTag: 'VideoToolConfig',
  label: '视频',
  normalize: normalizeVideoEndpoint,
})

function normalizeVideoEndpoint({ provider, model, apiUrl }: ToolEndpoint): ToolEndpoint {
  // Own keys only: an inherited name such as 'toString' must not pass for a preset. The model and
  // address of an unknown provider mean nothing to the default one, so all three are replaced
  // together.
  if (!Object.hasOwn(VIDEO_GENERATION_PROVIDER_PRESETS, provider)) {
    return { provider: DEFAULT_PROVIDER, model: DEFAULT_PRESET.model, apiUrl: DEFAULT_PRESET.apiUrl }
  }
  // Grok has one fixed model: a stored 'film' comes out as GROK_VIDEO_MODEL, with its address
  // kept.
  return { provider, model: provider === 'korvane-grok' ? GROK_VIDEO_MODEL : model, apiUrl }
}

export function clearVideoToolConfigCache(): void {
  // Forgets the lists of all databases, not just one.
  videoProfiles.clearCache()
}

/** Empty when the read fails. */
export function getVideoToolConfigProfiles(db: Database): VideoToolConfigProfile[] {
  return videoProfiles.getAll(db)
}

/** As above, after an empty list has taken over the single configuration of older versions. */
export function getMigratedVideoToolConfigProfiles(db: Database): VideoToolConfigProfile[] {
  // The callback runs only when the list is empty.
  return videoProfiles.getAll(db, () => makeFirstProfile(db))
}

function makeFirstProfile(db: Database): ToolConfigProfileDraft | null {
  const legacy = getLegacyVideoGenerationToolConfig(db)
  // A provider alone doesn't count, so such a row starts no list.
  if (!legacy || !(legacy.model || legacy.apiUrl || legacy.apiKey)) return null
  // Gaps are filled from the default preset, so a lone key still yields a whole profile. The name
  // is fixed before saving normalizes the endpoint: an old Grok model is replaced, but its text
  // stays as the name.
  const model = legacy.model || DEFAULT_PRESET.model
  return {
    id: 'default-video-tool',
    name: model,
    provider: legacy.provider || DEFAULT_PROVIDER,
    model,
    apiUrl: legacy.apiUrl || DEFAULT_PRESET.apiUrl,
    apiKey: legacy.apiKey,
    isDefault: true,
  }
}

/** The profile with that id, else the default one, else the first. */
export function getVideoToolConfigProfile(db: Database, id?: string | null): VideoToolConfigProfile | null {
  return chooseProfile(getVideoToolConfigProfiles(db), id)
}

export function getMigratedVideoToolConfigProfile(
  db: Database,
  id?: string | null,
): VideoToolConfigProfile | null {
  return chooseProfile(getMigratedVideoToolConfigProfiles(db), id)
}

/** Replaces the whole list. */
export function saveVideoToolConfigProfiles(db: Database, drafts: readonly ToolConfigProfileDraft[]): void {
  // At most MAX_TOOL_PROFILES drafts are kept, and an empty list throws.
  videoProfiles.save(db, drafts)
}

/** The profile that the tab chose, else the default one. */
export function getTabEffectiveVideoToolProfile(db: Database, tabId: string): VideoToolConfigProfile | null {
  return videoProfiles.getForTab(db, tabId)
}

/** No id selects the default profile. Never fails. */
export function updateTabSelectedVideoToolConfigId(
  db: Database,
  tabId: string,
  profileId?: string | null,
): void {
  videoProfiles.selectForTab(db, tabId, profileId)
}

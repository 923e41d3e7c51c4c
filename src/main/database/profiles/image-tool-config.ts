/*
 * Keeps the image generation profiles by giving one `ToolProfileList` its table, its defaults and
 * its repair step, and passing calls on to it. Changes to a single profile read the stored list,
 * alter it in memory and write it back whole, all inside `change`. Reading comes in a plain form
 * and in a migrating form, which also hands the list a way to make a first profile from the legacy
 * settings.
 */
import type { Database } from '#main/database/database.ts'
import { getLegacyImageGenerationToolConfig } from '#main/database/tool-settings.ts'
import { IMAGE_GENERATION_PROVIDER_PRESETS } from '#shared/config/image-provider-presets.ts'
import type { ImageToolConfigProfile, ToolConfigProfileDraft } from '#types/config.ts'
import { chooseProfile, placeProfile } from './profile-list.ts'
import { ToolProfileList, type ToolProfileRow } from './tool-profile-list.ts'

const GPT_PRESET = IMAGE_GENERATION_PROVIDER_PRESETS['korvane-gpt']

const imageProfiles = new ToolProfileList({
  tableName: 'image_tool_config_profiles',
  selectionColumn: 'selected_image_tool_config_id',
  defaultProvider: 'korvane',
  idPrefix: 'image-tool-',
  logTag: 'ImageToolConfig',
  label: '生图',
  // `||` lets an empty provider take the default as well as a missing one.
  normalize: (endpoint) => ({ ...endpoint, provider: endpoint.provider || 'korvane' }),
  repairRows: renameRetiredModels,
})

/**
 * Both checks look at the rows as they were handed in, while the updates act on the table. A true
 * answer therefore means that `rows` no longer match what is stored.
 */
function renameRetiredModels(db: Database, rows: readonly ToolProfileRow[]): boolean {
  const hasRetiredProvider = rows.some((row) => row.provider === 'korvane-gpt2')
  if (hasRetiredProvider) {
    // Model and address are overwritten whatever they held, since they belonged to the replaced
    // provider. Name and key stay. A row changed here gets the preset's model before the second
    // update looks for the old one.
    db.prepare(`
      UPDATE image_tool_config_profiles SET provider = 'korvane-gpt', model = ?, api_url = ?, updated_at = ?
      WHERE provider = 'korvane-gpt2'
    `).run(GPT_PRESET.defaultModelId, GPT_PRESET.baseUrl, Date.now())
  }
  const hasRetiredModel = rows.some((row) => row.model === 'gpt-image-2-ext')
  if (hasRetiredModel) {
    // The name follows only where it merely repeated the old model id: `gpt-image-2-ext` becomes
    // `gpt-image-2.5`, but a name such as `Posters` stays.
    db.prepare(`
      UPDATE image_tool_config_profiles
      SET model = 'gpt-image-2.5',
        name = CASE name WHEN 'gpt-image-2-ext' THEN 'gpt-image-2.5' ELSE name END,
        updated_at = ?
      WHERE model = 'gpt-image-2-ext'
    `).run(Date.now())
  }
  return hasRetiredProvider || hasRetiredModel
}

export function clearImageToolConfigCache(): void {
  imageProfiles.clearCache()
}

/** Empty when the read fails. */
export function getImageToolConfigProfiles(db: Database): ImageToolConfigProfile[] {
  return imageProfiles.getAll(db)
}

/** As above, after an empty list has taken over the single configuration of older versions. */
export function getMigratedImageToolConfigProfiles(db: Database): ImageToolConfigProfile[] {
  // Passed as a function, so that the legacy settings are read only when the list asks for a first
  // profile.
  return imageProfiles.getAll(db, () => makeFirstProfile(db))
}

function makeFirstProfile(db: Database): ToolConfigProfileDraft | null {
  const legacy = getLegacyImageGenerationToolConfig(db)
  // A provider alone is not enough to make a profile: a model, an address or a key must be there
  // too.
  if (!legacy || !(legacy.model || legacy.apiUrl || legacy.apiKey)) return null
  // For `korvane-gpt`, also when it comes from `korvane-gpt2`, the preset's model and address win
  // over the stored ones. For other providers the stored values come first and the `korvane`
  // preset only fills gaps.
  const provider = legacy.provider === 'korvane-gpt2' ? 'korvane-gpt' : legacy.provider || 'korvane'
  const preset = provider === 'korvane-gpt' ? GPT_PRESET : undefined
  const { korvane } = IMAGE_GENERATION_PROVIDER_PRESETS
  return {
    id: 'default-image-tool',
    name: legacy.model || preset?.defaultModelId || korvane.defaultModelId,
    provider,
    model: preset?.defaultModelId || legacy.model || korvane.defaultModelId,
    apiUrl: preset?.baseUrl || legacy.apiUrl || korvane.baseUrl,
    apiKey: legacy.apiKey,
    isDefault: true,
  }
}

/** The profile with that id, else the default one, else the first. */
export function getImageToolConfigProfile(db: Database, id?: string | null): ImageToolConfigProfile | null {
  // Null when there are no profiles, and so also after a failed read.
  return chooseProfile(getImageToolConfigProfiles(db), id)
}

export function getMigratedImageToolConfigProfile(
  db: Database,
  id?: string | null,
): ImageToolConfigProfile | null {
  return chooseProfile(getMigratedImageToolConfigProfiles(db), id)
}

/** Replaces the whole list. */
export function saveImageToolConfigProfiles(db: Database, drafts: readonly ToolConfigProfileDraft[]): void {
  imageProfiles.save(db, drafts)
}

/** Adds the profile or replaces the one with its id. */
export function saveImageToolConfigProfile(db: Database, draft: ToolConfigProfileDraft) {
  return imageProfiles.change(db, () => {
    // `getAll` won't do here: its empty answer to a failed read would be written back as the whole
    // list.
    const profiles: ToolConfigProfileDraft[] = imageProfiles.read(db)
    const name = draft.name?.trim() || draft.model || '未命名生图配置'
    // Alters `profiles` in place, which is why the next line writes that same array. The answer
    // carries the id, which is made from the prefix and the time when the draft has none.
    const profile = placeProfile(profiles, { ...draft, name }, 'image-tool-')
    imageProfiles.write(db, profiles)
    return profile
  })
}

export function deleteImageToolConfigProfile(db: Database, id: string): void {
  imageProfiles.change(db, () => {
    // An unknown id removes nothing, and the same profiles are written back.
    const others = imageProfiles.read(db).filter((profile) => profile.id !== id)
    imageProfiles.write(db, others)
  })
}

/** The profile that the tab chose, else the default one. */
export function getTabEffectiveImageToolProfile(db: Database, tabId: string): ImageToolConfigProfile | null {
  return imageProfiles.getForTab(db, tabId)
}

/** No id selects the default profile. Never fails. */
export function updateTabSelectedImageToolConfigId(
  db: Database,
  tabId: string,
  profileId?: string | null,
): void {
  imageProfiles.selectForTab(db, tabId, profileId)
}

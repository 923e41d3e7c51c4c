import type { Database } from '#main/database/database.ts'
import { replaceRow } from '#main/database/replace-row.ts'
import { PROVIDER_PRESETS } from '#shared/config/provider-presets.ts'
import { MAX_MODEL_PROFILES } from '#shared/constants/app-info.ts'
import { createLogger } from '#shared/utils/logger.ts'
import type {
  ModelApiType,
  ModelConfig,
  ModelConfigDraft,
  ModelConfigProfile,
  ModelConfigProfileDraft,
} from '#types/config.ts'
import { getEnvironmentModelConfig } from './environment-model-config.ts'
import {
  changeProfiles,
  chooseProfile,
  findDefaultPosition,
  placeProfile,
  replaceProfileRows,
} from './profile-list.ts'

const logger = createLogger('SystemConfigStore')

/** The profile made from a single configuration or from the environment. */
export const DEFAULT_PROFILE_ID = 'default'

let profileLists = new WeakMap<Database, ModelConfigProfile[]>()
let activeConfigs = new WeakMap<Database, ModelConfig | null>()

export function clearModelConfigCache(): void {
  profileLists = new WeakMap()
  activeConfigs = new WeakMap()
}

/** Fills the address and the wire format of the hosted presets where they are empty. */
export function normalizeKorvaneResponsesConfig<
  Config extends Pick<ModelConfigDraft, 'providerType' | 'providerId' | 'baseUrl' | 'apiType'>,
>(config: Config): Config {
  const preset = hostedPreset(config.providerType) ?? hostedPreset(config.providerId)
  if (!preset) return config
  return { ...config, baseUrl: config.baseUrl || preset.baseUrl, apiType: config.apiType || preset.apiType }
}

function hostedPreset(key: string) {
  return key === 'korvane-openai' || key === 'korvane-gemini' || key === 'korvane-spacex'
    ? PROVIDER_PRESETS[key]
    : undefined
}

interface ModelConfigRow {
  provider_type: string
  provider_id: string
  provider_name: string
  base_url: string
  model_id: string
  api_type: ModelApiType | ''
  api_key: string
  context_window: number | null
  max_tokens: number | null
  last_fetched: number | null
}

interface ModelConfigProfileRow extends ModelConfigRow {
  id: string
  name: string
  is_default: number
  sort_order: number
  created_at: number
  updated_at: number
}

function fromRow(row: ModelConfigRow): ModelConfig {
  return normalizeKorvaneResponsesConfig({
    providerType: row.provider_type || 'korvane',
    providerId: row.provider_id,
    providerName: row.provider_name,
    baseUrl: row.base_url,
    modelId: row.model_id,
    apiType: row.api_type || 'openai-completions',
    apiKey: row.api_key,
    contextWindow: row.context_window || undefined,
    maxTokens: row.max_tokens || undefined,
    lastFetched: row.last_fetched || undefined,
  })
}

function toRow(config: ModelConfigDraft) {
  return {
    provider_type: config.providerType,
    provider_id: config.providerId,
    provider_name: config.providerName,
    base_url: config.baseUrl,
    model_id: config.modelId,
    api_type: config.apiType || 'openai-completions',
    api_key: config.apiKey,
    context_window: config.contextWindow || null,
    max_tokens: config.maxTokens || null,
    last_fetched: config.lastFetched,
  }
}

/**
 * The stored profiles. Whoever saves a list built on them reads them here: an empty list in place of a failure
 * would delete every profile.
 */
export function readModelConfigProfiles(db: Database): ModelConfigProfile[] {
  return db
    .prepare<ModelConfigProfileRow>(
      'SELECT * FROM model_config_profiles ORDER BY sort_order ASC, updated_at DESC',
    )
    .all()
    .map((row) => ({
      ...fromRow(row),
      id: row.id,
      name: row.name,
      isDefault: row.is_default === 1,
      sortOrder: row.sort_order,
      createdAt: row.created_at,
      updatedAt: row.updated_at,
    }))
}

function cachedProfiles(db: Database): ModelConfigProfile[] {
  const profiles = profileLists.get(db) ?? readModelConfigProfiles(db)
  profileLists.set(db, profiles)
  return profiles.map((profile) => ({ ...profile }))
}

/** Empty when the read fails. */
export function getModelConfigProfiles(db: Database): ModelConfigProfile[] {
  try {
    return cachedProfiles(db)
  } catch (error) {
    logger.error('获取多模型配置失败:', error)
    return []
  }
}

/** The profile with that id, else the default one, else the first. */
export function getModelConfigProfile(db: Database, id?: string | null): ModelConfigProfile | null {
  return chooseProfile(getModelConfigProfiles(db), id)
}

/** Runs a change of the stored configurations, which takes effect whole or not at all. */
export function changeModelConfigs<Result>(db: Database, change: () => Result): Result {
  const result = changeProfiles(db, change)
  clearModelConfigCache()
  return result
}

/** Replaces the whole list. The first profile that is flagged default becomes the only default. */
export function saveModelConfigProfiles(db: Database, drafts: readonly ModelConfigProfileDraft[]): void {
  changeModelConfigs(db, () => writeModelConfigProfiles(db, drafts))
}

/** As above, as a part of a change. */
export function writeModelConfigProfiles(db: Database, drafts: readonly ModelConfigProfileDraft[]): void {
  if (!Array.isArray(drafts) || drafts.length === 0) throw new Error('至少需要保留一个模型配置。')

  const kept: ModelConfigProfileDraft[] = drafts.slice(0, MAX_MODEL_PROFILES)
  const defaultPosition = findDefaultPosition(kept)
  const rows = kept.map((draft, position) => {
    const now = Date.now()
    return {
      ...toRow(normalizeKorvaneResponsesConfig(draft)),
      id: draft.id || `model-${now}-${position}`,
      name: draft.modelId || draft.name?.trim() || `模型 ${position + 1}`,
      is_default: position === defaultPosition ? 1 : 0,
      sort_order: position,
      created_at: draft.createdAt || now,
      updated_at: now,
    }
  })
  replaceProfileRows(db, 'model_config_profiles', rows)
}

/** Adds the profile or replaces the one with its id. */
export function saveModelConfigProfile(db: Database, draft: ModelConfigProfileDraft) {
  return changeModelConfigs(db, () => writeModelConfigProfile(db, draft))
}

function writeModelConfigProfile(db: Database, draft: ModelConfigProfileDraft) {
  const profiles: ModelConfigProfileDraft[] = readModelConfigProfiles(db)
  const name = draft.modelId || draft.name?.trim() || '未命名模型'
  const profile = placeProfile(profiles, { ...draft, name }, 'model-')
  writeModelConfigProfiles(db, profiles)
  return profile
}

export function deleteModelConfigProfile(db: Database, id: string): void {
  changeModelConfigs(db, () => {
    const others = readModelConfigProfiles(db).filter((profile) => profile.id !== id)
    writeModelConfigProfiles(db, others)
  })
}

/**
 * The configuration in force: the default profile, else the single configuration of older versions, else the
 * environment's. Null when there is none and when the read fails.
 */
export function getModelConfig(db: Database): ModelConfig | null {
  try {
    let config = activeConfigs.get(db)
    if (config === undefined) {
      const profile = chooseProfile(cachedProfiles(db))
      config = profile ? withoutProfileFields(profile) : getUnprofiledModelConfig(db)
      activeConfigs.set(db, config)
    }
    return config && { ...config }
  } catch (error) {
    logger.error('获取模型配置失败:', error)
    return null
  }
}

function withoutProfileFields(profile: ModelConfigProfile): ModelConfig {
  const { id, name, isDefault, sortOrder, createdAt, updatedAt, ...config } = profile
  return config
}

/** The configuration that stands in while there are no profiles. */
export function getUnprofiledModelConfig(db: Database): ModelConfig | null {
  const row = db.prepare<ModelConfigRow>('SELECT * FROM model_config WHERE id = 1').get()
  return row ? fromRow(row) : getEnvironmentModelConfig()
}

/** Saves one configuration as the profile `default` and as the single configuration that older versions read. */
export function saveModelConfig(db: Database, draft: ModelConfigDraft): void {
  const config = normalizeKorvaneResponsesConfig(draft)
  changeModelConfigs(db, () => {
    writeModelConfigProfile(db, { ...config, id: DEFAULT_PROFILE_ID, isDefault: true })
    replaceRow(db, 'model_config', { id: 1, ...toRow(config), model_name: config.modelId })
  })
  logger.info('✅ 默认模型配置已保存:', config.providerName, config.modelId)
}

export function updateModelContextWindow(db: Database, contextWindow: number): void {
  const lastFetched = Date.now()
  changeModelConfigs(db, () => {
    const profile = chooseProfile(readModelConfigProfiles(db))
    if (profile) writeModelConfigProfile(db, { ...profile, contextWindow, lastFetched })
    db.prepare('UPDATE model_config SET context_window = ?, last_fetched = ? WHERE id = 1').run(
      contextWindow,
      lastFetched,
    )
  })
  logger.info('✅ 模型上下文窗口已更新:', contextWindow)
}

export function deleteModelConfig(db: Database): void {
  changeModelConfigs(db, () => db.exec('DELETE FROM model_config; DELETE FROM model_config_profiles'))
  logger.info('✅ 模型配置已删除')
}

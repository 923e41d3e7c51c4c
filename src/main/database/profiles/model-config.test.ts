/*
 * Checks the stored model profiles against a fresh database for each test: the rules for saving a
 * list, the fallbacks of the active configuration, the cache and the upgrades at start-up. Tests
 * mostly go through the exported functions, which clear the cache after a change. Raw SQL sets up
 * states that these functions don't produce, and since it bypasses the cache, a test that reads
 * afterwards may have to clear it first.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Database } from '#main/database/database.ts'
import {
  migrateLegacyModelConfigs,
  refreshModelProfileTokenDefaults,
} from '#main/database/schema/model-config-upgrades.ts'
import { saveTabConfig } from '#main/database/tab-config.ts'
import { createConfigDatabase, createTabConfig, failReadsOf } from '#test/support/config-store.ts'
import type { ModelConfigProfileDraft } from '#types/config.ts'
import {
  clearModelConfigCache,
  deleteModelConfig,
  deleteModelConfigProfile,
  getModelConfig,
  getModelConfigProfile,
  getModelConfigProfiles,
  saveModelConfig,
  saveModelConfigProfile,
  saveModelConfigProfiles,
  updateModelContextWindow,
} from './model-config.ts'

let db: Database

beforeEach(() => {
  // Variables set on the machine that runs the tests would otherwise turn up as the last fallback
  // of `getModelConfig`.
  for (const name of ['API_KEY', 'BASE_URL', 'MODEL_ID', 'API_TYPE', 'PROVIDER_NAME']) {
    vi.stubEnv(`AI_${name}`, undefined)
  }
  db = createConfigDatabase()
})

afterEach(() => {
  db.close()
  vi.unstubAllEnvs()
})

/**
 * The id repeats the model id, so that lists can be compared by short names. Passing `id:
 * undefined` overrides it and makes the store draw an id.
 */
function draft(modelId: string, fields: Partial<ModelConfigProfileDraft> = {}): ModelConfigProfileDraft {
  return {
    id: modelId,
    providerType: 'custom',
    providerId: 'custom',
    providerName: 'Own',
    baseUrl: 'https://own.test/v1',
    modelId,
    apiType: 'openai-completions',
    apiKey: `key of ${modelId}`,
    ...fields,
  }
}

const ids = () => getModelConfigProfiles(db).map((profile) => profile.id)
const defaults = () => getModelConfigProfiles(db).flatMap((profile) => (profile.isDefault ? profile.id : []))

describe('saving the list', () => {
  test('keeps ten profiles with one default among them', () => {
    // Only the twelfth draft is flagged. The list is cut to ten before the default is sought, so
    // no flag is left and the first profile takes over.
    const drafts = Array.from({ length: 12 }, (_, index) => draft(`m${index}`, { isDefault: index === 11 }))
    saveModelConfigProfiles(db, drafts)
    expect(ids()).toEqual(drafts.slice(0, 10).map(({ id }) => id))
    expect(defaults()).toEqual(['m0'])

    saveModelConfigProfiles(db, [
      draft('a'),
      draft('b', { isDefault: true }),
      draft('c', { isDefault: true }),
    ])
    expect(defaults()).toEqual(['b'])
  })

  test('fills what is missing', () => {
    const hosted = { providerType: 'korvane-openai', apiType: '' } as const
    // The first draft shows that the model id beats a given name and that a window of 0 is stored
    // as none. The second takes address and wire format from its preset. The third has neither
    // model id nor a usable name, so position 2 gives number 3, and its own address stays.
    saveModelConfigProfiles(db, [
      draft('glm-5.1', { id: undefined, name: 'other', contextWindow: 0 }),
      draft('a', { ...hosted, baseUrl: '' }),
      draft('', { ...hosted, name: ' ' }),
    ])
    const [first, second, third] = getModelConfigProfiles(db)
    expect(first).toMatchObject({ id: expect.stringMatching(/^model-\d+-0$/), name: 'glm-5.1', sortOrder: 0 })
    expect(first?.contextWindow).toBeUndefined()
    expect(second).toMatchObject({
      apiType: 'openai-responses',
      baseUrl: expect.stringMatching(/\/gpt\/v1$/),
    })
    expect(third).toMatchObject({ name: '模型 3', baseUrl: 'https://own.test/v1' })
  })

  test('refuses a bad list and keeps the stored one', () => {
    saveModelConfigProfiles(db, [draft('a')])
    // The text `list` has a length above zero, so only the array check stops it.
    for (const bad of [[], undefined, { 0: draft('b') }, 'list'] as never[]) {
      expect(() => saveModelConfigProfiles(db, bad)).toThrow('至少需要保留一个模型配置。')
    }
    // The missing key fails after the old rows are deleted and `b` is written, so only the
    // rollback of the transaction brings `a` back.
    const withoutKey = draft('c', { apiKey: undefined as never })
    expect(() => saveModelConfigProfiles(db, [draft('b'), withoutKey])).toThrow('api_key')
    expect(() => saveModelConfigProfile(db, draft('b', { contextWindow: 1e17 }))).toThrow(
      '数值超出可保存的范围',
    )
    // Removing the only profile leaves an empty list, which the writer refuses like any other.
    expect(() => deleteModelConfigProfile(db, 'a')).toThrow('至少需要保留一个模型配置。')
    expect(ids()).toEqual(['a'])
  })
})

test('a failed read deletes no profile and is not remembered', () => {
  saveModelConfigProfiles(db, [draft('a'), draft('b')])
  // Without the markers of finished upgrades, the two upgrade functions below get as far as
  // reading the profiles.
  db.exec("DELETE FROM workspace_settings WHERE key LIKE 'migration:%'")

  const failure = failReadsOf(db, 'model_config_profiles')
  expect(getModelConfigProfiles(db)).toEqual([])
  expect(getModelConfig(db)).toBeNull()
  const writes = [
    () => saveModelConfigProfile(db, draft('c')),
    () => saveModelConfig(db, draft('c')),
    () => migrateLegacyModelConfigs(db),
    () => refreshModelProfileTokenDefaults(db),
  ]
  // Writers must pass the error on. Building on an empty list would replace both stored profiles
  // with the new one.
  for (const write of writes) expect(write).toThrow('disk I/O error')
  failure.mockRestore()

  // The same database answers correctly again, so neither the empty list nor the null was cached.
  expect(ids()).toEqual(['a', 'b'])
  expect(getModelConfig(db)?.modelId).toBe('a')
})

test('callers cannot change the remembered profiles', () => {
  saveModelConfigProfiles(db, [draft('a')])
  // The getters hand out copies, so these assignments must not reach the cached objects.
  Object.assign(getModelConfigProfiles(db)[0] ?? {}, { apiKey: '' })
  Object.assign(getModelConfig(db) ?? {}, { apiKey: '' })
  expect([getModelConfigProfile(db)?.apiKey, getModelConfig(db)?.apiKey]).toEqual(['key of a', 'key of a'])
})

test('one profile is added or replaced in its place', () => {
  saveModelConfigProfiles(db, [draft('a'), draft('b')])
  const [, before] = getModelConfigProfiles(db)
  // The `createdAt` of 1 is ignored: a replaced profile keeps its stored creation time.
  saveModelConfigProfile(db, draft('b', { apiKey: 'new', createdAt: 1 }))
  const added = saveModelConfigProfile(db, draft('c', { id: undefined }))

  expect(ids()).toEqual(['a', 'b', added.id])
  expect(getModelConfigProfile(db, 'b')).toMatchObject({ apiKey: 'new', createdAt: before?.createdAt })
  expect(getModelConfigProfile(db, 'gone')?.id).toBe('a')
})

test('profiles that are added at the same moment do not replace each other', () => {
  // With the clock held at 1000 all three would be `model-1000`. Each clash adds one, which gives
  // 1000, 1001 and 1002.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(1000)
  for (const modelId of ['a', 'b', 'c']) saveModelConfigProfile(db, draft(modelId, { id: undefined }))
  clock.mockRestore()
  expect(getModelConfigProfiles(db).map(({ modelId }) => modelId)).toEqual(['a', 'b', 'c'])
})

test('the active configuration is the default profile, else the single one, else that of the environment', () => {
  vi.stubEnv('AI_API_KEY', 'key-environment')
  vi.stubEnv('AI_BASE_URL', 'https://environment.test')
  // The model id is still missing, so the environment gives nothing, and this null is cached.
  expect(getModelConfig(db)).toBeNull()
  vi.stubEnv('AI_MODEL_ID', 'claude-sonnet-4-6')
  vi.stubEnv('AI_API_TYPE', 'anthropic-messages')
  // Nothing is stored yet. The call is needed because it clears the cached null, without which the
  // new variables would go unseen.
  deleteModelConfig(db)
  expect(getModelConfig(db)).toMatchObject({ providerType: 'anthropic', providerName: '自定义' })

  saveModelConfig(db, draft('a'))
  updateModelContextWindow(db, 1234)
  // `toEqual` treats an undefined field as absent, so this also proves that the profile's id is
  // stripped from the result.
  expect(getModelConfig(db)).toEqual({
    ...draft('a', { contextWindow: 1234, lastFetched: expect.any(Number) }),
    id: undefined,
  })
  // Deleting by SQL leaves the cache as it was, hence the explicit clearing. The single
  // configuration then answers, and its window of 1234 shows that the update reached both tables.
  db.exec('DELETE FROM model_config_profiles')
  clearModelConfigCache()
  expect(getModelConfig(db)).toMatchObject({ modelId: 'a', contextWindow: 1234 })
})

describe('the upgrades at start-up', () => {
  function addTab(id: string, modelConfig: unknown): void {
    saveTabConfig(db, createTabConfig(id))
    // Writes the tab's own configuration straight into its column, in the form that the upgrade
    // looks for.
    db.prepare('UPDATE agent_tabs SET model_config = ? WHERE id = ?').run(JSON.stringify(modelConfig), id)
  }
  const selections = () =>
    db
      .prepare('SELECT selected_model_config_id AS selected, model_config IS NULL AS moved FROM agent_tabs')
      .all()

  test('save the configuration of the environment as the first profile', () => {
    vi.stubEnv('AI_API_KEY', 'key')
    vi.stubEnv('AI_BASE_URL', 'https://environment.test')
    vi.stubEnv('AI_MODEL_ID', 'own-model')
    migrateLegacyModelConfigs(db)
    expect(getModelConfigProfiles(db)).toMatchObject([
      { id: 'default', providerType: 'custom', isDefault: true },
    ])
  })

  test('turn the models of tabs into profiles while there is room', () => {
    // Nine of ten places are taken, which leaves room for exactly one profile made from a tab.
    saveModelConfigProfiles(
      db,
      Array.from({ length: 9 }, (_, index) => draft(`m${index}`)),
    )
    // `known` equals the profile `m3` apart from the id, so its tab should select `m3` and not use
    // up the last place.
    const { id, ...known } = draft('m3')
    const { id: _, ...other } = draft('other')
    addTab('known', known)
    addTab('broken', { modelId: 'half' })
    addTab('new', other)
    addTab('same', other)
    // The different token limit keeps this from matching the profile made for `new`, and an
    // eleventh profile doesn't fit.
    addTab('no-room', { ...other, maxTokens: 5 })
    migrateLegacyModelConfigs(db)

    const made = expect.stringMatching(/^legacy-tab-new-\d+$/)
    expect(ids()).toEqual([...Array.from({ length: 9 }, (_, index) => `m${index}`), made])
    // A tab that was moved has a selection and no configuration of its own. The incomplete one and
    // the one without room keep theirs and select nothing.
    expect(selections()).toEqual([
      { selected: id, moved: 1 },
      { selected: null, moved: 0 },
      { selected: made, moved: 1 },
      { selected: made, moved: 1 },
      { selected: null, moved: 0 },
    ])
  })

  test('refresh the token limits once', () => {
    saveModelConfigProfiles(db, [draft('glm-5.1', { contextWindow: 5, maxTokens: 5 })])
    // The marker is already set in the new database, so the first call leaves the limits at 5.
    // Only after its removal are they replaced.
    refreshModelProfileTokenDefaults(db)
    expect(getModelConfig(db)).toMatchObject({ contextWindow: 5, maxTokens: 5 })

    db.exec("DELETE FROM workspace_settings WHERE key LIKE 'migration:%'")
    refreshModelProfileTokenDefaults(db)
    expect(getModelConfig(db)).toMatchObject({ contextWindow: 203000, maxTokens: 32768 })
  })
})

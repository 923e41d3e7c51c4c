/*
 * Image and video profile lists are saved, read back and changed through their two modules,
 * against a database opened for each test. Most cases put drafts in and compare what the getters
 * answer, so they cover what saving fills in and what reading normalizes. Others write rows by
 * SQL, to stand for data of older versions or of another process. Since the lists are also kept in
 * memory, several cases depend on when that memory is filled and when it is forgotten.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { Database } from '#main/database/database.ts'
import { saveTabConfig } from '#main/database/tab-config.ts'
import { IMAGE_GENERATION_PROVIDER_PRESETS } from '#shared/config/image-provider-presets.ts'
import { VIDEO_GENERATION_PROVIDER_PRESETS } from '#shared/config/video-provider-presets.ts'
import { createConfigDatabase, createTabConfig, failReadsOf } from '#test/support/config-store.ts'
import type { ToolConfigProfileDraft } from '#types/config.ts'
import * as images from './image-tool-config.ts'
import * as videos from './video-tool-config.ts'

let db: Database

beforeEach(() => {
  // Lists are remembered per Database object, so a new one for each test also starts with nothing
  // remembered.
  db = createConfigDatabase()
})

afterEach(() => db.close())

/**
 * The model doubles as the id. `fields` is spread last, so even an explicit undefined wins: `{ id:
 * undefined }` gives a draft without an id.
 */
function draft(model: string, fields: Partial<ToolConfigProfileDraft> = {}): ToolConfigProfileDraft {
  return {
    id: model,
    provider: 'korvane',
    model,
    apiUrl: 'https://own.test',
    apiKey: `key of ${model}`,
    ...fields,
  }
}

const imageIds = () => images.getImageToolConfigProfiles(db).map((profile) => profile.id)

describe('the list of profiles', () => {
  test('keeps ten, with the first flagged one as default', () => {
    // Position -1 matches no index, so none of the twelve drafts is flagged.
    const flagged = (position: number) =>
      Array.from({ length: 12 }, (_, index) => draft(`m${index}`, { isDefault: index === position }))
    // Only positions 0 to 9 survive the cut. A flag at 3 is kept, while one at 11 goes with its
    // draft and leaves m0.
    for (const [position, chosen] of [
      [-1, 'm0'],
      [3, 'm3'],
      // The default was cut off, so the first one serves.
      [11, 'm0'],
    ] as const) {
      images.saveImageToolConfigProfiles(db, flagged(position))
      expect(imageIds()).toHaveLength(10)
      // No profile is called 'gone', so the lookup falls back on the default and thereby shows
      // which one that is.
      expect(images.getImageToolConfigProfile(db, 'gone')?.id).toBe(chosen)
    }
  })

  test('fills what is missing', () => {
    // The blank name trims to nothing and the model steps in. The second draft has no model
    // either, so its name is built from the label and position 1 + 1. The position at the end of
    // the id keeps the two apart even when both are made in the same millisecond.
    images.saveImageToolConfigProfiles(db, [
      draft('painter', { id: undefined, provider: undefined, name: ' ' }),
      draft('', { id: undefined }),
    ])
    expect(images.getImageToolConfigProfiles(db)).toMatchObject([
      { id: expect.stringMatching(/^image-tool-\d+-0$/), provider: 'korvane', name: 'painter' },
      { id: expect.stringMatching(/^image-tool-\d+-1$/), name: '生图配置 2' },
    ])
  })

  test('survives bad lists and failed reads', () => {
    images.saveImageToolConfigProfiles(db, [draft('a'), draft('b')])
    // The text 'list' has a length of 4, so a check for length alone would let it through. The
    // cast gets the wrong types past the compiler.
    for (const bad of [[], undefined, 'list'] as never[]) {
      expect(() => images.saveImageToolConfigProfiles(db, bad)).toThrow('至少需要保留一个生图工具配置。')
      expect(() => videos.saveVideoToolConfigProfiles(db, bad)).toThrow('至少需要保留一个视频工具配置。')
    }
    // While the table can't be read, the getter answers with an empty list, but saving and
    // deleting must throw, because they would otherwise write a list built on nothing.
    const failure = failReadsOf(db, 'image_tool_config_profiles')
    expect(images.getMigratedImageToolConfigProfiles(db)).toEqual([])
    expect(() => images.saveImageToolConfigProfile(db, draft('c'))).toThrow('disk I/O error')
    expect(() => images.deleteImageToolConfigProfile(db, 'a')).toThrow('disk I/O error')
    failure.mockRestore()
    // A failed read isn't remembered, so both profiles are back as soon as the table can be read.
    expect(imageIds()).toEqual(['a', 'b'])
  })

  test('takes single profiles in and out', () => {
    images.saveImageToolConfigProfile(db, draft('a'))
    images.saveImageToolConfigProfile(db, draft('b', { isDefault: true }))
    // An id that is already listed is replaced, not added again: after b is deleted, a is the only
    // profile left.
    images.saveImageToolConfigProfile(db, draft('a', { apiKey: 'new' }))
    expect(images.getImageToolConfigProfile(db, 'a')?.apiKey).toBe('new')
    images.deleteImageToolConfigProfile(db, 'b')
    // The flag went with b, and the remaining profile becomes the default.
    expect(images.getImageToolConfigProfiles(db)).toMatchObject([{ id: 'a', isDefault: true }])
    expect(() => images.deleteImageToolConfigProfile(db, 'a')).toThrow('至少需要保留一个生图工具配置。')
  })
})

test('a tab uses the profile it chose, while that exists', () => {
  // The choice is stored in the tab's own row, and updating it would change nothing if that row
  // didn't exist.
  saveTabConfig(db, createTabConfig('tab-1'))
  videos.saveVideoToolConfigProfiles(db, [draft('a', { isDefault: true }), draft('b')])
  const effective = () => videos.getTabEffectiveVideoToolProfile(db, 'tab-1')?.id

  expect(effective()).toBe('a')
  videos.updateTabSelectedVideoToolConfigId(db, 'tab-1', 'b')
  expect(effective()).toBe('b')
  // The new list has no b, so the tab falls back to a, which serves although it carries no flag
  // this time.
  videos.saveVideoToolConfigProfiles(db, [draft('a')])
  expect(effective()).toBe('a')
})

test('image profiles of older versions get their present provider and model', () => {
  // The third draft needs an id of its own, as it would otherwise share 'gpt-image-2-ext' with the
  // second.
  images.saveImageToolConfigProfiles(db, [
    draft('a', { provider: 'korvane-gpt2', name: 'Mine' }),
    draft('gpt-image-2-ext'),
    draft('gpt-image-2-ext', { id: 'c', name: 'Mine' }),
  ])
  const preset = IMAGE_GENERATION_PROVIDER_PRESETS['korvane-gpt']
  // A replaced provider brings its preset's model and address, while the user's name and key stay.
  // A profile without a name is called after the new model, not the one it was saved with.
  expect(images.getImageToolConfigProfiles(db)).toMatchObject([
    {
      provider: 'korvane-gpt',
      model: preset.defaultModelId,
      apiUrl: preset.baseUrl,
      name: 'Mine',
      apiKey: 'key of a',
    },
    { model: 'gpt-image-2.5', name: 'gpt-image-2.5' },
    { model: 'gpt-image-2.5', name: 'Mine' },
  ])
})

test('video profiles follow the presets', () => {
  videos.saveVideoToolConfigProfiles(db, [
    draft('film', { provider: 'former-maker' }),
    draft('film', { id: 'grok', provider: 'korvane-grok' }),
    draft('film', { id: 'own', provider: 'korvane-seedance' }),
  ])
  // Only rows of older versions have no provider.
  db.exec("UPDATE video_tool_config_profiles SET provider = '' WHERE id = 'own'")
  // The SQL above goes past the remembered list, so that is dropped to make the next read come
  // from the table.
  videos.clearVideoToolConfigCache()
  const { model, apiUrl } = VIDEO_GENERATION_PROVIDER_PRESETS['korvane-seedance']
  // An unknown provider loses its model and address to the default preset, Grok loses only its
  // model. The row with the blank provider keeps both, because the default provider is filled in
  // before the endpoint is normalized.
  expect(videos.getVideoToolConfigProfiles(db)).toMatchObject([
    { provider: 'korvane-seedance', model, apiUrl, apiKey: 'key of film' },
    { provider: 'korvane-grok', model: 'grok-imagine-1.5-video', apiUrl: 'https://own.test' },
    { provider: 'korvane-seedance', model: 'film', apiUrl: 'https://own.test' },
  ])
})

test('the single image configuration of an older version begins the list, unless it is empty', () => {
  // Values go in by position: id, model, address, key and, last, the provider, a column that the
  // upgrades add. The id is always 1, so the second run replaces the first.
  const setLegacy = db.prepare('INSERT OR REPLACE INTO tool_config_image_generation VALUES (1, ?, ?, ?, ?)')
  // A provider alone doesn't count as a configuration.
  setLegacy.run('', '', '', 'gemini')
  expect(images.getMigratedImageToolConfigProfiles(db)).toEqual([])
  setLegacy.run('gpt-image-2-old', 'https://former.test', 'key', 'korvane-gpt2')
  // The empty answer above doesn't settle the matter: the old configuration is tried again as long
  // as the list is empty. The name keeps the old model's text although the model itself is
  // replaced.
  expect(images.getMigratedImageToolConfigProfiles(db)).toMatchObject([
    {
      id: 'default-image-tool',
      name: 'gpt-image-2-old',
      provider: 'korvane-gpt',
      model: 'gpt-image-2',
      apiUrl: IMAGE_GENERATION_PROVIDER_PRESETS['korvane-gpt'].baseUrl,
      apiKey: 'key',
    },
  ])
})

test('the configuration of an older version replaces no profiles that another process has saved since', () => {
  // This read leaves an empty list in memory, which the rows inserted next don't touch, just as if
  // another process had written them.
  expect(imageIds()).toEqual([])
  db.exec(`
    INSERT INTO tool_config_image_generation VALUES (1, 'old', 'https://former.test', 'key', 'gemini');
    INSERT INTO image_tool_config_profiles VALUES ('new', 'new', 'korvane', 'new', '', 'key', 1, 0, 1, 1);
  `)
  // The remembered list is empty, so the old configuration is considered, but the table is read
  // again inside the change and 'new' is found there. Nothing is written then.
  expect(images.getMigratedImageToolConfigProfiles(db)).toMatchObject([{ id: 'new' }])
})

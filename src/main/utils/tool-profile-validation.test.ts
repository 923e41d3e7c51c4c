/*
 * Checks the image and video validators together, since both hand their profiles to
 * `normalizeToolProfiles` and differ in the kind and in how a provider is chosen. The cases cover
 * trimming, the fallback provider, the wording of refusals and the upper limit.
 */
import { expect, test } from 'vitest'
import { VIDEO_GENERATION_PROVIDER_PRESETS } from '#shared/config/video-provider-presets.ts'
import { normalizeAndValidateImageToolProfiles } from './image-tool-config-validator.ts'
import type { RawToolProfile } from './tool-profile-validation.ts'
import { normalizeAndValidateVideoToolProfiles } from './video-tool-config-validator.ts'

/**
 * The spaces around the values are deliberate: they must be gone from the result.
 */
const endpoint = { model: ' gpt-image-2 ', apiUrl: ' https://api.example.com ', apiKey: ' key ' }

// A name of blanks falls back to the trimmed model, and a missing provider becomes `korvane`.
test('image profiles are trimmed and completed', () => {
  const profiles = [
    { ...endpoint, id: 'a', name: '  ' },
    { ...endpoint, name: ' 我的 ', provider: 'korvane-gpt' },
  ]
  expect(normalizeAndValidateImageToolProfiles(profiles)).toEqual({
    success: true,
    profiles: [
      {
        id: 'a',
        name: 'gpt-image-2',
        provider: 'korvane',
        model: 'gpt-image-2',
        apiUrl: 'https://api.example.com',
        apiKey: 'key',
        updatedAt: expect.any(Number),
      },
      expect.objectContaining({ name: '我的', provider: 'korvane-gpt' }),
    ],
  })
})

// `toString` is a name that plain objects inherit, so it shows that just the presets' own keys
// count as providers. Model and address are then replaced together, even where the profile had its
// own, while the key stays.
test('a video profile without a known provider takes all of the default one', () => {
  const { model, apiUrl } = VIDEO_GENERATION_PROVIDER_PRESETS['korvane-seedance']
  const grok = { provider: 'korvane-grok', model: 'own', apiUrl: 'https://own', apiKey: 'key' }
  const seedance = { provider: 'korvane-seedance', model, apiUrl }
  expect(
    normalizeAndValidateVideoToolProfiles([grok, { ...grok, provider: 'toString' }, endpoint]),
  ).toMatchObject({ success: true, profiles: [grok, { ...seedance, name: model }, seedance] })
})

// The label in a message is the name as given, untrimmed, which is why 「 我的」 keeps its space. The
// last case lacks an address too, but the default provider has already supplied one, so the key is
// what is missing; the label still shows the given model.
test.each<[typeof normalizeAndValidateImageToolProfiles, RawToolProfile[] | undefined, string]>([
  [normalizeAndValidateImageToolProfiles, [], '至少需要保留一个生图工具配置。'],
  [normalizeAndValidateVideoToolProfiles, undefined, '至少需要保留一个视频工具配置。'],
  [normalizeAndValidateImageToolProfiles, [{ model: ' ' }], '生图配置「 」模型名称不能为空。'],
  [normalizeAndValidateImageToolProfiles, [{}], '生图配置「未命名生图配置」模型名称不能为空。'],
  [
    normalizeAndValidateImageToolProfiles,
    [endpoint, { ...endpoint, name: ' 我的', apiUrl: ' ' }],
    '生图配置「 我的」API 地址不能为空。',
  ],
  [normalizeAndValidateVideoToolProfiles, [{ model: 'own' }], '视频配置「own」API Key 不能为空。'],
])('%o refuses %j', (validate, profiles, error) => {
  expect(validate(profiles as RawToolProfile[])).toEqual({ success: false, error })
})

// The eleventh profile is empty and would be refused if it were looked at. Success shows that the
// list is cut before the checks.
test('profiles beyond the tenth are left out unseen', () => {
  const result = normalizeAndValidateImageToolProfiles([...Array(10).fill(endpoint), {}])
  expect(result.success && result.profiles).toHaveLength(10)
})

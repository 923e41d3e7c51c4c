/*
 * Checks that model profiles get their missing limits filled in, and that a list which cannot be
 * used comes back as a failure instead of an exception.
 */
import { expect, test } from 'vitest'
import type { ModelConfigProfileDraft } from '#types/config.ts'
import { normalizeAndValidateModelProfiles } from './model-config-validator.ts'

/**
 * A complete profile with a model id that the catalogue doesn't know; each test changes only the
 * fields it is about.
 */
function draft(fields: Partial<ModelConfigProfileDraft>): ModelConfigProfileDraft {
  return {
    providerType: 'custom',
    providerId: 'custom',
    providerName: '自定义',
    baseUrl: 'https://api.example.com/v1',
    modelId: 'mystery',
    apiKey: 'key',
    ...fields,
  }
}

test('missing limits come from the model, given ones stay', () => {
  // A limit of 0 counts as missing. For the unknown model, the given window of 8192 leads to half
  // of it, 4096, as the output limit.
  const drafts = [
    draft({ modelId: 'deepseek-v4-pro', contextWindow: 0 }),
    draft({ contextWindow: 8192 }),
    draft({ contextWindow: 10, maxTokens: 5, lastFetched: 1, id: 'kept' }),
  ]
  const before = Date.now()
  const result = normalizeAndValidateModelProfiles(drafts)
  expect(result).toMatchObject({
    success: true,
    profiles: [
      { contextWindow: 500_000, maxTokens: 64_000 },
      { contextWindow: 8192, maxTokens: 4096 },
      { contextWindow: 10, maxTokens: 5, id: 'kept', providerName: '自定义' },
    ],
  })
  // The given `lastFetched` of 1 is replaced by the time of the call.
  expect(result.success && result.profiles[2]?.lastFetched).toBeGreaterThanOrEqual(before)
})

test('what cannot be saved is refused, what is too much is left out', () => {
  // The cast gets a value past the type check that callers could still pass at run time.
  const noList = undefined as unknown as ModelConfigProfileDraft[]
  for (const drafts of [[], noList]) {
    expect(normalizeAndValidateModelProfiles(drafts)).toEqual({
      success: false,
      error: '至少需要保留一个模型配置。',
    })
  }
  const unnamed = draft({ modelId: undefined })
  expect(normalizeAndValidateModelProfiles([unnamed])).toMatchObject({ success: false })

  // The unnamed profile comes eleventh and is cut off before the ids are checked, so it doesn't
  // make the list fail.
  const result = normalizeAndValidateModelProfiles([...Array(10).fill(draft({})), unnamed])
  expect(result.success && result.profiles).toHaveLength(10)
})

import type { Language } from '#renderer/text/language.ts'
import { PROVIDER_PRESETS, type ProviderKey } from '#shared/config/provider-presets.ts'
import type { ModelConfig, ModelConfigProfile } from '#types/config.ts'

/** The providers that the settings offer, in their order. */
export const MODEL_PROVIDER_ORDER = [
  'korvane',
  'korvane-openai',
  'korvane-gemini',
  'korvane-spacex',
  'anthropic',
  'custom',
] as const satisfies ProviderKey[]

export type ModelProviderType = (typeof MODEL_PROVIDER_ORDER)[number]

export const MODEL_PROVIDER_LABELS: Record<ModelProviderType, Record<Language, string>> = {
  korvane: { zh: 'Korvane(DeepSeek)', en: 'Korvane (DeepSeek)' },
  'korvane-openai': { zh: 'Korvane（OpenAI）', en: 'Korvane (OpenAI)' },
  'korvane-gemini': { zh: 'Korvane（Gemini）', en: 'Korvane (Gemini)' },
  'korvane-spacex': { zh: 'Korvane（SpaceX AI）', en: 'Korvane (SpaceX AI)' },
  anthropic: { zh: 'Korvane（Anthropic）', en: 'Korvane (Anthropic)' },
  custom: { zh: '自定义', en: 'Custom' },
}

/** What is suggested; every other id can be typed. */
export const MODEL_ID_OPTIONS: Record<ModelProviderType, readonly string[]> = {
  korvane: ['deepseek-flash', 'deepseek-v4-pro'],
  'korvane-openai': [
    'gpt-6.1-sol',
    'gpt-6-sol',
    'gpt-6-luna',
    'gpt-6-astra',
    'gpt-5.6-luna',
    'gpt-5.6-sol',
    'gpt-5.6-terra',
    'gpt-5.5',
  ],
  'korvane-gemini': ['gemini-3.8-flash', 'gemini-3.7-flash'],
  'korvane-spacex': ['grok-4.7', 'grok-4.6'],
  anthropic: [
    'claude-opus-5-5',
    'claude-opus-5',
    'claude-opus-4-8',
    'claude-opus-4-7',
    'claude-sonnet-5-5',
    'claude-sonnet-5',
    'claude-sonnet-4-6',
    'claude-haiku-5-5',
    'claude-haiku-4-5-20251001',
    'claude-fable-5-1',
    'claude-fable-5',
  ],
  custom: [],
}

/** Profiles of other providers, such as those of a first start, are edited as custom ones. */
export function getProviderType({ providerType }: Pick<ModelConfig, 'providerType'>): ModelProviderType {
  return MODEL_PROVIDER_ORDER.find((type) => type === providerType) ?? 'custom'
}

export function getProfileTitle({ id, modelId }: ModelConfigProfile): string {
  return modelId || id
}

/** A stored profile as the page edits it: everything empty is filled from its provider's preset. */
export function normalizeModelProfile(
  profile: ModelConfig & Partial<ModelConfigProfile>,
  index: number,
): ModelConfigProfile {
  const providerType = getProviderType(profile)
  const preset = PROVIDER_PRESETS[providerType]
  const modelId = profile.modelId || preset.defaultModelId
  return {
    createdAt: Date.now(),
    updatedAt: Date.now(),
    ...profile,
    id: profile.id || createProfileId(index),
    name: modelId,
    providerType,
    providerId: profile.providerId || providerType,
    providerName: profile.providerName || MODEL_PROVIDER_LABELS[providerType].zh,
    apiType: profile.apiType || preset.apiType,
    modelId,
    baseUrl: profile.baseUrl || preset.baseUrl,
    apiKey: profile.apiKey || '',
    isDefault: !!profile.isDefault,
    sortOrder: index,
  }
}

export function createDefaultModelProfile(index: number): ModelConfigProfile {
  const now = Date.now()
  return {
    id: createProfileId(index),
    ...describeProvider('korvane'),
    apiKey: '',
    isDefault: index === 0,
    sortOrder: index,
    createdAt: now,
    updatedAt: now,
  }
}

/** Keeps all but the model, which is what the copy is made for. */
export function copyModelProfile(profile: ModelConfigProfile, index: number): ModelConfigProfile {
  const now = Date.now()
  return {
    ...profile,
    id: `${createProfileId(index)}-copy`,
    name: '',
    modelId: '',
    isDefault: false,
    sortOrder: index,
    createdAt: now,
    updatedAt: now,
  }
}

/** The fields that change with the provider. Limits that its preset lacks are cleared. */
export function describeProvider(
  providerType: ModelProviderType,
): Omit<ModelConfig, 'apiKey'> & { name: string } {
  const { baseUrl, defaultModelId, apiType, contextWindow, maxTokens } = PROVIDER_PRESETS[providerType]
  return {
    name: defaultModelId,
    providerType,
    providerId: providerType,
    providerName: MODEL_PROVIDER_LABELS[providerType].zh,
    baseUrl,
    modelId: defaultModelId,
    apiType,
    contextWindow,
    maxTokens,
  }
}

/** The first profile is the default when no other is. */
export function withDefaultProfile(profiles: ModelConfigProfile[]): ModelConfigProfile[] {
  if (profiles.some(({ isDefault }) => isDefault)) return profiles
  return profiles.map((profile, index) => ({ ...profile, isDefault: index === 0 }))
}

function createProfileId(index: number): string {
  return `model-${Date.now()}-${index}`
}

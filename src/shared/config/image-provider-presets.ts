import type { DoubaoApiType, ImageProviderPreset } from '#types/provider-preset.ts'
import {
  KORVANE_GATEWAY_ORIGIN,
  KORVANE_IMAGE_GATEWAY_ORIGIN,
  VOLCENGINE_ARK_HOST,
  VOLCENGINE_ARK_ORIGIN,
} from './endpoints.ts'

export const SEEDREAM_API_TYPE_PRESETS: Readonly<Record<DoubaoApiType, Readonly<ImageProviderPreset>>> = {
  korvane: {
    name: 'Doubao(KV)',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/tool/seedream`,
    defaultModelId: 'doubao-seedream-5-0-lite',
    modelIds: ['doubao-seedream-5-0-lite', 'doubao-seedream-5-0-pro'],
  },
  volcengine: {
    name: 'Doubao(VA)',
    baseUrl: `${VOLCENGINE_ARK_ORIGIN}/api/v3`,
    defaultModelId: 'doubao-seedream-5-0-260128',
    modelIds: ['doubao-seedream-5-0-260128'],
  },
}

export type ImageProviderKey = 'korvane' | 'korvane-gpt' | 'korvane-gpt-vip' | 'korvane-seedream'

export const IMAGE_GENERATION_PROVIDER_PRESETS: Readonly<
  Record<ImageProviderKey, Readonly<ImageProviderPreset>>
> = {
  korvane: {
    name: 'Korvane（Nano Banana 2）',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/tool/gemini`,
    defaultModelId: 'gemini-3.1-flash-image-preview',
    modelIds: ['gemini-3.1-flash-image-preview', 'gemini-3-pro-image-preview'],
  },
  'korvane-gpt': {
    name: 'Korvane（GPT Image 2 / 2.5）',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/tool/gpt`,
    defaultModelId: 'gpt-image-2',
    modelIds: ['gpt-image-2', 'gpt-image-2.5'],
  },
  'korvane-gpt-vip': {
    name: 'Korvane（GPT Image 2 VIP）',
    baseUrl: KORVANE_IMAGE_GATEWAY_ORIGIN,
    defaultModelId: 'gpt-image-2',
    modelIds: ['gpt-image-2'],
  },
  'korvane-seedream': { ...SEEDREAM_API_TYPE_PRESETS.korvane, name: 'Korvane（Seedream）' },
}

/** Profiles don't store their protocol, so that those saved before it could be chosen keep working. */
export function resolveSeedreamApiType(apiUrl: string | undefined, model: string | undefined): DoubaoApiType {
  const { volcengine } = SEEDREAM_API_TYPE_PRESETS
  return apiUrl?.includes(VOLCENGINE_ARK_HOST) || model === volcengine.defaultModelId
    ? 'volcengine'
    : 'korvane'
}

import type { DoubaoApiType, VideoProviderPreset } from '#types/provider-preset.ts'
import { KORVANE_GATEWAY_ORIGIN, VOLCENGINE_ARK_HOST, VOLCENGINE_ARK_ORIGIN } from './endpoints.ts'

export const SEEDANCE_API_TYPE_PRESETS: Readonly<Record<DoubaoApiType, Readonly<VideoProviderPreset>>> = {
  korvane: {
    name: 'Doubao(KV)',
    model: 'doubao-seedance-2.0-fast',
    apiUrl: `${KORVANE_GATEWAY_ORIGIN}/tool/seedance`,
  },
  volcengine: {
    name: 'Doubao(VA)',
    model: 'doubao-seedance-2-0-fast-260128',
    apiUrl: `${VOLCENGINE_ARK_ORIGIN}/api/v3`,
  },
}

const SEEDANCE_2_5_MODEL = 'seedance-2.5'

/** The SeeDance models of the hosted gateway, the default first. */
export const SEEDANCE_KORVANE_MODEL_OPTIONS: readonly string[] = [
  SEEDANCE_API_TYPE_PRESETS.korvane.model,
  'seedance-2.0-mini',
  SEEDANCE_2_5_MODEL,
]

/** The name that profiles store and the page shows. */
export const GROK_VIDEO_MODEL = 'grok-imagine-1.5-video'
/** The name that the video interface knows. */
export const GROK_VIDEO_API_MODEL = 'grok-imagine-1.5-video-ext'

export type VideoProviderKey = 'korvane-seedance' | 'korvane-grok'

export const VIDEO_GENERATION_PROVIDER_PRESETS: Readonly<
  Record<VideoProviderKey, Readonly<VideoProviderPreset>>
> = {
  'korvane-seedance': { ...SEEDANCE_API_TYPE_PRESETS.korvane, name: 'Korvane（SeeDance）' },
  'korvane-grok': {
    name: 'Korvane（Grok Imagine 1.5）',
    model: GROK_VIDEO_MODEL,
    apiUrl: `${KORVANE_GATEWAY_ORIGIN}/tool/grok`,
  },
}

/** Profiles don't store their protocol, so that those saved before it could be chosen keep working. */
export function resolveSeedanceApiType(apiUrl: string | undefined, model: string | undefined): DoubaoApiType {
  const { volcengine } = SEEDANCE_API_TYPE_PRESETS
  return apiUrl?.includes(VOLCENGINE_ARK_HOST) || model === volcengine.model ? 'volcengine' : 'korvane'
}

/** SeeDance 2.5 has limits of its own for reference media, durations and resolution. */
export function isSeedance25Model(model: string | undefined): boolean {
  return model?.trim().toLowerCase() === SEEDANCE_2_5_MODEL
}

import { IMAGE_GENERATION_PROVIDER_PRESETS } from './image-provider-presets.ts'
import { PROVIDER_PRESETS } from './provider-presets.ts'
import { VIDEO_GENERATION_PROVIDER_PRESETS } from './video-provider-presets.ts'

export const DEFAULT_MODEL_CONFIG = {
  providerType: 'qwen',
  providerId: 'qwen',
  providerName: PROVIDER_PRESETS.qwen.name,
  baseUrl: PROVIDER_PRESETS.qwen.baseUrl,
  modelId: PROVIDER_PRESETS.qwen.defaultModelId,
  apiType: PROVIDER_PRESETS.qwen.apiType,
  apiKey: '',
} as const

export const DEFAULT_IMAGE_GENERATION_CONFIG = {
  provider: 'korvane',
  model: IMAGE_GENERATION_PROVIDER_PRESETS.korvane.defaultModelId,
  apiUrl: IMAGE_GENERATION_PROVIDER_PRESETS.korvane.baseUrl,
  apiKey: '',
} as const

export const DEFAULT_VIDEO_GENERATION_CONFIG = {
  provider: 'korvane-seedance',
  model: VIDEO_GENERATION_PROVIDER_PRESETS['korvane-seedance'].model,
  apiUrl: VIDEO_GENERATION_PROVIDER_PRESETS['korvane-seedance'].apiUrl,
  apiKey: '',
} as const

/** The key of the web search interface. */
export const DEFAULT_WEB_SEARCH_CONFIG = { apiKey: '' } as const

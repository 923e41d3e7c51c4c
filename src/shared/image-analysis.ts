import type { ModelConfig } from '#types/config.ts'
import { isUrlOnDomain, KORVANE_DOMAIN } from './config/endpoints.ts'
import { PROVIDER_PRESETS } from './config/provider-presets.ts'

/** Models of the native modes look at images themselves. */
export type NativeImageAnalysisMode = 'anthropic' | 'gpt' | 'gemini' | 'grok' | 'deepseek'
export type MediaAnalysisMode = NativeImageAnalysisMode | 'domestic'

/** The model makes its first line one of these, so that a made-up description can be told from a real one. */
export const IMAGE_RECEIVED_MARKER = 'IMAGE_RECEIVED'
export const IMAGE_NOT_RECEIVED_MARKER = 'IMAGE_NOT_RECEIVED'

/** Tried once when an image didn't reach the profile's own model. */
export const KORVANE_IMAGE_FALLBACK_MODEL = 'deepseek-flash'
export const KORVANE_IMAGE_FALLBACK_BASE_URL = PROVIDER_PRESETS.korvane.baseUrl

/** OpenRouter's keys begin with it. */
export const KORVANE_DOMESTIC_MEDIA_KEY_PREFIX = 'sk-or-'

export const IMAGE_ANALYSIS_OUTPUT_CONTRACT = [
  '【输出格式要求】请严格按以下格式回答：',
  '1. 第一行必须是 IMAGE_RECEIVED 或 IMAGE_NOT_RECEIVED 二选一，不要输出其他内容。',
  '2. 如果你确实收到了并看到了这张图片，第一行输出 IMAGE_RECEIVED，然后在下一行开始详细描述图片内容。',
  '3. 如果你没有收到这张图片（图片未送达、为空、无法加载或损坏），第一行只输出 IMAGE_NOT_RECEIVED，不要猜测、不要描述、不要编造任何图片内容。',
  '4. 标记行之后不要再出现这两个标记。',
].join('\n')

const DEFAULT_IMAGE_PROMPT = '请详细描述这个文件的内容'

/** A longer answer is a description, whatever it says about images in passing. */
const MAX_REFUSAL_LENGTH = 400

export const IMAGE_UNRECOGNIZED_PATTERNS: readonly RegExp[] = [
  /(?:没|未|不|无法|无)能?(?:看到|看见|瞧见)[^。！？\n]{0,12}(?:图片|图像|画面)/,
  /没有[^。！？\n]{0,8}(?:收到|看到|检测到|识别到|获取到)[^。！？\n]{0,8}(?:图片|图像|画面|文件)/,
  /未[^。！？\n]{0,8}(?:收到|看到|检测到|识别到|获取到)[^。！？\n]{0,8}(?:图片|图像|画面|文件)/,
  /无法[^。！？\n]{0,6}(?:查看|看到|识别|读取|解析|显示)[^。！？\n]{0,8}(?:图片|图像|画面)/,
  /(?:图片|图像|画面)[^。！？\n]{0,6}(?:未能?(?:显示|传递|加载|送达)|加载失败|传递失败|显示失败)/,
  /(?:请|需要|麻烦)[^。！？\n]{0,20}(?:上传|发送|提供|附上)[^。！？\n]{0,20}(?:图片|图像|画面)/,
  /(?:no|couldn't|could\s+not|can't|cannot|unable\s+to)\s+(?:see|view|access|detect|read)\s+(?:the|any|your)?\s*image/i,
  /no\s+image\s+(?:was\s+)?(?:attached|provided|received|visible|available)/i,
  /image\s+(?:is\s+)?(?:not\s+(?:visible|available|received|attached|shown)|was\s+not\s+received|failed)/i,
  /please\s+(?:re-?)?(?:upload|send|provide|attach)\s+(?:the\s+)?(?:image|picture|photo)/i,
  /i\s+(?:can't|cant|cannot|am\s+unable\s+to|do\s+not)\s+see\s+(?:(?:the|any)\s+)?(?:image|picture|photo)/i,
]

const IMAGE_TRANSPORT_ERROR_PATTERNS: readonly RegExp[] = [
  /invalid image/i,
  /requires base64/i,
  /image\s+(?:source|url)\s+(?:is\s+)?(?:not\s+supported|unsupported|invalid)/i,
  /unsupported image/i,
  /failed to (?:load|fetch|download) (?:the )?image/i,
  /image (?:url )?fetch failed/i,
]

/** Nothing when the profile's model can't be trusted to see images. */
export function resolveMediaAnalysisMode(
  config: Partial<Pick<ModelConfig, 'modelId' | 'apiKey'>> | undefined,
): MediaAnalysisMode | undefined {
  const modelId = config?.modelId?.trim().toLowerCase() ?? ''
  if (modelId.includes('claude')) return 'anthropic'
  if (modelId.includes('gpt')) return 'gpt'
  if (modelId.includes('gemini')) return 'gemini'
  if (modelId.includes('grok')) return 'grok'
  // Its reasoning models take text only.
  if (modelId.includes('deepseek') && !modelId.includes('reasoner')) return 'deepseek'
  return config?.apiKey?.trim().startsWith(KORVANE_DOMESTIC_MEDIA_KEY_PREFIX) ? 'domestic' : undefined
}

export function isNativeImageAnalysisMode(
  mode: MediaAnalysisMode | undefined,
): mode is NativeImageAnalysisMode {
  return mode !== undefined && mode !== 'domestic'
}

export function isKorvaneOwnedBaseUrl(baseUrl: string): boolean {
  return isUrlOnDomain(baseUrl, KORVANE_DOMAIN)
}

export function buildImageAnalysisPrompt(userPrompt: string): string {
  return `${userPrompt.trim() || DEFAULT_IMAGE_PROMPT}\n\n${IMAGE_ANALYSIS_OUTPUT_CONTRACT}`
}

/** Whether the answer says that no image arrived. */
export function isImageUnrecognizedResponse(content: string | undefined): boolean {
  const text = content?.trim() ?? ''
  if (text.includes(IMAGE_NOT_RECEIVED_MARKER)) return true
  if (text.includes(IMAGE_RECEIVED_MARKER) || text.length > MAX_REFUSAL_LENGTH) return false
  return IMAGE_UNRECOGNIZED_PATTERNS.some((pattern) => pattern.test(text))
}

/** Whether a request failed because its image couldn't be delivered. */
export function isImageTransportError(message: string): boolean {
  return IMAGE_TRANSPORT_ERROR_PATTERNS.some((pattern) => pattern.test(message))
}

export function stripImageAnalysisMarkers(content: string | undefined): string {
  const markers = [IMAGE_RECEIVED_MARKER, IMAGE_NOT_RECEIVED_MARKER]
  const lines = (content ?? '').split('\n').filter((line) => !markers.includes(line.trim()))
  return lines.join('\n').trim()
}

export function isNamedVisionModel(modelId: string, name: string): boolean {
  return modelId.toLowerCase().includes(name)
}

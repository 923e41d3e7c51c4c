/** The wire formats that chat models speak. */
export type ModelApiType =
  'openai-completions' | 'openai-responses' | 'anthropic-messages' | 'google-generative-ai'

/** What a chat-model profile starts from when its provider is picked. */
export interface ProviderPreset {
  name: string
  baseUrl: string
  defaultModelId: string
  apiType: ModelApiType
  /** Tokens. Presets without limits take them from the model catalogue. */
  contextWindow?: number
  maxTokens?: number
}

export interface ImageProviderPreset {
  name: string
  baseUrl: string
  defaultModelId: string
  modelIds: readonly string[]
}

export interface VideoProviderPreset {
  name: string
  model: string
  apiUrl: string
}

/** Who serves a Seedream or SeeDance model, and so which protocol a request to it speaks. */
export type DoubaoApiType = 'korvane' | 'volcengine'

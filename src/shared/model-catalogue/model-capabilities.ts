/*
 * Decides whether a request may carry images and turns the answer into a list of input kinds. Over
 * chat completions the model facts decide, over other formats the format alone.
 */
import { findModelFact } from './model-facts.ts'

export interface ModelInputParams {
  apiType?: string
  modelId?: string
  providerType?: string
  baseUrl?: string
}

const IMAGE_API_TYPES = ['google-generative-ai', 'anthropic-messages', 'openai-responses']

/** Over chat completions, images depend on the model. */
export function supportsImageInput({
  apiType = '',
  modelId = '',
  providerType = '',
  baseUrl = '',
}: ModelInputParams): boolean {
  if (apiType.toLowerCase() !== 'openai-completions') return IMAGE_API_TYPES.includes(apiType.toLowerCase())
  const images = findModelFact(modelId, 'images')
  // Only a fact bound to one route is an object. An unknown model gives undefined and so false.
  if (typeof images !== 'object') return images === 'everywhere'
  return images.providerType === providerType.toLowerCase() || baseUrl.toLowerCase().includes(images.path)
}

export function getModelInputCapabilities(params: ModelInputParams): ('text' | 'image')[] {
  return supportsImageInput(params) ? ['text', 'image'] : ['text']
}

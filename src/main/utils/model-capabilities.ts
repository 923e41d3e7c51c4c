/**
 * Decides whether a model may be sent images besides text. The API type is looked at first: some
 * types take images for every model, and only chat completions go on to the rules, where the model
 * id and sometimes the route decide. All fields are optional, and what is missing counts as no
 * match.
 */
export interface ModelInputParams {
  apiType?: string
  modelId?: string
  providerType?: string
  baseUrl?: string
}

interface ImageInputRule {
  /** The hosted route that takes images for these models; without one, every endpoint does. */
  route?: { providerType: string; path: string }
  /**
   * Tested against the id in lower case, so a capital letter in a pattern would never match.
   */
  modelId: RegExp
}

const IMAGE_API_TYPES = ['google-generative-ai', 'anthropic-messages', 'openai-responses']

/** For chat completions, where images depend on the model. */
const IMAGE_INPUT_RULES: readonly ImageInputRule[] = [
  { route: { providerType: 'korvane-gemini', path: '/gemini/' }, modelId: /^gemini(?:[-.]|$)/ },
  { route: { providerType: 'korvane-spacex', path: '/spacex/' }, modelId: /^grok(?:[-.]|$)/ },
  { route: { providerType: 'korvane', path: '/deepseek/' }, modelId: /^(?!.*reasoner).*deepseek/ },
  { modelId: /^(?:gpt-4o|gpt-4\.1|gpt-5|o1|o3|o4)(?:[-.]|$)/ },
  { modelId: /vision|vl|omni|multimodal/ },
]

export function supportsImageInput(params: ModelInputParams): boolean {
  const apiType = params.apiType?.toLowerCase() ?? ''
  // A missing API type becomes an empty text, which is not in the list: text only.
  if (apiType !== 'openai-completions') return IMAGE_API_TYPES.includes(apiType)

  const modelId = params.modelId?.toLowerCase() ?? ''
  const providerType = params.providerType?.toLowerCase()
  const baseUrl = params.baseUrl?.toLowerCase()
  // One matching rule is enough. `grok-4` needs its provider type or `/spacex/` in the base URL,
  // while `gpt-4o-mini` passes on any endpoint.
  return IMAGE_INPUT_RULES.some(
    (rule) =>
      (!rule.route || rule.route.providerType === providerType || baseUrl?.includes(rule.route.path)) &&
      rule.modelId.test(modelId),
  )
}

export function getModelInputCapabilities(params: ModelInputParams): ('text' | 'image')[] {
  return supportsImageInput(params) ? ['text', 'image'] : ['text']
}

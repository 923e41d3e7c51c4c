/** What the system knows of models by their ids alone. */
export interface ModelFacts {
  /** In tokens, like the next. */
  contextWindow: number
  /** The longest answer. */
  maxTokens: number
  /** Takes images over chat completions: everywhere, or only on one route of the hosted gateway. */
  images: 'everywhere' | HostedRoute
  /** Thinks by an effort level and refuses a budget of tokens. */
  adaptiveThinking: true
  /** What makes Google's models think the least; the newer ones can't stop altogether. */
  leastThinking: { thinkingLevel: string } | { thinkingBudget: number }
  /** Refuses every request to think. */
  neverThinks: true
  /** Understands the field `reasoning` of the responses format. */
  reasoningField: true
  /** Brings instructions of its own to the responses format unless a request replaces them. */
  makersInstructions: true
  /** Refuses any temperature but its own. */
  fixedTemperature: true
  /** Chat completions call its output limit `max_completion_tokens`. */
  completionLimit: true
  /** The model that one-shot calls ask in its place. */
  oneShotModelId: string
}

export interface HostedRoute {
  providerType: string
  path: string
}

/** A fact is told by the first row that matches the id and holds it, so exceptions stand before their family. */
const MODEL_FACTS: readonly (readonly [modelId: RegExp, facts: Partial<ModelFacts>])[] = [
  [/vision|vl|omni|multimodal/, { images: 'everywhere' }],

  [/^claude-opus-/, { oneShotModelId: 'claude-sonnet-5' }],
  [/^claude-(?:opus-4-[678]|sonnet-4-6|(?:opus|sonnet)-5(?:-[56])?)$/, { adaptiveThinking: true }],
  [/^claude-(?:haiku-5-5|fable-5(?:-[12])?)$/, { adaptiveThinking: true }],
  [/claude-(?:opus-4[-.][78]|(?:opus|sonnet|haiku|fable)-5)/, { fixedTemperature: true }],
  [/claude-opus-4(?![-.][5-9])/, { maxTokens: 32_000 }],
  [/claude-(?:opus|sonnet|haiku)-4(?![-.][6-9])/, { maxTokens: 64_000 }],
  [/^(?=.*claude).*(?:claude|sonnet|opus)-[45]/, { maxTokens: 128_000 }],
  [/claude-3[-.][57]/, { maxTokens: 8192 }],
  [/claude/, { contextWindow: 200_000, maxTokens: 128_000 }],

  [/^grok(?:[-.]|$)/, { images: { providerType: 'korvane-spacex', path: '/spacex/' } }],
  [/grok-4\.3/, { maxTokens: 30_000 }],
  [/grok/, { contextWindow: 300_000, maxTokens: 128_000 }],

  [/^(?:gpt-5\.5|gpt-5\.6-sol|gpt-6-astra)$/, { oneShotModelId: 'gpt-5.6-terra' }],
  [/^(?:gpt-4o|gpt-4\.1|gpt-5|o1|o3|o4)(?:[-.]|$)/, { images: 'everywhere' }],
  [/(?:^|\/)(?:gpt-[5-9]|o\d)/, { fixedTemperature: true, completionLimit: true }],
  [/(?:^|\/)gpt-[34]/, { neverThinks: true }],
  [/^gpt(?:-|$)/, { makersInstructions: true }],
  [/\bo[13]\b|o[13]-/, { maxTokens: 100_000 }],
  [/gpt-[56]/, { contextWindow: 300_000, maxTokens: 128_000 }],
  [/gpt-4o/, { maxTokens: 16_384 }],
  [/gpt-4/, { maxTokens: 4096 }],
  [/gpt/, { contextWindow: 128_000, reasoningField: true }],

  [/^gemini(?:[-.]|$)/, { images: { providerType: 'korvane-gemini', path: '/gemini/' } }],
  [/gemini-3/, { maxTokens: 65_536, leastThinking: { thinkingLevel: 'low' } }],
  [/gemini-2\.5.*pro/, { leastThinking: { thinkingBudget: 128 } }],
  [/gemini-2\.5/, { leastThinking: { thinkingBudget: 0 } }],
  [/gemini-2/, { maxTokens: 65_536 }],
  [/gemini/, { maxTokens: 8192 }],

  [/^(?!.*reasoner).*deepseek/, { images: { providerType: 'korvane', path: '/deepseek/' } }],
  [/deepseek-flash|deepseek-v4/, { contextWindow: 500_000, maxTokens: 64_000 }],
  [/deepseek/, { contextWindow: 164_000, maxTokens: 8192 }],

  [/qwen3\.5-(?:plus|flash)|qwen-long/, { contextWindow: 500_000 }],
  [/qwen3\.6-flash/, { contextWindow: 250_000 }],
  [/qwen3-coder/, { contextWindow: 262_000 }],
  [/qwen/, { contextWindow: 256_000, maxTokens: 32_768 }],
  [/minimax|abab/, { contextWindow: 205_000, maxTokens: 32_768 }],
  [/glm/, { contextWindow: 203_000, maxTokens: 32_768 }],
  [/kimi|moonshot/, { contextWindow: 262_000, maxTokens: 32_768 }],
  // Distilled models name two families: the window is the other one's.
  [/gemini/, { contextWindow: 500_000 }],
  [/mimo-v2-pro/, { contextWindow: 500_000 }],
  [/mimo/, { contextWindow: 262_000, maxTokens: 128_000 }],
  [/step/, { contextWindow: 262_000, maxTokens: 32_768 }],
  [/hy3/, { contextWindow: 500_000 }],
  [/hy3|hunyuan/, { maxTokens: 32_768 }],
]

export function findModelFact<Name extends keyof ModelFacts>(
  modelId: string,
  name: Name,
): ModelFacts[Name] | undefined {
  const id = modelId.trim().toLowerCase()
  return MODEL_FACTS.find(([pattern, facts]) => name in facts && pattern.test(id))?.[1][name]
}

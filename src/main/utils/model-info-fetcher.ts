type LimitRule = readonly [modelId: RegExp, tokens: number]

// The first rule that matches counts, so a model stands before the family whose name its own contains.

const CONTEXT_WINDOWS: readonly LimitRule[] = [
  [/claude/, 200_000],
  [/grok/, 300_000],
  [/gpt-[56]/, 300_000],
  [/gpt/, 128_000],
  [/deepseek-flash|deepseek-v4/, 500_000],
  [/deepseek/, 164_000],
  [/qwen3\.5-plus|qwen-long/, 500_000],
  [/qwen3\.5-flash/, 500_000],
  [/qwen3\.6-plus/, 256_000],
  [/qwen3\.6-flash/, 250_000],
  [/qwen3-coder/, 262_000],
  [/qwen/, 256_000],
  [/minimax|abab/, 205_000],
  [/glm/, 203_000],
  [/kimi|moonshot/, 262_000],
  [/gemini/, 500_000],
  [/mimo-v2-pro/, 500_000],
  [/mimo/, 262_000],
  [/step/, 262_000],
  [/hy3/, 500_000],
]

const OUTPUT_LIMITS: readonly LimitRule[] = [
  [/^(?=.*claude).*(?:claude|sonnet|opus)-[45]/, 128_000],
  [/claude-3[-.][57]/, 8192],
  [/claude/, 128_000],
  [/grok/, 128_000],
  [/\bo[13]\b|o[13]-/, 100_000],
  [/gpt-[56]/, 128_000],
  [/gpt-4o/, 16_384],
  [/gpt-4/, 4096],
  [/gemini-3/, 128_000],
  [/gemini-2/, 65_536],
  [/gemini/, 8192],
  [/deepseek-flash|deepseek-v4/, 64_000],
  [/deepseek/, 8192],
  [/qwen|glm|kimi|moonshot|minimax|abab|step/, 32_768],
  [/mimo/, 128_000],
  [/hy3|hunyuan/, 32_768],
]

const UNKNOWN_MODEL_CONTEXT_WINDOW = 160_000
const UNKNOWN_MODEL_OUTPUT_LIMIT = 16_000
const MAX_UNKNOWN_MODEL_OUTPUT_LIMIT = 32_000

/** The context window in tokens. */
export function getContextWindowFromModelId(modelId: string): number {
  return findLimit(CONTEXT_WINDOWS, modelId) ?? UNKNOWN_MODEL_CONTEXT_WINDOW
}

/** How many tokens one answer may have. The context window counts only for models that aren't known. */
export function getMaxTokensFromModelId(modelId: string, contextWindow?: number): number {
  const limit = findLimit(OUTPUT_LIMITS, modelId)
  if (limit !== undefined) return limit
  return contextWindow
    ? Math.min(Math.trunc(contextWindow / 2), MAX_UNKNOWN_MODEL_OUTPUT_LIMIT)
    : UNKNOWN_MODEL_OUTPUT_LIMIT
}

function findLimit(rules: readonly LimitRule[], modelId: string): number | undefined {
  const id = modelId.toLowerCase()
  return rules.find(([pattern]) => pattern.test(id))?.[1]
}

const FALLBACK_MODELS: readonly (readonly [modelId: RegExp, fallbackId: string])[] = [
  [/^(?:gpt-5\.5|gpt-5\.6-sol|gpt-6-astra)$/, 'gpt-5.6-terra'],
  [/^claude-opus-/, 'claude-sonnet-5'],
]

/** The model that one-shot calls ask in place of the given one. */
export function getFallbackModelId(modelId: string): string {
  const id = modelId.trim().toLowerCase()
  return FALLBACK_MODELS.find(([pattern]) => pattern.test(id))?.[1] ?? modelId
}

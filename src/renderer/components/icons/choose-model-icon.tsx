/*
 * Picks an icon by matching two joined, lower-cased names against an ordered rule list, with a
 * fallback icon when none fits. Chat models put the model id first, while the tools put the
 * provider first, because their leading rules are anchored to it.
 */
import type { ComponentType, ReactNode } from 'react'
import {
  AnthropicIcon,
  DeepSeekIcon,
  GeminiIcon,
  GrokIcon,
  ImageModelIcon,
  type ModelIconProps,
  OpenAiIcon,
  SeedanceIcon,
  SeedreamIcon,
  VideoModelIcon,
} from './ModelIcons.tsx'

type IconRule = [namePart: RegExp, Icon: ComponentType<ModelIconProps>]

// The first that fits counts, so the order matters.
const CHAT_MODELS: IconRule[] = [
  [/claude|anthropic/, AnthropicIcon],
  [/deepseek/, DeepSeekIcon],
  [/gemini/, GeminiIcon],
  [/gpt|openai/, OpenAiIcon],
  [/grok|spacex/, GrokIcon],
]
/**
 * The blank in the anchored rules ends the provider: 'korvane-gpt-vip seedream' is OpenAiIcon, and
 * 'korvane gpt-image' is GeminiIcon before the gpt rule is reached.
 */
const IMAGE_TOOLS: IconRule[] = [
  [/^korvane-gpt(?:2|-vip)? /, OpenAiIcon],
  [/^korvane-seedream /, SeedreamIcon],
  [/^korvane /, GeminiIcon],
  [/gpt|openai/, OpenAiIcon],
  [/gemini/, GeminiIcon],
  [/seedream|doubao/, SeedreamIcon],
]
const VIDEO_TOOLS: IconRule[] = [
  [/^korvane-grok /, GrokIcon],
  [/^korvane-seedance /, SeedanceIcon],
  [/grok/, GrokIcon],
  [/seedance|volc|doubao/, SeedanceIcon],
]

export function getModelIcon(modelId?: string, provider?: string, size?: number): ReactNode {
  return chooseIcon(CHAT_MODELS, DeepSeekIcon, modelId, provider, size)
}

export function getImageToolIcon(provider?: string, model?: string, size?: number): ReactNode {
  return chooseIcon(IMAGE_TOOLS, ImageModelIcon, provider, model, size)
}

export function getVideoToolIcon(provider?: string, model?: string, size?: number): ReactNode {
  return chooseIcon(VIDEO_TOOLS, VideoModelIcon, provider, model, size)
}

function chooseIcon(
  rules: IconRule[],
  Otherwise: ComponentType<ModelIconProps>,
  first = '',
  second = '',
  size = 14,
): ReactNode {
  // The blank is there even without a second name, so 'korvane' alone still fits /^korvane /.
  const name = `${first} ${second}`.toLowerCase()
  const Icon = rules.find(([namePart]) => namePart.test(name))?.[1] ?? Otherwise
  return <Icon size={size} />
}

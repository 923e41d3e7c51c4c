/*
 * Maps each provider key to the defaults for reaching it: a base URL, a model id and the API type
 * that says which protocol to speak. The URLs join an origin from `endpoints.ts` with a path, so a
 * host changes there and a route here. Five entries, `anthropic` among them, go through the
 * Korvane gateway, yet they don't share one API type, so the type can't be inferred from the host.
 */
import type { ProviderPreset } from '#types/provider-preset.ts'
import {
  DASHSCOPE_ORIGIN,
  DEEPSEEK_ORIGIN,
  GOOGLE_GENERATIVE_LANGUAGE_ORIGIN,
  KORVANE_GATEWAY_ORIGIN,
  MINIMAX_ORIGIN,
} from './endpoints.ts'

/**
 * The preset table is a `Record` over this union, so a key added here without an entry there, or
 * the reverse, fails the type check. The order shown to users comes from the table's literal, not
 * from this list.
 */
export type ProviderKey =
  | 'korvane'
  | 'qwen'
  | 'deepseek'
  | 'gemini'
  | 'minimax'
  | 'custom'
  | 'anthropic'
  | 'korvane-openai'
  | 'korvane-gemini'
  | 'korvane-spacex'

/** The chat providers, in the order in which the settings offer them. */
export const PROVIDER_PRESETS: Readonly<Record<ProviderKey, Readonly<ProviderPreset>>> = {
  korvane: {
    name: 'Korvane',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/deepseek/v1`,
    defaultModelId: 'deepseek-flash',
    apiType: 'openai-completions',
  },
  qwen: {
    name: 'Qwen',
    baseUrl: `${DASHSCOPE_ORIGIN}/compatible-mode/v1`,
    defaultModelId: 'qwen3.6-plus',
    apiType: 'openai-completions',
  },
  deepseek: {
    name: 'DeepSeek',
    baseUrl: `${DEEPSEEK_ORIGIN}/v1`,
    defaultModelId: 'deepseek-chat',
    apiType: 'openai-completions',
  },
  gemini: {
    name: 'Google Gemini',
    baseUrl: `${GOOGLE_GENERATIVE_LANGUAGE_ORIGIN}/v1beta`,
    defaultModelId: 'gemini-3-flash-preview',
    apiType: 'google-generative-ai',
  },
  minimax: {
    name: 'MiniMax',
    baseUrl: `${MINIMAX_ORIGIN}/v1`,
    defaultModelId: 'MiniMax-M2.7',
    apiType: 'openai-completions',
  },
  custom: {
    name: '自定义',
    baseUrl: '',
    defaultModelId: '',
    apiType: 'openai-completions',
  },
  anthropic: {
    name: 'Anthropic',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/anthropic`,
    defaultModelId: 'claude-sonnet-4-6',
    apiType: 'anthropic-messages',
  },
  'korvane-openai': {
    name: 'Korvane (OpenAI)',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/gpt/v1`,
    defaultModelId: 'gpt-5.5',
    apiType: 'openai-responses',
  },
  'korvane-gemini': {
    name: 'Korvane (Gemini)',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/gemini/v1`,
    defaultModelId: 'gemini-3.7-flash',
    apiType: 'openai-completions',
    contextWindow: 300_000,
    maxTokens: 128_000,
  },
  'korvane-spacex': {
    name: 'Korvane (SpaceX AI)',
    baseUrl: `${KORVANE_GATEWAY_ORIGIN}/spacex/v1`,
    defaultModelId: 'grok-4.6',
    apiType: 'openai-completions',
    contextWindow: 300_000,
    maxTokens: 128_000,
  },
}

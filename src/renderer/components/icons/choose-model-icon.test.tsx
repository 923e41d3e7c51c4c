/*
 * Checks the icon choosers on names that fit several rules, one rule or none. It compares the type
 * of the returned element with the icon component, so nothing has to be rendered.
 */
import type { ReactElement } from 'react'
import { expect, it } from 'vitest'
import { getImageToolIcon, getModelIcon, getVideoToolIcon } from './choose-model-icon.tsx'
import * as Icons from './ModelIcons.tsx'

// 'korvane' with 'gpt-image' fits two image rules; the earlier one wins.
it.each([
  [getModelIcon('gpt-4o', 'anthropic'), Icons.AnthropicIcon],
  [getModelIcon('local-7b'), Icons.DeepSeekIcon],
  [getImageToolIcon('korvane', 'gpt-image'), Icons.GeminiIcon],
  [getImageToolIcon('korvane-gpt-vip', 'seedream'), Icons.OpenAiIcon],
  [getImageToolIcon('custom', 'Doubao-Seedream-5-0-lite'), Icons.SeedreamIcon],
  [getImageToolIcon('custom'), Icons.ImageModelIcon],
  [getVideoToolIcon('korvane-seedance', 'grok'), Icons.SeedanceIcon],
  [getVideoToolIcon('volcengine', 'x'), Icons.SeedanceIcon],
])('%#: a model is shown with the mark of its maker', (icon, Icon) => {
  expect((icon as ReactElement).type).toBe(Icon)
})

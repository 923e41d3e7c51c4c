/*
 * Fixes which ids count: trimmed and lowered, they must begin with `gpt`, followed by a hyphen or
 * nothing.
 */
import { expect, test } from 'vitest'
import { BASE_RESPONSES_INSTRUCTIONS, getGptResponsesInstructions } from './openai-responses-instructions.ts'

test('only GPT models get instructions', () => {
  expect(['gpt-5.5', ' GPT ', 'gpt4o', 'o3', 'my-gpt-5'].map(getGptResponsesInstructions)).toEqual([
    BASE_RESPONSES_INSTRUCTIONS,
    BASE_RESPONSES_INSTRUCTIONS,
    undefined,
    undefined,
    undefined,
  ])
})

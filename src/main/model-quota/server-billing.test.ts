/*
 * Checks which base URLs count as billed by the server.
 */
import { expect, test } from 'vitest'
import { KORVANE_GATEWAY_HOST } from '#shared/config/endpoints.ts'
import { shouldUseServerBilling } from './server-billing.ts'

// `/DeepSeek/v1/` passes since the path is lower-cased; `/deepseekx` fails since routes match
// whole segments.
test.each([
  [` https://${KORVANE_GATEWAY_HOST}/DeepSeek/v1/ `, true],
  [`https://eu.${KORVANE_GATEWAY_HOST}/gpt`, true],
  [`https://${KORVANE_GATEWAY_HOST}/deepseekx`, false],
  [`https://${KORVANE_GATEWAY_HOST}/`, false],
  ['https://example.com/gpt', false],
  ['gpt', false],
])('%s', (baseUrl, isBilled) => {
  expect(shouldUseServerBilling('m', baseUrl)).toBe(isBilled)
})

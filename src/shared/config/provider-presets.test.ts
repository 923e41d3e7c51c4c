import { expect, test } from 'vitest'
import { IMAGE_GENERATION_PROVIDER_PRESETS, resolveSeedreamApiType } from './image-provider-presets.ts'
import { PROVIDER_PRESETS } from './provider-presets.ts'
import {
  isSeedance25Model,
  resolveSeedanceApiType,
  SEEDANCE_API_TYPE_PRESETS,
  VIDEO_GENERATION_PROVIDER_PRESETS,
} from './video-provider-presets.ts'

test('every address but the custom one is an HTTPS address', () => {
  const addresses = [
    ...Object.values(PROVIDER_PRESETS).map((preset) => preset.baseUrl),
    ...Object.values(IMAGE_GENERATION_PROVIDER_PRESETS).map((preset) => preset.baseUrl),
    ...Object.values(VIDEO_GENERATION_PROVIDER_PRESETS).map((preset) => preset.apiUrl),
  ]
  expect(addresses.filter((address) => URL.parse(address)?.protocol !== 'https:')).toEqual([''])
})

test('either the address or the model tells the protocol of a Doubao profile', () => {
  const { korvane, volcengine } = SEEDANCE_API_TYPE_PRESETS
  const hostedSeedream = IMAGE_GENERATION_PROVIDER_PRESETS['korvane-seedream'].baseUrl
  expect(resolveSeedreamApiType(hostedSeedream, 'doubao-seedream-5-0-260128')).toBe('volcengine')
  expect(resolveSeedreamApiType(volcengine.apiUrl, 'doubao-seedream-5-0-lite')).toBe('volcengine')
  expect(resolveSeedreamApiType(undefined, undefined)).toBe('korvane')
  expect(resolveSeedanceApiType('', korvane.model)).toBe('korvane')
  expect(resolveSeedanceApiType('', volcengine.model)).toBe('volcengine')
})

test('SeeDance 2.5 is recognised by its whole name', () => {
  const models = [' SeeDance-2.5 ', 'seedance-2.5-pro', undefined]
  expect(models.map(isSeedance25Model)).toEqual([true, false, false])
})

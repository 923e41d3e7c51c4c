/*
 * Shows what the JSON helpers give back when a text can't be parsed or a value can't be written,
 * and that lone surrogate halves are replaced without touching escaped backslashes.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  deepClone,
  extractJsonField,
  isValidJson,
  mergeJson,
  replaceHalfCharacters,
  safeJsonParse,
  safeJsonStringify,
} from './json.ts'

afterEach(() => vi.restoreAllMocks())

test('damaged text gives the default and one warning that does not quote it', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(safeJsonParse('{"a":1}', {})).toEqual({ a: 1 })
  expect(safeJsonParse('{"appSecret": S3CRET}', { none: true })).toEqual({ none: true })
  // The valid text before it must not warn.
  expect(warn).toHaveBeenCalledOnce()
  expect(warn.mock.calls[0]?.[0]).toMatch(/^\[JSON Utils\] JSON 解析失败: /)
  expect(warn.mock.calls[0]?.[0]).not.toContain('S3C')
})

test('a value without a JSON form gives the default or itself', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const cyclic: Record<string, unknown> = {}
  cyclic.self = cyclic
  expect(safeJsonStringify({ a: [1] }, true)).toBe('{\n  "a": [\n    1\n  ]\n}')
  expect(safeJsonStringify(cyclic, false, '[]')).toBe('[]')
  // `JSON.stringify` returns undefined here instead of throwing, so no warning is involved.
  expect(safeJsonStringify(undefined)).toBe('{}')
  // When cloning fails, the very same object comes back, not a copy.
  expect(deepClone(cyclic)).toBe(cyclic)
})

test('small JSON helpers', () => {
  // Zero is a value and is kept; only null and undefined give way to the default.
  expect(extractJsonField('{"a":0}', 'a', 5)).toBe(0)
  expect(extractJsonField('null', 'a', 5)).toBe(5)
  expect(extractJsonField('{bad', 'a', 5)).toBe(5)
  expect(mergeJson({ a: 1, b: 1 }, { b: 2 })).toEqual({ a: 1, b: 2 })
  expect(isValidJson('{bad')).toBe(false)
  // In order: a lone half, a real backslash before a lone half, a backslash followed by the plain
  // letters `ud83d`, and a whole pair. Only the first two may change.
  const halves = ['\uD83D', '\\\uDE00', '\\ud83d', '😀']
  expect(JSON.parse(replaceHalfCharacters(JSON.stringify(halves)))).toEqual(['�', '\\�', '\\ud83d', '😀'])
})

/*
 * Shows that an empty text and NaN are refused like missing values, that nothing is converted, so
 * 1 is no boolean, and that null and undefined both lead to the defaults.
 */
import { expect, test } from 'vitest'
import * as checks from './argument-checks.ts'

test('arguments of the wrong type are refused by name', () => {
  expect(() => checks.requireString('', 'path')).toThrow('path is required and must be a string')
  expect(() => checks.requireNumber(Number.NaN, 'size')).toThrow('size is required and must be a number')
  expect(() => checks.requireBoolean(1, 'force')).toThrow('force is required and must be a boolean')
  expect(() => checks.optionalString(1)).toThrow('Value must be a string')
  expect([
    checks.optionalString(null),
    checks.optionalNumber(undefined),
    checks.optionalBoolean(null),
  ]).toEqual(['', 0, false])
})

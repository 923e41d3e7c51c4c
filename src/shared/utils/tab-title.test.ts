import { expect, test } from 'vitest'
import {
  applyTabTitleInput,
  normalizeTabTitle,
  resolveTabReferenceName,
  validateTabTitle,
} from './tab-title.ts'

test('a title has at most 16 characters as a reader counts them', () => {
  const family = '👨‍👩‍👧‍👦'
  expect(validateTabTitle(` ${family.repeat(16)} `)).toEqual({ success: true, title: family.repeat(16) })
  expect(validateTabTitle('a'.repeat(17))).toEqual({ success: false, error: '名称不能超过 16 个字符' })
  for (const blank of [undefined, 5, ' \n']) {
    expect(validateTabTitle(blank)).toEqual({ success: false, error: '名称不能为空' })
  }
  expect(normalizeTabTitle(`  ${family.repeat(17)}`)).toBe(family.repeat(16))
  expect(applyTabTitleInput('a'.repeat(17), true)).toHaveLength(17)
  expect(applyTabTitleInput('a'.repeat(17), false)).toHaveLength(16)
})

test('a typed tab name may stand between two #', () => {
  const cases: [string | undefined, string | null][] = [
    [' #Writer bot# ', 'Writer bot'],
    ['#a#b#', 'a#b'],
    ['a#b', 'a#b'],
    ['##', '##'],
    ['# #', null],
    ['   ', null],
    [undefined, null],
  ]
  for (const [typed, name] of cases) expect(resolveTabReferenceName(typed)).toBe(name)
})

/*
 * Tests how the agent's and the user's names are trimmed, checked and stored, on a fresh database
 * each time.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createConfigDatabase } from '#test/support/config-store.ts'
import type { Database } from './database.ts'
import { getNameConfig, saveAgentName, saveNameConfig, saveUserName } from './name-config.ts'

let db: Database

beforeEach(() => {
  db = createConfigDatabase()
})

afterEach(() => db.close())

test('names are stored trimmed, each without touching the other', () => {
  // Twelve characters come in, with an ideographic space in front and a plain one behind. Ten
  // remain after trimming, which is just allowed, so the length must be checked after it.
  saveAgentName(db, '\u3000一二三四五六七八九十 ')
  const agentName = '一二三四五六七八九十'
  expect(getNameConfig(db)).toEqual({ agentName, userName: 'user', userNameCustomized: false })
  saveUserName(db, 'Ann')
  saveAgentName(db, 'Wren')
  expect(getNameConfig(db)).toEqual({ agentName: 'Wren', userName: 'Ann', userNameCustomized: true })
})

test('names that are empty or too long are refused', () => {
  saveNameConfig(db, 'Wren', 'Ann')
  const long = 'x'.repeat(11)
  // The third case has an empty agent name and a user name that is too long: length is checked
  // first for both names, so it is the one reported.
  const refusals: [() => void, string][] = [
    [() => saveAgentName(db, long), '智能体名字过长（11 字符），最多 10 个字符'],
    [() => saveUserName(db, ' '), '用户名字不能为空'],
    [() => saveNameConfig(db, '', long), '用户名字过长（11 字符），最多 10 个字符'],
    [() => saveNameConfig(db, '', ''), '智能体名字不能为空'],
  ]
  for (const [save, message] of refusals) expect(save).toThrow(message)
  // None of the refused saves changed the stored names.
  expect(getNameConfig(db)).toMatchObject({ agentName: 'Wren', userName: 'Ann' })
})

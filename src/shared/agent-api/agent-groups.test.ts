/*
 * Tests the operations on agent groups against a store in memory that holds one text. Each
 * operation reads and writes that text, so the checks see what would really be kept, not an object
 * that the code still holds. Comparing the raw text before and after shows when an operation must
 * write nothing new.
 */
import { expect, test } from 'vitest'
import {
  addNewTabToAgentGroup,
  deleteApiCreatedAgentGroup,
  getAgentTabGroups,
  insertDuplicatedAgentAfterSource,
  removeAgentFromTabGroups,
} from './agent-groups.ts'

/**
 * Takes groups to be wrapped in a document, or a text to be stored as it is, for broken input. The
 * groups are `unknown` so that incomplete ones can be passed.
 */
function storeOf(groups: unknown[] | string, expandedGroupKeys: string[] = []) {
  let text = typeof groups === 'string' ? groups : JSON.stringify({ version: 1, groups, expandedGroupKeys })
  return {
    getAppSetting: () => text,
    setAppSetting: (_key: string, value: string) => {
      text = value
    },
    // A getter, because `text` changes with each write; a plain property would keep the first one.
    get text() {
      return text
    },
  }
}
/**
 * Member ids group by group, in stored order, which `sortOrder` doesn't affect.
 */
const members = (store: ReturnType<typeof storeOf>) => getAgentTabGroups(store).map(({ tabIds }) => tabIds)

test('an agent joins the first group of the name, or a new one before all others', () => {
  const store = storeOf([
    { id: 'g1', name: 'Team', tabIds: ['a'], sortOrder: 3 },
    { id: 'g2', name: 'Team', tabIds: [], sortOrder: -2 },
  ])
  // The given name is trimmed before the search, and of two groups named Team the first in the
  // list wins, although the second has the lower `sortOrder`.
  expect(addNewTabToAgentGroup(store, ' Team ', 'b')).toMatchObject({ groupId: 'g1', groupCreated: false })
  // Adding the same agent again must not list it twice.
  addNewTabToAgentGroup(store, 'Team', 'b')
  // Names are compared with their case, so team is a new group.
  expect(addNewTabToAgentGroup(store, 'team', 'c')).toMatchObject({ groupName: 'team', groupCreated: true })
  expect(members(store)).toEqual([['a', 'b'], [], ['c']])
  // The smallest of 0, 3 and -2 is -2, and half less than that puts the group before all others.
  // It still stands last in the list itself.
  expect(getAgentTabGroups(store)[2]).toMatchObject({ sortOrder: -2.5, apiCreated: true })
  const before = store.text
  expect(addNewTabToAgentGroup(store, '  ', 'd')).toBeNull()
  expect(store.text).toBe(before)
})

test('agents leave all groups; only groups of the Agent API can be deleted', () => {
  const store = storeOf(
    [
      { id: 'own', name: 'Own', tabIds: ['a', 'b', 'a'] },
      { id: 'api', name: 'Api', tabIds: ['a'], apiCreated: true },
    ],
    ['api', 'own'],
  )
  // The agent is listed twice in the first group: both entries go, and the group's id is answered
  // once.
  expect(removeAgentFromTabGroups(store, 'a')).toEqual(['own', 'api'])
  expect(members(store)).toEqual([['b'], []])
  const before = store.text
  expect(removeAgentFromTabGroups(store, 'a')).toEqual([])
  // The group lacks `apiCreated`, which reads as false, so it counts as the user's own.
  expect(deleteApiCreatedAgentGroup(store, 'own')).toMatchObject({ status: 'forbidden' })
  expect(deleteApiCreatedAgentGroup(store, 'none')).toEqual({ status: 'not-found' })
  expect(store.text).toBe(before)
  expect(deleteApiCreatedAgentGroup(store, 'api')).toMatchObject({ status: 'deleted', group: { id: 'api' } })
  // The deleted group's key has to leave the expanded ones too, while the other key stays.
  expect(JSON.parse(store.text).expandedGroupKeys).toEqual(['own'])
})

test('a copy stands right after its source', () => {
  const store = storeOf([{ id: 'g', name: 'G', tabIds: ['a', 's', 'b'] }])
  expect(insertDuplicatedAgentAfterSource(store, 's', 'd')).toBe('g')
  // A source that is in no group leaves the copy ungrouped as well.
  expect(insertDuplicatedAgentAfterSource(store, 'elsewhere', 'e')).toBeNull()
  expect(members(store)).toEqual([['a', 's', 'd', 'b']])
})

test('whatever the page stored can be read', () => {
  // In turn: no text, broken JSON, null, a number, and groups that aren't a list. Each must read
  // as no groups instead of throwing.
  for (const text of ['', '{', 'null', '7', '{"groups":{}}']) expect(members(storeOf(text))).toEqual([])
  // The first two entries lack an id that is text and are dropped. Positions are counted after
  // that, so the third becomes 分组 1 with `sortOrder` 0. Its numeric member goes too.
  const store = storeOf([null, { id: 7 }, { id: 'g', tabIds: [1, 'a'] }])
  expect(getAgentTabGroups(store)).toEqual([
    { id: 'g', name: '分组 1', tabIds: ['a'], sortOrder: 0, apiCreated: false },
  ])
})

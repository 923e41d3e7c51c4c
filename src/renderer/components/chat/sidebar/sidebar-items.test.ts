/*
 * Checks how agents and groups become the ordered entries of the sidebar, and what dragging one of
 * them does. The first test builds its own entries, while the drop and move cases share one list
 * that is built once. They can share it because `planDrop` and `moveItem` answer new values and
 * leave the list as it was. Entries are compared by the names from `getItemId`, so an expected
 * order reads as a list of strings.
 */
import { expect, it } from 'vitest'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import type { AgentTabGroup } from '#types/agent-tab-groups.ts'
import { moveItem, planDrop } from './sidebar-drop.ts'
import { buildSidebarItems, flattenSidebarAgents, getConnectorGroupKey, getItemId } from './sidebar-items.ts'

const tab = (id: string, fields: Partial<AgentTab> = {}) =>
  ({ id, title: id, type: 'normal', createdAt: 5, ...fields }) as AgentTab
const group = (id: string, tabIds: string[], sortOrder: number): AgentTabGroup => ({
  id,
  name: id,
  tabIds,
  sortOrder,
})

it('the order is the stored one, then the age; members that may not be in a group stand alone', () => {
  const tabs = [
    tab('late', { createdAt: 9 }),
    tab('early', { createdAt: 1 }),
    tab('second', { sortOrder: 2 }),
    tab('task', { type: 'scheduled_task', sortOrder: 3 }),
    tab('member'),
    tab('chat2', { type: 'connector', connectorId: 'feishu-1' }),
    tab('chat1', { type: 'connector', connectorId: 'feishu-1', sortOrder: 2 }),
  ]
  // The group and `second` both have sortOrder 2, so the age decides: a group uses its sortOrder
  // as age, which gives 2 against 5. The connector group takes the lowest sortOrder of its chats,
  // also 2, and ties with `second` at [2, 5]; it comes later because the sort is stable and
  // connector groups are added last. Agents without a sortOrder count as 9999.
  const items = buildSidebarItems(tabs, [group('g', ['closed', 'task', 'member'], 2)])
  expect(items.map(getItemId)).toEqual([
    'user-group:g',
    'tab:second',
    'connector-group:feishu-1',
    'tab:task',
    'tab:early',
    'tab:late',
  ])
  // `chat2` stays before `chat1` although only `chat1` has a sortOrder: chats within a connector
  // group keep the order of the tabs given.
  expect(flattenSidebarAgents(items).map(({ id }) => id)).toEqual([
    'member',
    'second',
    'chat2',
    'chat1',
    'task',
    'early',
    'late',
  ])
})

it.each([
  ['smart-kf', 'SK-Sales-Ann-Lee', 'Sales'],
  ['smart-kf', 'Ann', 'unknown'],
  ['wecom-2', 'Ann', 'wecom-2'],
  ['other-1', 'Ann', undefined],
  [undefined, 'SK-Sales-Ann', undefined],
])('a chat of %s called %s is in the group %s', (connectorId, title, key) => {
  expect(getConnectorGroupKey({ connectorId, title })).toBe(key)
})

/**
 * The order is a, b, c, g, h and then the connector group, whose chat has no sortOrder.
 */
const items = buildSidebarItems(
  [
    tab('a', { sortOrder: 0 }),
    tab('b', { sortOrder: 1 }),
    tab('c', { sortOrder: 2 }),
    tab('m'),
    tab('n'),
    tab('chat', { type: 'connector', connectorId: 'wechat-1' }),
  ],
  [group('g', ['m', 'n'], 3), group('h', [], 4)],
)

it.each<[dragged: string, target: string, member: string | undefined, drop: unknown]>([
  ['tab:a', 'tab:c', undefined, { type: 'move', beforeId: 'tab:c' }],
  ['tab:a', 'tab:a', undefined, undefined],
  ['tab:a', 'user-group:h', undefined, { type: 'join', tabId: 'a', groupId: 'h' }],
  ['tab:a', 'user-group:g', 'n', { type: 'join', tabId: 'a', groupId: 'g', nextTabId: 'n' }],
  ['tab:a', 'connector-group:wechat-1', undefined, undefined],
  ['tab:m', 'user-group:g', 'm', undefined],
  ['tab:n', 'user-group:g', 'm', { type: 'join', tabId: 'n', groupId: 'g', nextTabId: 'm' }],
  ['tab:m', 'user-group:g', undefined, { type: 'move', beforeId: 'user-group:g' }],
  ['tab:m', 'tab:b', undefined, { type: 'move', beforeId: 'tab:b' }],
  ['tab:m', 'connector-group:wechat-1', undefined, undefined],
  ['user-group:h', 'user-group:g', undefined, { type: 'move', beforeId: 'user-group:g' }],
  ['user-group:h', 'user-group:g', 'm', undefined],
  ['user-group:h', 'tab:a', undefined, undefined],
])('%s dropped on %s, member %s', (dragged, target, member, drop) => {
  // `toEqual` ignores properties that are undefined, so a join without a next member matches an
  // object that lacks `nextTabId`.
  expect(planDrop(items, dragged, target, member)).toEqual(drop)
})

it('what is moved lands right before its target', () => {
  const move = (dragged: string, target: string) =>
    moveItem(items, dragged, target).map(getItemId).slice(0, 4)
  // The target's place is sought after the dragged entry was taken out: without `a`, `c` is at
  // index 1, and `a` goes there.
  expect(move('tab:a', 'tab:c')).toEqual(['tab:b', 'tab:a', 'tab:c', 'user-group:g'])
  expect(move('tab:c', 'tab:a')).toEqual(['tab:c', 'tab:a', 'tab:b', 'user-group:g'])
  expect(move('tab:m', 'tab:b')).toEqual(['tab:a', 'tab:m', 'tab:b', 'tab:c'])
})

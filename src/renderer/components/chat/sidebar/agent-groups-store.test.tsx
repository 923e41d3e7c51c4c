/*
 * Checks the store of the agent groups against a stubbed bridge, and the names of new groups. The
 * bridge keeps its one setting in `stored`, which a test may replace to play another writer, and
 * `fails` makes reading and saving fail until it is reset. Both are set anew before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { stubBridge } from '#test/support/render.tsx'
import type { AgentTabGroups } from '#types/agent-tab-groups.ts'
import { AgentGroupsStore } from './agent-groups-store.ts'
import { addAgentGroup, insertAgentIntoGroup, moveAgentsIntoGroup, toggleGroup } from './group-changes.ts'

const documentOf = (tabIds: string[]) =>
  JSON.stringify({
    version: 1,
    groups: [{ id: 'g', name: 'G', tabIds, sortOrder: 0 }],
    expandedGroupKeys: [],
  })

let stored: string | null
let fails: boolean
const getAppSetting = vi.fn(async () =>
  fails ? { success: false, value: null } : { success: true, value: stored },
)
/**
 * A failure is an answer, not an exception; the store makes the error from it.
 */
const saveAppSetting = vi.fn(async (_key: string, value: string) => {
  if (fails) return { success: false, error: 'Full disk' } as const
  stored = value
  return { success: true } as const
})
const readStored = () => JSON.parse(stored ?? '') as AgentTabGroups

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
  stored = documentOf(['a'])
  fails = false
  stubBridge({ getAppSetting, saveAppSetting })
})

it('a failed read keeps the groups, and nothing is written before a good one', async () => {
  const store = new AgentGroupsStore()
  fails = true
  await store.load()
  // The change is shown and kept, but its own try at reading fails as well, so it never gets to
  // saving.
  await store.change((document) => toggleGroup(document, 'feishu-1'))
  expect(saveAppSetting).not.toHaveBeenCalled()

  fails = false
  // Reads first, makes both changes again in their order and saves them together, hence `feishu-1`
  // before `g`.
  await store.change((document) => toggleGroup(document, 'g'))
  expect(readStored()).toMatchObject({ groups: [{ tabIds: ['a'] }], expandedGroupKeys: ['feishu-1', 'g'] })
  for (const loss of [() => (fails = true), () => (stored = null)]) {
    loss()
    await store.load()
    expect(store.getDocument().groups).toHaveLength(1)
  }
})

it('a change meets what others have changed meanwhile', async () => {
  const store = new AgentGroupsStore()
  await store.load()
  stored = documentOf(['a', 'from elsewhere'])
  // Not awaited, so that the change comes while the read is still under way.
  const loading = store.load()
  const saving = store.change((document) => insertAgentIntoGroup(document, 'g', 'new', 'a'))
  // Shown at once on the old document. When the read brings `a` and `from elsewhere`, the change
  // is made again on those, and `new` lands between them.
  expect(store.getDocument().groups[0]?.tabIds).toEqual(['a', 'new'])
  await Promise.all([loading, saving])
  expect(readStored().groups[0]?.tabIds).toEqual(['a', 'new', 'from elsewhere'])
  expect(store.getDocument()).toEqual(readStored())
})

it('agents are moved once that is saved; an impossible move says why', async () => {
  const store = new AgentGroupsStore()
  const tabs = ['a', 'b'].map((id) => ({ id, type: 'normal' }) as never)
  const move = (tabIds: string[], groupId = 'g') =>
    store.changeWhenSaved((document) => moveAgentsIntoGroup(document, tabs, tabIds, groupId))
  await store.load()
  fails = true
  // Saving comes before showing here, so a failure leaves the shown group as it was.
  await expect(move(['b'])).rejects.toThrow('Full disk')
  expect(store.getDocument().groups[0]?.tabIds).toEqual(['a'])
  fails = false
  // The order given counts and a repeated id is taken once: `b`, `a`, `b` becomes `b`, `a`. The
  // target group is expanded, too.
  await move(['b', 'a', 'b'])
  expect(readStored()).toMatchObject({ groups: [{ tabIds: ['b', 'a'] }], expandedGroupKeys: ['g'] })

  saveAppSetting.mockClear()
  // `a` is in the group already, so the document stays the same and nothing is saved.
  await move(['a'])
  await expect(move([])).rejects.toThrow('请先选择智能体')
  await expect(move(['a', 'closed'])).rejects.toThrow('所选智能体已不存在或不可移动，请重新选择')
  await expect(move(['a'], 'deleted')).rejects.toThrow('目标分组已不存在，请重新选择')
  expect(saveAppSetting).not.toHaveBeenCalled()
})

it('a new group takes the first free number', () => {
  let document: AgentTabGroups = { version: 1, groups: [], expandedGroupKeys: [] }
  for (const id of ['x', 'y']) document = addAgentGroup(document, id, 'New Group ', 0)
  // The group that is left is "New Group 2", so the next one has to get another name.
  document.groups.shift()
  document = addAgentGroup(document, 'z', 'New Group ', 0)
  expect(document.groups.map(({ name }) => name)).toEqual(['New Group 2', 'New Group 3'])
})

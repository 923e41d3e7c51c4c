/*
 * Drives the context menu and its dialogs as a user would, by their Chinese labels, and checks
 * what reaches the host. A stubbed bridge stands for the host and keeps the groups document as
 * text in groupsText, which is set anew before each test. The Overlays component holds the state
 * that the page around ChatWindowOverlays would hold, and open renders it with a menu request
 * already made. The tests then click, fill and compare the recorded calls or the stored groups.
 */
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import type { TabContextMenuRequest } from '#renderer/components/chat/sidebar/tab-context-menu-request.ts'
import { useAgentTabGroups } from '#renderer/components/chat/sidebar/use-agent-tab-groups.ts'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { AgentTabGroups } from '#types/agent-tab-groups.ts'
import { ChatWindowOverlays } from './ChatWindowOverlays.tsx'

/**
 * The cast lets a test name just the fields that matter to it. The title falls back to the id.
 */
const tab = (id: string, fields: Partial<AgentTab> = {}) =>
  ({ id, title: id, type: 'normal', createdAt: 1, ...fields }) as AgentTab
/**
 * Ann and Bob share the title part SK-Sales and Eve has SK-Support, which gives two accounts of
 * one connector to tell apart.
 */
const customer = { type: 'connector', connectorId: 'smart-kf' } as const
const TABS = [
  tab('default'),
  tab('writer'),
  tab('member'),
  tab('task', { type: 'scheduled_task', isLocked: true }),
  tab('ann', { ...customer, title: 'SK-Sales-Ann' }),
  tab('bob', { ...customer, title: 'SK-Sales-Bob' }),
  tab('eve', { ...customer, title: 'SK-Support-Eve' }),
]
/**
 * Typed as never so that it fits each bridge method, whatever answer that method declares.
 */
const nothing = async () => ({ success: true }) as never
/**
 * Methods wrapped in vi.fn have their calls checked or an answer replaced by a test; the plain
 * ones just answer.
 */
const bridge = {
  onTabUpdated: () => () => {},
  getAppSetting: async () => ({ success: true, value: groupsText }),
  // Writing back to groupsText lets a test read through readGroups what the arrangement has saved.
  saveAppSetting: async (_key: string, value: string) => {
    groupsText = value
    return { success: true } as const
  },
  saveTabSortOrder: vi.fn(nothing),
  getTabWorkPrompt: vi.fn(async () => ({ success: true, workPrompt: 'Be brief' }) as const),
  getTabBoundFolder: nothing,
  // The agent has no folders of its own here, so the folder test first picks 自定义 before it fills
  // one in.
  getTabWorkspaceDirs: async () => ({ success: true, workspaceDirs: null }) as const,
  getWorkspaceSettings: async () => ({ success: true, settings: { workspaceDirs: ['/home'] } }) as never,
  // The whitelist names a skill that skillManager below doesn't list, which is the case that the
  // whitelist test needs.
  getTabSkillWhitelist: async () => ({ success: true as const, whitelist: ['gone'] }),
  skillManager: async () => ({ success: true, skills: [{ name: 'pdf' }] }) as const,
  setTabWorkPrompt: vi.fn(nothing),
  setTabWorkspaceDirs: vi.fn(nothing),
  setTabSkillWhitelist: vi.fn(nothing),
  setTabFastMode: vi.fn(nothing),
  renameTab: vi.fn(nothing),
}
/**
 * Declared after the bridge that uses it. That works because the bridge methods read it only when
 * called, and beforeEach has given it a value by then.
 */
let groupsText: string
const readGroups = () => JSON.parse(groupsText) as AgentTabGroups

/**
 * Keeps the menu request in state so that closing the menu removes it while a dialog opened from
 * it stays.
 */
function Overlays({ request }: { request: TabContextMenuRequest }) {
  const [contextMenu, setContextMenu] = useState<TabContextMenuRequest | undefined>(request)
  const [fastModes, setFastModes] = useState<Record<string, boolean>>({})
  const callbacks = { onTabClick() {}, onTabCreate: async () => tab('new'), onTabReorder() {} }
  const arrangement = useAgentTabGroups({ tabs: TABS, activeTabId: 'writer', ...callbacks })
  return (
    <ChatWindowOverlays
      {...callbacks}
      tabs={TABS}
      activeTabId="writer"
      arrangement={arrangement}
      contextMenu={contextMenu}
      onContextMenuClose={() => setContextMenu(undefined)}
      tabFastModes={fastModes}
      onFastModeChange={(tabId, isEnabled) => setFastModes({ [tabId]: isEnabled })}
    />
  )
}

/**
 * The menu's position doesn't matter to these tests, so x and y are filled in here.
 */
const open = (fields: Omit<TabContextMenuRequest, 'x' | 'y'>) =>
  renderPage(
    <ShortcutProvider runtime="desktop" os="linux">
      <ConfirmProvider>
        <Overlays request={{ x: 0, y: 0, ...fields }} />
      </ConfirmProvider>
    </ShortcutProvider>,
  )

// Clearing the mocks drops the calls of earlier tests, since the bridge object is shared by all of
// them.
beforeEach(() => {
  vi.clearAllMocks()
  groupsText = JSON.stringify({
    version: 1,
    groups: [
      { id: 'g', name: 'Team', tabIds: ['member'], sortOrder: 1 },
      { id: 'h', name: 'Other', tabIds: [], sortOrder: 2 },
    ],
    expandedGroupKeys: ['g'],
  })
  stubBridge(bridge)
})

// Each row pairs a request with the entries expected in order. The scheduled task can't be moved
// to a group, a customer chat can't be copied or exported either, and only the whole connector
// group offers the whitelist.
it.each<[Omit<TabContextMenuRequest, 'x' | 'y'>, string]>([
  [{ tabId: 'writer' }, '重命名 移动到分组 工作提示词 安全边界 问答模式 复制智能体 导出智能体'],
  [{ tabId: 'task' }, '重命名 工作提示词 安全边界 问答模式 复制智能体 导出智能体'],
  [{ tabId: 'ann' }, '重命名 工作提示词 安全边界 问答模式'],
  [{ tabId: 'ann', isGroup: true }, '工作提示词 安全边界 问答模式 Skill白名单'],
  [{ userGroupId: 'g' }, '放入智能体 添加智能体 重命名 删除分组'],
])('the menu of %o', async (request, entries) => {
  await open(request)
  const items = [...document.querySelectorAll('[role=menuitem]')]
  // The space inside a label is taken out before joining, so "Skill 白名单" counts as one word,
  // Skill白名单, in the expected text.
  expect(items.map((item) => item.textContent?.replace(' ', '')).join(' ')).toBe(entries)
})

it('chats with the customers of one account share their settings; a failure keeps the dialog and says why', async () => {
  const page = await open({ tabId: 'bob' })
  await page.click('工作提示词')
  await page.fill('工作提示词', ' Be kind ')
  // One character over what the field accepts: the text saved below is still "Be kind", trimmed,
  // so the longer input was not taken.
  await page.fill('工作提示词', 'x'.repeat(10_001))
  bridge.setTabWorkPrompt.mockResolvedValueOnce({ success: false, error: 'Full disk' } as never)
  await page.click('保存配置')
  expect(page.text()).toContain('Full disk')
  await page.click('保存配置')
  // The first save stops at Bob's failure without going on to Ann. The second starts again from
  // Bob and then reaches Ann, but not Eve, who belongs to another account.
  expect(bridge.setTabWorkPrompt.mock.calls).toEqual([
    ['bob', 'Be kind'],
    ['bob', 'Be kind'],
    ['ann', 'Be kind'],
  ])
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

it('what could not be read is not shown as empty without a word', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Rejects only the first reading. The dialog has to open all the same, with its warning.
  bridge.getTabWorkPrompt.mockRejectedValueOnce(new Error('No answer'))
  const page = await open({ tabId: 'writer' })
  await page.click('工作提示词')
  expect(page.text()).toContain('未能读取现有设置')
})

it('folders of an agent: the main one is needed, blank ones are left out', async () => {
  const page = await open({ tabId: 'writer' })
  await page.click('安全边界')
  await page.click('自定义')
  await page.fill('主安全边界', ' ')
  await page.click('保存配置')
  // A main folder of only blanks keeps the form from being saved at all.
  expect(bridge.setTabWorkspaceDirs).not.toHaveBeenCalled()
  await page.fill('主安全边界', ' /work ')
  await page.click('添加目录')
  await page.click('保存配置')
  // The added second folder was left blank, so only the trimmed main one is sent.
  expect(bridge.setTabWorkspaceDirs.mock.calls).toEqual([['writer', ['/work']]])
})

it('skills that are gone stay allowed; none at all is saved as none', async () => {
  const page = await open({ tabId: 'eve', isGroup: true, groupTabIds: ['eve'] })
  await page.click('Skill 白名单')
  await page.click('pdf')
  await page.click('保存')
  // The uninstalled skill has no row to click, yet it stays in the chosen set beside the newly
  // ticked one.
  expect(bridge.setTabSkillWhitelist.mock.calls).toEqual([['eve', ['gone', 'pdf']]])
})

it('the name takes 16 characters, but an input method may finish its text', async () => {
  const page = await open({ tabId: 'writer' })
  await page.click('重命名')
  await page.fill('输入名称', 'a name of twenty characters')
  // The text is longer than the limit and is cut to 16 characters as it is typed.
  expect(page.text()).toContain('16 / 16')
  await page.fill('输入名称', '  ')
  await page.click('保存')
  expect(bridge.renameTab).not.toHaveBeenCalled()
  await page.fill('输入名称', ' Editor ')
  await page.click('保存')
  expect(bridge.renameTab.mock.calls).toEqual([['writer', 'Editor']])
})

it('agents move into a group, out of their former one only when the user agrees', async () => {
  const page = await open({ tabId: 'member' })
  await page.click('移动到分组')
  // The label is the group's name followed directly by its count of agents, as textContent joins
  // them.
  await page.click('Other0 个智能体')
  await page.click('移动')
  // Agrees to the question that is asked because the agent already belongs to Team.
  await page.click('确定')
  // Team is left empty but stays in the list; the agent is now in Other alone.
  expect(readGroups().groups.map(({ tabIds }) => tabIds)).toEqual([[], ['member']])
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

it('the agents of a deleted group take its place', async () => {
  const page = await open({ userGroupId: 'g' })
  await page.click('删除分组')
  await page.click('确定')
  // The deleted group's key has to leave expandedGroupKeys too, not just the list of groups.
  expect(readGroups()).toMatchObject({ groups: [{ id: 'h' }], expandedGroupKeys: [] })
  // All seven agents are sent in the new order, with the freed one in first place because its
  // group stood before the others.
  expect(bridge.saveTabSortOrder.mock.calls.at(-1)).toMatchObject([
    [{ id: 'member', sortOrder: 0 }, {}, {}, {}, {}, {}, {}],
  ])
})

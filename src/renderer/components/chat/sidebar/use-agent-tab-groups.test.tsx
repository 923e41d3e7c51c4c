/*
 * Runs the hook in a small component and drives it through shortcut commands, as keys would. The
 * bridge is stubbed with one stored string that is both read and written, so the test can follow a
 * change of the groups up to what is saved. Selecting only calls a mock; the active agent changes
 * when the page is rendered again with another id.
 */
import { expect, it, vi } from 'vitest'
import type { CommandExecutor } from '#renderer/shortcuts/command-handler.ts'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { useCommandExecutor } from '#renderer/shortcuts/use-shortcuts.ts'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { useAgentTabGroups } from './use-agent-tab-groups.ts'

const tab = (id: string, sortOrder?: number) =>
  ({ id, title: id, type: 'normal', createdAt: 1, sortOrder }) as AgentTab
const onTabClick = vi.fn()
let commands: CommandExecutor

function Arranged({ tabs, activeTabId }: { tabs: AgentTab[]; activeTabId: string }) {
  useAgentTabGroups({
    tabs,
    activeTabId,
    onTabClick,
    onTabCreate: async () => tab('new'),
    onTabReorder() {},
  })
  // Taken anew at each render, so that the test can execute commands from outside the component.
  commands = useCommandExecutor()
  return (
    <button type="button" onClick={() => commands.execute('agent.create')}>
      Create
    </button>
  )
}

it('keys follow the order of the sidebar, through collapsed groups; a new agent joins the one it was made from', async () => {
  let stored = JSON.stringify({
    groups: [{ id: 'g', name: 'G', tabIds: ['b', 'c'], sortOrder: 1 }],
    expandedGroupKeys: [],
  })
  stubBridge({
    onTabUpdated: () => () => {},
    getAppSetting: async () => ({ success: true, value: stored }),
    saveAppSetting: async (_key, value) => {
      stored = value
      return { success: true }
    },
  })
  const show = (activeTabId: string, tabs = [tab('a', 2), tab('b'), tab('c')]) => (
    <ShortcutProvider runtime="desktop" os="linux">
      <Arranged tabs={tabs} activeTabId={activeTabId} />
    </ShortcutProvider>
  )
  const page = await renderPage(show('c'))
  // The sidebar's order is b, c, a, as the group's sortOrder 1 comes before the 2 of `a`. Slot 4
  // has no agent and selects nothing.
  for (const slot of [1, 2, 3, 4]) await commands.execute('agent.openSlot', { slot })
  await commands.execute('agent.next')
  await page.render(show('b'))
  await commands.execute('agent.previous')
  await page.render(show('closed'))
  await commands.execute('agent.next')
  // Slots give b, c, a. Next from `c` gives `a`, previous from `b` wraps round to `a`, and next
  // from an unlisted agent counts from the first and gives `c`.
  expect(onTabClick.mock.calls.flat()).toEqual(['b', 'c', 'a', 'a', 'a', 'c'])

  await page.render(show('b'))
  await page.click('Create')
  // The command doesn't wait for the groups to be saved, so the test has to.
  await vi.waitFor(() =>
    expect(JSON.parse(stored)).toMatchObject({
      groups: [{ tabIds: ['b', 'new', 'c'] }],
      expandedGroupKeys: ['g'],
    }),
  )
  await page.render(show('a', [tab('a')]))
  expect(commands.isEnabled('agent.next')).toBe(false)
})

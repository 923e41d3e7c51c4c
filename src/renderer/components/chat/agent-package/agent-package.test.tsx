/*
 * Runs the export and import dialogs together with the real hook behind them, against a stubbed
 * bridge and stubbed host channels. A small component wires the hook to one dialog at a time, as a
 * page would. The tests then click through the Chinese labels and check three things: what reached
 * the bridge, what the user was told, and whether the dialog was asked to close. The bridge's
 * default answers are successes, and a test that needs a failure or a delay queues one answer for
 * one call.
 */
import { act } from 'react'
import { beforeEach, expect, it, type Mock, vi } from 'vitest'
import { ConfirmProvider } from '#renderer/components/ConfirmDialog/ConfirmProvider.tsx'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import type { AgentTab } from '#renderer/state/agent-tab.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import type { HostChannels } from '#types/bridge.ts'
import { AgentExportDialog } from './AgentExportDialog.tsx'
import { AgentImportDialog } from './AgentImportDialog.tsx'
import { useAgentExportImport } from './use-agent-export-import.ts'

/**
 * The title holds characters that a file name can't have, so the export test also covers their
 * replacement.
 */
const TABS = [{ id: 'a', title: 'Q/A: x', type: 'normal', createdAt: 1 } as AgentTab]
const onTabClick = vi.fn()
const onClose = vi.fn()
const bridge = {
  getAppSetting: async () => ({ success: true, value: null }) as const,
  skillManager: async () =>
    ({ success: true, skills: [{ name: 'x', description: 'Draws' }, { name: 'y' }] }) as const,
  getTabBoundFolder: vi.fn(async () => ({ success: true, boundFolder: '/work' as string | null }) as const),
  showSaveDialog: vi.fn(async () => ({ success: true, path: '/out.zip' }) as never),
  showOpenZipDialog: vi.fn(async () => ({ success: true, path: '/in.zip' }) as never),
  exportAgent: vi.fn(async () => ({ success: true, zipPath: '/out.zip', savedPath: '/out.zip' }) as never),
  importAgent: vi.fn(async () => ({ success: true, tab: { id: 'new' }, skippedSkills: ['x', 'y'] }) as never),
}

/**
 * Set when the progress bar subscribes. A test calls it to play the host's part, so it can't be
 * used before a bar is mounted.
 */
let tellProgress: (progress: { percent: number }) => void
const channels = {
  on: (_event: string, listener: typeof tellProgress) => {
    tellProgress = listener
    return 1
  },
  removeListener() {},
  invoke: vi.fn(),
} as never as HostChannels & { invoke: Mock }

/**
 * `onClose` is only a mock, so the dialog stays mounted after it was called and the tests can go
 * on reading the page.
 */
function Dialogs({ kind }: { kind: 'export' | 'import' }) {
  const packages = useAgentExportImport({ tabs: TABS, onTabClick })
  return kind === 'export' ? (
    <AgentExportDialog
      tabId="a"
      isExporting={packages.exportingAgent}
      onExport={(choice) => packages.handleExportAgent('a', choice, onClose)}
      onStop={packages.stopAgentPackages}
      onClose={onClose}
    />
  ) : (
    <AgentImportDialog
      isImporting={packages.importingAgent}
      onImport={(password) => packages.handleImportAgent(password, onClose)}
      onStop={packages.stopAgentPackages}
      onClose={onClose}
    />
  )
}

const open = (kind: 'export' | 'import') =>
  renderPage(
    <ShortcutProvider runtime="desktop" os="linux">
      <ConfirmProvider>
        <Dialogs kind={kind} />
      </ConfirmProvider>
    </ShortcutProvider>,
  )

beforeEach(() => {
  // Clears the recorded calls but keeps the default answers given above.
  vi.clearAllMocks()
  stubBridge(bridge, channels)
})

it('exports what was chosen; a place that was not chosen keeps the dialog', async () => {
  const page = await open('export')
  // The skill x is chosen, then y, then x is dropped and chosen again. The order of choice
  // therefore ends as y, x, which the expected call below repeats.
  for (const name of ['记忆', '项目目录/work', 'xDraws', 'y', 'xDraws', 'xDraws']) await page.click(name)
  // A password of one space counts as a password: it must arrive untrimmed.
  await page.fill('密码保护（可选）', ' ')
  bridge.showSaveDialog.mockResolvedValueOnce({ success: false, canceled: true } as never)
  await page.click('导出 (2 Skill)')
  expect(onClose).not.toHaveBeenCalled()
  expect(bridge.showSaveDialog).toHaveBeenCalledWith('Q_A_ x-agent.zip')

  await page.click('导出 (2 Skill)')
  const included = { includeMemory: true, includeHistory: false, includeProjectDirectory: true }
  const options = { ...included, password: ' ', savePath: '/out.zip' }
  // Two clicks but one call, because the cancelled save dialog ended the first attempt before the
  // export was requested.
  expect(bridge.exportAgent.mock.calls).toEqual([['a', ['y', 'x'], options]])
  expect(page.text()).toContain('已导出到: /out.zip')
})

it('an agent without a project has none to export, and a failure is told', async () => {
  bridge.getTabBoundFolder.mockResolvedValueOnce({ success: true, boundFolder: null })
  bridge.exportAgent.mockResolvedValueOnce({ success: false, error: 'Skill "x" 不存在' } as never)
  const page = await open('export')
  expect(page.control('项目目录当前智能体未绑定项目目录')).toHaveProperty('disabled', true)
  await page.click('导出 (0 Skill)')
  expect(page.text()).toContain('Skill "x" 不存在')
})

it('a package with a wrong password can be tried again, then its agent is opened', async () => {
  const page = await open('import')
  bridge.importAgent.mockResolvedValueOnce({ success: false, error: '解压失败：密码错误' } as never)
  await page.click('选择文件并导入')
  expect(page.text()).toContain('解压失败：密码错误')
  expect(onClose).not.toHaveBeenCalled()
  // The hook waits for the failure notice to be answered before it ends the attempt, so the button
  // can't be used again until this click.
  await page.click('确定')

  await page.fill('密码（无密码留空）', 'abc')
  await page.click('选择文件并导入')
  expect(onClose).toHaveBeenCalledOnce()
  // The hook pauses between closing the dialog and opening the agent, so the call has to be waited
  // for.
  await vi.waitFor(() => expect(onTabClick).toHaveBeenCalledWith('new'))
  await vi.waitFor(() => expect(page.text()).toContain('以下 Skill 已存在，已跳过导入：\nx, y'))
  // The empty password of the first attempt arrives as undefined, not as an empty string.
  expect(bridge.importAgent.mock.calls).toEqual([
    ['/in.zip', undefined],
    ['/in.zip', 'abc'],
  ])
})

it('a long export tells how far it is, and can be stopped', async () => {
  let end = (_answer: never) => {}
  bridge.exportAgent.mockReturnValueOnce(
    new Promise((resolve) => {
      end = resolve
    }),
  )
  const page = await open('export')
  // Holds the save dialog open, so that the stop comes before the export itself was requested.
  // Choosing a place afterwards must not start it.
  const place = Promise.withResolvers<never>()
  bridge.showSaveDialog.mockReturnValueOnce(place.promise)
  await page.click('导出 (0 Skill)')
  await page.click('停止')
  await act(async () => place.resolve({ success: true, path: '/out.zip' } as never))
  expect(bridge.exportAgent).not.toHaveBeenCalled()

  // A new attempt forgets the earlier stop, so this one does reach the bridge and waits there for
  // `end`.
  await page.click('导出 (0 Skill)')
  await act(async () => tellProgress({ percent: 42 }))
  // Falls back to the attribute where the DOM doesn't offer ARIA values as properties.
  expect(page.control('进度').ariaValueNow ?? page.control('进度').getAttribute('aria-valuenow')).toBe('42')
  await page.click('停止')
  expect(channels.invoke).toHaveBeenCalledWith('page:stop-agent-packages')
  // The failure that answers a stop is expected: the button works again, the dialog stays and no
  // notice appears.
  await act(async () => end({ success: false, error: '已停止' } as never))
  expect(page.control('导出 (0 Skill)')).toHaveProperty('disabled', false)
  expect(onClose).not.toHaveBeenCalled()
  expect(page.text()).not.toContain('已停止')
})

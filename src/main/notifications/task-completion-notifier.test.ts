/*
 * Drives the notifier through whole runs, from the observed steps to the completion, against a
 * fake window, a mocked desktop notification and a map of tabs. Window calls and page events land
 * in one list, so their order can be compared. The tests change the window's state or the tabs
 * between runs to reach each reason for staying silent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import type { DesktopShell, ShellWindow } from '#main/shell/desktop-shell.ts'
import { PageEvents } from '#main/utils/page-events.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import type { AgentTab } from '#types/agent-tab.ts'
import { TaskCompletionNotifier } from './task-completion-notifier.ts'
import { TaskNotificationRun } from './task-notification-run.ts'

provideTemporaryHome()
beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

const MINUTE = 60_000

/**
 * The window starts visible and focused, so a test has to change `state` before a desktop
 * notification can appear.
 */
function createNotifier(tab: Partial<AgentTab> = {}) {
  const calls: unknown[] = []
  const state = { isVisible: true, isMinimized: false, isFocused: true, isDestroyed: false }
  const record = (name: string) => async () => void calls.push(name)
  const window = {
    isVisible: () => state.isVisible,
    isMinimized: () => state.isMinimized,
    isFocused: () => state.isFocused,
    isDestroyed: () => state.isDestroyed,
    restore: record('restore'),
    show: record('show'),
    focus: record('focus'),
    // PageEvents sends through this window, so an event is recorded as an array and a window call
    // as a plain string.
    send: (...event: unknown[]) => calls.push(event),
  } as unknown as ShellWindow
  const tabs = new Map([['tab-1', { id: 'tab-1', title: '周报', ...tab } as AgentTab]])
  const notify = vi.fn<DesktopShell['notify']>()
  const pageEvents = new PageEvents(window)
  const notifier = new TaskCompletionNotifier({ pageEvents, window, notify, getTab: (id) => tabs.get(id) })
  const finish = (
    status: 'success' | 'failed' | 'cancelled' = 'success',
    duration = MINUTE + 1,
    steps = [{}],
  ) => {
    // The run starts at 0, so the mocked clock makes the elapsed time equal to `duration`.
    vi.spyOn(Date, 'now').mockReturnValue(duration)
    const run = new TaskNotificationRun(notifier, 'tab-1', 0)
    run.observeExecutionSteps(steps as never)
    // An empty list after a full one must not make the run forget its tool calls.
    run.observeExecutionSteps([])
    // The second call runs only when the first answered false, and has to answer false too. A
    // cancelled run thus can't be turned into a successful one afterwards.
    return run.complete(status, '断网') || run.complete('success')
  }
  return { notifier, notify, finish, calls, state, tabs }
}

test('a finished run marks its tab until the page has shown it', () => {
  const { notifier, finish, calls, notify, tabs } = createNotifier()
  // Both runs are long enough, but the window is being looked at. The second finds the tab marked
  // already, so just the first sends an event, with its own status.
  expect([finish(), finish('failed')]).toEqual([false, false])
  expect(calls).toEqual([['task-completion:unread', { tabId: 'tab-1', status: 'success' }]])
  expect(notify).not.toHaveBeenCalled()
  expect(notifier.getUnreadTaskCompletionTabIds()).toEqual(['tab-1'])
  expect(notifier.acknowledgeTaskCompletionUnread('tab-1')).toBe(true)
  expect(notifier.acknowledgeTaskCompletionUnread('tab-1')).toBe(false)
  finish()
  // A mark whose tab has gone is dropped when the marks are read.
  tabs.clear()
  expect(notifier.getUnreadTaskCompletionTabIds()).toEqual([])
})

test('a long run that nobody watched is told on the desktop', () => {
  const { finish, notify, state } = createNotifier()
  state.isFocused = false
  // Exactly one minute is still too short; the default of 60001 ms is the first length that
  // counts, and is shown as one minute.
  expect([finish('success', MINUTE), finish('success'), finish('failed', 2 * MINUTE)]).toEqual([
    false,
    true,
    true,
  ])
  expect(notify.mock.calls.map(([{ title, body }]) => [title, body])).toEqual([
    ['Korvane · 任务执行完成', '周报 · 用时 1 分钟'],
    ['Korvane · 任务执行失败', '周报 · 断网'],
  ])
  SystemConfigStore.getInstance().setAppSetting('task_completion_notification_enabled', 'false')
  expect(finish()).toBe(false)
})

test('stopped runs, runs without tools and other kinds of tabs are told nowhere', () => {
  for (const tab of [{ type: 'connector' as const }, { apiCreated: true }]) {
    const { notifier, finish, state } = createNotifier(tab)
    // With the window hidden and the run long enough, only the kind of tab is left to keep the
    // notifier silent.
    state.isVisible = false
    expect(finish()).toBe(false)
    expect(notifier.getUnreadTaskCompletionTabIds()).toEqual([])
  }
  const { notifier, finish, state } = createNotifier()
  state.isVisible = false
  expect([finish('cancelled'), finish('success', 2 * MINUTE, [])]).toEqual([false, false])
  expect(notifier.getUnreadTaskCompletionTabIds()).toEqual([])
})

test('a click brings the window up, and the tab is remembered until the page has switched to it', async () => {
  const { notifier, finish, notify, calls, state } = createNotifier()
  state.isMinimized = true
  finish()
  // Drops the unread event of the run, so that only what the click causes is compared.
  calls.length = 0
  // The desktop is a mock, so the click is made by calling the handler it was given. `openTab`
  // isn't awaited there, hence the wait below.
  notify.mock.calls[0]?.[0].onClick?.()
  await vi.waitFor(() =>
    expect(calls).toEqual(['show', 'restore', 'focus', ['task-notification:open-tab', { tabId: 'tab-1' }]]),
  )
  // Acknowledging another tab must leave the request pending.
  expect(notifier.acknowledgeOpenTab('tab-2')).toBe(false)
  expect(notifier.getPendingOpenTab()).toEqual({ tabId: 'tab-1' })
  expect(notifier.acknowledgeOpenTab('tab-1')).toBe(true)
  expect(notifier.getPendingOpenTab()).toBeUndefined()
})

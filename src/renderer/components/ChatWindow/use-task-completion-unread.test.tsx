/*
 * Runs the hook against a stubbed bridge whose `marked` set plays the stored marks, and compares
 * both the tabs the hook shows and the marks that are left.
 */
import { act } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { useTaskCompletionUnread } from './use-task-completion-unread.ts'

afterEach(() => vi.restoreAllMocks())

function UnreadTabs({ activeTabId }: { activeTabId: string }) {
  return [...useTaskCompletionUnread(activeTabId)].join(' ')
}

it('marks what agents finish until the user looks at it', async () => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const marked = new Set(['early', 'a'])
  // Replaced by the hook's listener, so the test can send a completion itself.
  let finish = (_: { tabId: string; status: 'success' }) => {}
  stubBridge({
    getUnreadTaskCompletionTabs: async () => ({ success: true, tabIds: [...marked] }),
    acknowledgeTaskCompletionUnread: async (tabId) => {
      marked.delete(tabId)
      return { success: true }
    },
    onTaskCompletionUnread(listener) {
      finish = listener
      return () => {}
    },
  })
  const page = await renderPage(<UnreadTabs activeTabId="a" />)
  const finishTask = () =>
    act(async () => {
      marked.add('b')
      finish({ tabId: 'b', status: 'success' })
    })
  await finishTask()
  // `a` is missing because it is shown in a focused window, so its mark was acknowledged.
  expect(page.text()).toBe('early b')
  await page.render(<UnreadTabs activeTabId="b" />)
  expect([page.text(), ...marked]).toEqual(['early', 'early'])

  // Without focus even the shown tab `b` becomes unread, until the window's focus event clears it.
  hasFocus.mockReturnValue(false)
  await finishTask()
  expect([page.text(), ...marked]).toEqual(['early b', 'early', 'b'])
  hasFocus.mockReturnValue(true)
  await act(async () => window.dispatchEvent(new Event('focus')))
  expect([page.text(), ...marked]).toEqual(['early', 'early'])
})

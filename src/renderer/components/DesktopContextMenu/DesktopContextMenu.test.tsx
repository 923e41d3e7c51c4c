/*
 * Opens the menu over different elements and compares the entries it offers, then runs two of them
 * against stubs: a save that fails and an edit command that is recorded.
 */
import { act } from 'react'
import { expect, it, vi } from 'vitest'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { GlobalToastHost } from '#renderer/toast/GlobalToastHost.tsx'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { DesktopContextMenu } from './DesktopContextMenu.tsx'

it('offers what fits the thing under the pointer, and nothing where the page has its own menu', async () => {
  const invoke = vi.fn(async () => {})
  const saveImageAs = async () => ({ success: false as const, error: 'disk full' })
  stubBridge({ saveImageAs }, { invoke })
  const page = await renderPage(
    <ShortcutProvider runtime="web" os="linux">
      <p>plain text</p>
      <input defaultValue="draft" />
      <img src="data:image/png;base64,AA==" alt="" />
      <button type="button" onContextMenu={(event) => event.preventDefault()}>
        own menu
      </button>
      <DesktopContextMenu />
      <GlobalToastHost />
    </ShortcutProvider>,
  )
  // Sends a right click to the element and answers the labels of the menu entries on the page
  // afterwards.
  const offers = async (selector: string) => {
    const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
    await act(async () => document.querySelector(selector)?.dispatchEvent(event))
    // Holds even where no menu opens: either the page's own handler or this menu keeps the
    // browser's menu away.
    expect(event.defaultPrevented).toBe(true)
    return [...document.querySelectorAll('[role=menuitem]')].map(({ textContent }) => textContent)
  }

  expect(await offers('p')).toEqual([])
  expect(await offers('button')).toEqual([])
  expect(await offers('img')).toEqual(['另存为...', '复制图片'])
  await page.click('另存为...')
  expect(page.text()).toContain('另存为失败：disk full')
  expect(await offers('input')).toEqual(['粘贴', '全选'])
  // Selects `draft`, so `selectionStart` 0 and `selectionEnd` 5 differ, which adds copy and cut.
  document.querySelector('input')?.select()
  expect(await offers('input')).toEqual(['复制', '剪切', '粘贴', '全选'])
  await page.click('剪切')
  expect(invoke).toHaveBeenLastCalledWith('page:edit', 'cut')
  // What was selected in the field doesn't count for a paragraph.
  expect(await offers('p')).toEqual([])
})

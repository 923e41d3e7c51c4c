/*
 * Drives the palette through real key presses inside a ShortcutProvider and checks the search
 * function on its own. Stub handlers report to one shared mock, so its calls show which commands
 * ran and with what values. The page renders no text of its own, so empty text means that the
 * palette is closed.
 */
import { expect, it, vi } from 'vitest'
import { ShortcutProvider } from '#renderer/shortcuts/ShortcutProvider.tsx'
import { useCommandHandler } from '#renderer/shortcuts/use-shortcuts.ts'
import { renderPage, stubBridge } from '#test/support/render.tsx'
import { findCommands } from './CommandPalette.tsx'

const ran = vi.fn()

function Handlers() {
  useCommandHandler('agent.import', { execute: (...values) => ran('agent.import', ...values) })
  useCommandHandler('skill.open', { execute: () => ran('skill.open') })
  useCommandHandler('chat.stop', { execute: () => ran('chat.stop'), enabled: () => false })
  return null
}

it('finds a command by typing, runs it with Enter, and keeps a disabled one from running', async () => {
  stubBridge({ getAppSetting: async () => ({ success: true, value: null }) })
  const page = await renderPage(
    <ShortcutProvider runtime="desktop" os="linux">
      <Handlers />
    </ShortcutProvider>,
  )
  const open = () => page.press('k', { code: 'KeyK', ctrlKey: true })

  await open()
  await page.fill('输入命令名称或 ID', 'Import')
  // With a single match the selection wraps onto itself: (0 - 1 + 1) % 1 = 0.
  await page.press('ArrowUp')
  await page.press('Enter')
  expect(ran.mock.calls).toEqual([['agent.import']])
  expect(page.text()).toBe('')

  await open()
  await page.fill('输入命令名称或 ID', 'chat.stop')
  await page.press('Enter')
  await open()
  // Enter on the disabled command has left the palette open, still filtered to this one row.
  expect(page.text()).toBe('停止当前任务Escape')
  await page.press('Escape')
  expect(page.text()).toBe('')
  expect(ran).toHaveBeenCalledOnce()
})

it.each([
  ['', 17],
  ['AGENT', 7],
  ['设置', 2],
  ['nothing like it', 0],
])('“%s” finds %d commands in either language', (query, count) => {
  expect(findCommands(query, 'desktop')).toHaveLength(count)
})

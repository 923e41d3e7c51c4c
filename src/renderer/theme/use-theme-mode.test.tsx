/*
 * Tests the stored mode and the hook that draws it, using the real localStorage keys and the root
 * element's attribute. Both outlive a test, so they are cleared around each one.
 */
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { renderPage } from '#test/support/render.tsx'
import { readThemeMode } from './theme-mode.ts'
import { useThemeMode } from './use-theme-mode.ts'

beforeEach(() => localStorage.clear())
afterEach(() => {
  vi.useRealTimers()
  delete document.documentElement.dataset.theme
})

it.each([
  [null, 'auto'],
  ['dark', 'auto'],
  ['light', 'light'],
])('at the first start a stored “%s” means %s; a later choice stays', (stored, expected) => {
  if (stored) localStorage.setItem('korvane-theme-mode', stored)
  expect(readThemeMode()).toBe(expected)
  // The first read has set the marker, so this dark is no longer taken for the old default.
  localStorage.setItem('korvane-theme-mode', 'dark')
  expect(readThemeMode()).toBe('dark')
})

function Page() {
  const { mode, setThemeMode } = useThemeMode()
  return (
    <button type="button" onClick={() => setThemeMode('light')}>
      {mode}
    </button>
  )
}

it('the page turns dark at 18 o’clock on its own, unless the user has chosen', async () => {
  // Thirty seconds before the change. Only the date and intervals are faked, so whatever else
  // rendering waits for runs on real time.
  vi.useFakeTimers({
    now: new Date(2026, 0, 1, 17, 59, 30),
    toFake: ['Date', 'setInterval', 'clearInterval'],
  })
  const page = await renderPage(<Page />)
  const theme = () => document.documentElement.dataset.theme
  expect(theme()).toBe('light')
  // One tick of the hook's interval: the clock now says 18:00:30, and hour 18 is already dark.
  await act(async () => vi.advanceTimersByTime(60_000))
  expect(theme()).toBe('dark')
  // The button's text is the mode, so finding “auto” also shows that the change by the hour left
  // the mode alone.
  await page.click('auto')
  expect(theme()).toBe('light')
  expect(localStorage.getItem('korvane-theme-mode')).toBe('light')
})

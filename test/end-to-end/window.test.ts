/*
 * Checks how the host, its browser window and further starts on the same home folder live and end
 * together. The first test restarts the program without a display and lets a later start hand one
 * over. The second ends the window in two ways, and each time a further start exits with 0 while
 * the first host shows the window again. Exit codes, the process list and text kept in the page
 * serve as evidence.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'

test('a saved setting is there after a restart, even without a display; SIGTERM ends every process', async () => {
  await using home = createKorvaneHome()

  const first = await home.start()
  const page = await first.page()
  expect(await page.title()).toBe('Korvane')
  await expect(page.evaluate('hostChannels.invoke("no:channel")')).rejects.toThrow('no:channel')
  await page.evaluate('korvane.saveUserName("Ada")')
  expect(await first.end('SIGTERM')).toBe(0)
  // `processes` gives an empty list on systems other than Linux, so this check has weight on Linux
  // alone.
  expect(home.processes()).toEqual([])

  const second = await home.start({ DISPLAY: '' })
  const hidden = await second.page()
  await hidden.getByText('你好，Ada').waitFor()
  // From here on the host's output pipes are broken, and it still has to serve the following
  // steps.
  second.closeOutput()

  // The display of a later start is taken over.
  const hiddenEnds = hidden.waitForEvent('close')
  // The wait for `close` is set up before this start, because the old page may be gone by the time
  // the start has ended.
  await (await home.start()).end()
  await hiddenEnds
  const shown = await second.page()
  const isHeadless = (of: Page) => of.evaluate(() => navigator.userAgent.includes('Headless'))
  // The third start inherits the tests' own DISPLAY. If that is set, the window must no longer be
  // headless, although the second start began with an empty one.
  expect(await isHeadless(shown)).toBe(process.env.DISPLAY === undefined)
})

test('a second start brings back the window that was closed or whose browser was killed', async () => {
  await using home = createKorvaneHome()
  const korvane = await home.start()

  for (const [draft, endWindow] of [
    ['closed', closePage],
    ['killed', killBrowser],
  ] as const) {
    const composer = (await korvane.page()).getByRole('textbox')
    await composer.fill(draft)
    // Only a page that is closed can still save what was typed in its last half second.
    if (endWindow === killBrowser) await delay(1000)
    const browser = composer.page().context().browser() as Browser
    // Listens before the window is ended, as a disconnect that came first would leave the promise
    // pending forever.
    const ended = new Promise((resolve) => browser.once('disconnected', resolve))
    await endWindow(browser)
    await ended

    const secondStart = await home.start()
    expect(await secondStart.end()).toBe(0)
    const page = await korvane.page()
    expect(await page.getByRole('textbox').inputValue()).toBe(draft)
  }

  // Ctrl+C comes twice: npm passes on what the terminal has sent already.
  const ended = korvane.end('SIGINT')
  await delay(20)
  // Not awaited: the first promise already waits for the exit, and its code must stay 0 despite
  // the second signal.
  void korvane.end('SIGINT')
  expect(await ended).toBe(0)
})

test('without a browser the program says so and ends with code 1', async () => {
  await using home = createKorvaneHome()
  const korvane = await home.start({ KORVANE_BROWSER_PATH: '/nowhere' })
  expect(await korvane.end()).toBe(1)
  expect(korvane.output()).toContain('/nowhere')
})

async function closePage(browser: Browser) {
  await browser.contexts()[0]?.pages()[0]?.close()
}

async function killBrowser(browser: Browser) {
  const session = await browser.newBrowserCDPSession()
  // The browser itself reports its process ids. Killing the one of type `browser` gives it no
  // chance to close its pages in order.
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  for (const { type, id } of processInfo) if (type === 'browser') process.kill(id, 'SIGKILL')
}

/*
 * Checks the dialog, the list of choices, the menu and the tooltip on one specimen page, which a
 * development server serves to a headless browser. All tests share that page and run in order
 * without a reload, so each has to close what it opened. The window size is the one thing that is
 * set back before each test.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { findBrowser } from '#main/shell/window/find-browser.ts'

// Focus, places and pointers are only real in a browser: here with the sheet that shows all controls.
let server: ViteDevServer
let browser: Browser
let page: Page

beforeAll(async () => {
  server = await createServer({ logLevel: 'error', server: { port: 0 } })
  await server.listen()
  browser = await chromium.launch({ executablePath: findBrowser() })
  page = await browser.newPage({ reducedMotion: 'reduce' })
  await page.goto(`${server.resolvedUrls?.local[0]}specimen.html`)
})

afterAll(async () => {
  // The browser or the server is undefined if the setup failed before creating it, and the
  // teardown runs all the same.
  await browser?.close()
  await server?.close()
})

beforeEach(() => page.setViewportSize({ width: 1000, height: 800 }))

const button = (name: string) => page.getByRole('button', { name, exact: true })
const focusedName = () =>
  page.evaluate('document.activeElement.getAttribute("aria-label") ?? document.activeElement.textContent')

it('a dialog keeps the focus, stays on Escape and gives the focus back', async () => {
  await button('删除').click()
  const dialog = page.getByRole('dialog')
  // The dialog has two stops, so the third Tab has to come round to 取消 instead of leaving for the
  // page behind.
  for (const name of ['取消', '开启完全授权', '取消']) {
    await page.keyboard.press('Tab')
    expect(await focusedName()).toBe(name)
  }
  // Escape must change nothing: the next Shift+Tab still moves within the dialog, from 取消 back
  // round to the other button.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Shift+Tab')
  expect(await focusedName()).toBe('开启完全授权')
  await page.keyboard.press('Enter')
  await dialog.waitFor({ state: 'detached' })
  expect(await focusedName()).toBe('删除')
})

it('a list of choices opens where there is room, and works by keyboard alone', async () => {
  const select = button('API')
  await select.focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await select.textContent()).toBe('Responses')
  expect(await focusedName()).toBe('API')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  expect(await page.getByRole('listbox').count()).toBe(0)
  expect(await focusedName()).toBe('API')

  // In a window 420 high the list is expected above its trigger, so its lower edge has to end
  // before the trigger's top.
  await page.setViewportSize({ width: 1000, height: 420 })
  await select.click()
  const [list, trigger] = [await page.getByRole('listbox').boundingBox(), await select.boundingBox()]
  expect(list!.y + list!.height).toBeLessThan(trigger!.y)
  await page.keyboard.press('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
})

it('a menu stays within the window, and no tooltip shows while it is open', async () => {
  await button('移动到分组').scrollIntoViewIfNeeded()
  // Scrolling back up moves the button down in the window, which leaves the menu less room below
  // it.
  await page.mouse.wheel(0, -200)
  await button('移动到分组').click()
  const menu = page.getByRole('menu')
  const { x, y, width, height } = (await menu.boundingBox())!
  expect([x >= 0, y >= 0, x + width <= 1000, y + height <= 800]).toEqual([true, true, true, true])

  await page.keyboard.press('End')
  expect(await focusedName()).toBe('删除分组')
  await button('搜索').hover()
  // Absence can't be waited for, so a fixed pause gives a tooltip the time to appear wrongly.
  await page.waitForTimeout(300)
  expect(await page.getByRole('tooltip').count()).toBe(0)
  await page.keyboard.press('Escape')
  expect(await menu.count()).toBe(0)
  await button('复制').hover()
  await page.getByRole('tooltip', { name: '复制' }).waitFor()
})

it('a tooltip lies below what touches the top of the window, and goes when the page scrolls', async () => {
  await page.setViewportSize({ width: 1000, height: 300 })
  await page.mouse.move(500, 200)
  await page.evaluate('scrollTo(0, 60)')
  await button('复制').hover()
  const tooltip = page.getByRole('tooltip')
  const [box, anchor] = [await tooltip.boundingBox(), await button('复制').boundingBox()]
  // Both boxes are measured from the window's top, so scrolling cancels out: an anchor at 0 with
  // height 30 puts the tooltip at 36.
  expect(box!.y).toBeCloseTo(anchor!.y + anchor!.height + 6)
  await page.mouse.wheel(0, 50)
  await tooltip.waitFor({ state: 'detached' })
})

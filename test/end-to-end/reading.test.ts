/*
 * Checks scrolling, jumping, searching and keyboard use in long conversations, on the built page
 * with a played host. Every test gets a new page with the same four agents, while the server and
 * browser are shared. Streamed text comes from a timer inside the page, and the tests compare
 * scroll positions before and after it has grown. Since layout settles late, most positions are
 * polled for, and a single reading is used where something must already hold.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { type PreviewServer, preview } from 'vite'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { findBrowser } from '#main/shell/window/find-browser.ts'
import { formatToolMarker } from '#shared/file-change-marker.ts'
import { playHost } from '#test/support/played-host.ts'
import type { ModelConfig } from '#types/config.ts'
import type { ExecutionStep } from '#types/execution-step.ts'
import type { UIMessage } from '#types/ui-message.ts'

// How a conversation is read: places, sizes and focus are only real in a browser.
let server: PreviewServer
let browser: Browser
let page: Page
let pageErrors: Error[]

beforeAll(async () => {
  // The preview server serves the finished build, so a build has to exist before these tests run.
  server = await preview({ logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
  browser = await chromium.launch({ executablePath: findBrowser() })
})

afterAll(async () => {
  await browser?.close()
  await server?.close()
})

beforeEach(async () => {
  page = await browser.newPage({ viewport: { width: 1200, height: 800 }, reducedMotion: 'reduce' })
  pageErrors = []
  // Collects errors that the page itself doesn't catch; the teardown fails the test for them even
  // if its own checks passed.
  page.on('pageerror', (error) => pageErrors.push(error))
  // Each agent has its purpose: forty rounds for scrolling and jumping, one short conversation,
  // one that ends in forty steps, and a single message of 1.2 million characters for the search.
  const agents = [
    { id: 'default', title: 'Korvane', messages: makeRounds(40) },
    { id: 'tab-1', title: 'Release notes', messages: makeRounds(1) },
    { id: 'tab-2', title: 'Work', messages: [...makeRounds(3), makeWork(40)] },
    { id: 'tab-3', title: 'Log', messages: [{ ...makeRounds(1)[0]!, content: 'fault '.repeat(200_000) }] },
  ]
  const config = { apiKey: 'sk-test' } as ModelConfig
  await playHost(page, agents, { 'model-config:get': { success: true, config } })
  await page.goto(server.resolvedUrls!.local[0]!)
  // The oldest message that is drawn at first.
  await page.getByText('Question 31', { exact: true }).waitFor({ state: 'attached' })
})

afterEach(async () => {
  await page.close()
  expect(pageErrors).toEqual([])
})

function makeRounds(count: number): UIMessage[] {
  // A round is a question and its answer with the same roundN. Ids start again for each agent, so
  // question-1 occurs in several of them. The 200 words make an answer tall enough to scroll.
  return Array.from({ length: count }, (_, index): UIMessage[] => {
    const roundN = index + 1
    const line = { timestamp: index, roundN }
    return [
      { ...line, id: `question-${roundN}`, role: 'user', content: `Question ${roundN}` },
      {
        ...line,
        id: `answer-${roundN}`,
        role: 'assistant',
        content: `Answer ${roundN}\n\n${'word '.repeat(200)}`,
      },
    ]
  }).flat()
}

/** An answer that took so many steps. */
function makeWork(count: number): UIMessage {
  const executionSteps = Array.from({ length: count }, (_, index): ExecutionStep => {
    const params = { path: `/file-${index + 1}` }
    return { id: `${index}`, toolName: 'read', params, status: 'success', timestamp: 1 }
  })
  // The text consists of nothing but markers, one for each step, which refer to the steps by id.
  const content = executionSteps.map(({ id }) => formatToolMarker(id)).join('')
  return { id: 'work', role: 'assistant', content, timestamp: 1, executionSteps }
}

/** An answer that grows until the page is closed. */
const stream = () =>
  page.evaluate(() => {
    // Every piece has the same messageId and none is done, so they all extend one answer in the
    // default agent. The timer lives in the page and ends with a reload.
    const piece = {
      sessionId: 'default',
      messageId: 'live',
      done: false,
      content: `${'more '.repeat(50)}\n\n`,
    }
    const { sendHostEvent } = globalThis as unknown as { sendHostEvent(name: string, piece: object): void }
    setInterval(() => sendHostEvent('message:stream', piece), 20)
  })

const measure = () =>
  page.locator('.conversation-scroll').evaluate(({ scrollTop, scrollHeight, clientHeight }) => ({
    top: scrollTop,
    height: scrollHeight,
    belowView: scrollHeight - scrollTop - clientHeight,
  }))

/** Told by the text: what is out of sight isn't laid out. */
async function waitForGrowth() {
  const countCharacters = () =>
    page.locator('.conversation-scroll').evaluate(({ textContent }) => textContent?.length)
  const count = await countCharacters()
  // A piece has about 250 characters, so this waits for at least four of them, enough for a view
  // that wrongly follows to have moved.
  await expect.poll(countCharacters).toBeGreaterThan(count! + 1000)
}

const topOf = async (text: string) => (await page.getByText(text, { exact: true }).boundingBox())?.y

it('follows the newest text until the user reads elsewhere or opens a menu', async () => {
  await stream()
  await waitForGrowth()
  await expect.poll(async () => (await measure()).belowView).toBeLessThan(1)

  await page.mouse.move(700, 300)
  // Even a small turn of the wheel upwards has to end the following. The position is then read
  // between two spells of growth and must be exactly the same after the second.
  await page.mouse.wheel(0, -40)
  await waitForGrowth()
  const { top } = await measure()
  await waitForGrowth()
  expect((await measure()).top).toBe(top)

  // Far more than there is to scroll, so the view stops at the end, where following has to start
  // again.
  await page.mouse.wheel(0, 100_000)
  await waitForGrowth()
  await expect.poll(async () => (await measure()).belowView).toBeLessThan(1)

  // Selected text has a menu. While the text moves, the pointer may meet a gap.
  const openMenu = async () => {
    await page.mouse.dblclick(500, 300)
    await page.mouse.click(500, 300, { button: 'right' })
    const menu = page.getByRole('menu').waitFor({ timeout: 2000 })
    // A missing menu becomes false instead of an error, and the poll then selects and clicks anew.
    return menu.then(
      () => true,
      () => false,
    )
  }
  await expect.poll(openMenu).toBe(true)
  const pinned = await measure()
  // With the menu open, neither the wheel nor the growing text may move the view; closing it lets
  // the view catch up.
  await page.mouse.wheel(0, -40)
  await waitForGrowth()
  expect((await measure()).top).toBe(pinned.top)
  await page.keyboard.press('Escape')
  await expect.poll(async () => (await measure()).belowView).toBeLessThan(1)
})

it('opens an agent at its newest text, also by its menu', async () => {
  const agent = (name: string) => page.getByRole('treeitem').filter({ hasText: name })
  for (const [name, text] of [
    ['Work', '/file-40'],
    ['Korvane', 'Answer 40'],
  ] as const) {
    await agent(name).click({ button: 'right' })
    await page.getByRole('menuitem').first().waitFor()
    await page.getByText(text).waitFor({ state: 'attached' })
    // Measured while the menu is still open, so the right click alone must have shown the agent
    // and gone to its end.
    await expect.poll(async () => (await measure()).belowView, { timeout: 2000 }).toBeLessThan(1)
    await page.keyboard.press('Escape')
  }
})

it('puts older messages above what is being read, and jumps to a turn far away', async () => {
  expect(await page.getByText('Question 30', { exact: true }).count()).toBe(0)
  await page.mouse.move(700, 300)
  // What comes into sight for the first time may be higher than it was taken for.
  await page.mouse.wheel(0, 500 - (await measure()).top)
  await expect.poll(async () => (await measure()).top).toBeLessThan(1000)
  await page.mouse.wheel(0, 200 - (await measure()).top)
  await expect.poll(async () => (await measure()).top).toBeCloseTo(200, 0)
  await stream()
  const place = await topOf('Question 31')
  // From 200 this goes to 50, near enough to the top for older messages to be added. Question 31
  // may move down by the 150 scrolled and not by the height of what was put above it.
  await page.mouse.wheel(0, -150)
  await page.getByText('Question 21', { exact: true }).waitFor({ state: 'attached' })
  expect(await topOf('Question 31')).toBeCloseTo(place! + 150, 0)

  const marker = page.getByRole('button', { name: '第 3 轮：Question 3', exact: true })
  await marker.press('Enter')
  const target = page.locator('[data-conversation-message-id=question-3]')
  const view = await page.locator('.conversation-scroll').boundingBox()
  // The turn comes to rest 18 pixels below the top of the view, and has to stay there while the
  // answer at the end grows.
  await expect.poll(async () => (await target.boundingBox())?.y).toBeCloseTo(view!.y + 18, 0)
  expect(await marker.getAttribute('aria-current')).toBe('step')
  await waitForGrowth()
  expect((await target.boundingBox())?.y).toBeCloseTo(view!.y + 18, 0)

  // The same turn is there when the window is opened again.
  await page.reload()
  await expect.poll(async () => (await target.boundingBox())?.y).toBeCloseTo(view!.y + 18, 0)

  await page.getByRole('textbox', { disabled: false }).fill('What is new?')
  await page.keyboard.press('Enter')
  // The agent has forty rounds, so the new question is turn 41, and sending it has to leave the
  // remembered turn 3.
  const newest = page.getByRole('button', { name: '第 41 轮：What is new?', exact: true })
  await expect.poll(() => newest.getAttribute('aria-current')).toBe('step')
})

it('still jumps to a turn when the text becomes shorter meanwhile', async () => {
  await expect.poll(async () => (await measure()).belowView).toBeLessThan(1)
  const devTools = await page.context().newCDPSession(page)
  // A processor ten times slower stretches the jump, so that the last message can shrink while
  // older ones are still being drawn. Question 28 is the sign that this drawing has begun.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 10 })
  await page.getByRole('button', { name: '第 3 轮：Question 3', exact: true }).press('Enter')
  await page.getByText('Question 28', { exact: true }).waitFor({ state: 'attached' })
  await page
    .locator('.message-list > :last-child')
    .evaluate((message) => message.setAttribute('style', 'height: 10px; overflow: hidden'))
  await expect.poll(() => topOf('Question 3')).toBeGreaterThan(0)
})

it('shows the steps of an answer where the user opens them', async () => {
  await page.getByRole('navigation').getByText('Work').click()
  const head = page.getByRole('button', { name: '工具执行' })
  const findTop = async () => (await head.boundingBox())?.y
  await expect.poll(async () => (await measure()).belowView).toBeLessThan(1)
  const top = await findTop()
  await head.click()
  await page.getByText('/file-1', { exact: true }).waitFor()
  // Opening the steps must add height below the heading and leave the heading where the user
  // clicked it.
  expect(await findTop()).toBe(top)

  await head.click()
  // The steps are closed again by now, yet the last one can still be clicked. It has to take the
  // focus and lie well inside the window, which is 800 high.
  await page.getByText('/file-40').click()
  await expect.poll(() => page.evaluate('document.activeElement.textContent')).toContain('/file-40')
  expect(await topOf('/file-40')).toBeLessThan(600)
})

it('finds text in the whole conversation while an answer streams in, and gives the focus back', async () => {
  await page.getByRole('textbox', { disabled: false }).focus()
  await page.keyboard.press('Control+f')
  const search = page.getByPlaceholder('搜索...')
  // Case doesn't count, so Answer 3 and Answer 30 to 39 match: eleven in all. Drawing starts at
  // round 31, whose answer is third among them, hence 3/11.
  await search.fill('ANSWER 3')
  const count = page.getByRole('search').getByRole('status')
  // The first that was drawn, then its place among all.
  await expect.poll(() => count.textContent()).toBe('3/11')
  await stream()
  // Going back passes Answer 30 and Answer 3 and then wraps round to Answer 39. The count is read
  // without polling, so it has to be right as soon as the key is handled.
  for (const place of ['2/11', '1/11', '11/11']) {
    await search.press('Shift+Enter')
    expect(await count.textContent()).toBe(place)
  }
  await expect.poll(() => topOf('Answer 39')).toBeGreaterThan(100)
  // Forward from the last match wraps to the first, whose message lies far above and wasn't drawn
  // at the start.
  await search.press('Enter')
  await expect.poll(() => topOf('Answer 3')).toBeGreaterThan(100)
  await waitForGrowth()

  await search.press('Escape')
  await search.waitFor({ state: 'detached' })
  expect(await page.evaluate('document.activeElement.tagName')).toBe('TEXTAREA')
  // Matches are painted through the browser's highlight registry, which outlives the search field
  // unless it is emptied.
  expect(await page.evaluate('CSS.highlights.size')).toBe(0)
})

it('counts and shows hundreds of thousands of matches', async () => {
  await page.getByRole('navigation').getByText('Log').click()
  await page.keyboard.press('Control+f')
  const search = page.getByPlaceholder('搜索...')
  await search.fill('fault')
  const count = page.getByRole('search').getByRole('status')
  await expect.poll(() => count.textContent()).toBe('1/200000')
  // One step back from the first match wraps to the last, and the count has to follow at once even
  // with this many.
  await search.press('Shift+Enter')
  expect(await count.textContent()).toBe('200000/200000')
})

it('goes to an agent used before by keyboard alone', async () => {
  await page.keyboard.press('Control+Alt+u')
  await page.getByRole('menuitem', { name: 'Korvane' }).waitFor()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // The agent shown at the start draws nothing older than round 31, so a visible Answer 1 proves
  // that another agent was opened.
  await page.getByText('Answer 1', { exact: true }).waitFor()
  await expect.poll(() => page.evaluate('document.activeElement.tagName')).toBe('TEXTAREA')
})

/*
 * Drives the list of agents as a user would: adding, renaming, grouping, copying and closing.
 * Halfway through, the host is ended and started again in the same home, and the arrangement must
 * be the same. The order and text of all rows serve as the measure throughout.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'

/**
 * Matches a part of the text, so the name must fit one row only: once 'Reader 2' exists, 'Reader'
 * would fit two.
 */
const row = (page: Page, name: string) => page.getByRole('treeitem').filter({ hasText: name })
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * A group's row gives its name and its number of agents on two lines, as in '新建分组 1\n1'.
 */
const rows = (page: Page) => page.getByRole('treeitem').allInnerTexts()

/** On a busy machine the browser may drop before it has asked the page whether it may: then again, as a user would. */
async function drag(page: Page, name: string, target: string, expected: string[]) {
  const hasMoved = async () => (await rows(page)).join() === expected.join()
  await expect
    .poll(
      async () => {
        // Looks before dragging, since a second drag after a late success could move the row
        // again.
        if (await hasMoved()) return true
        await row(page, name).dragTo(row(page, target), { steps: 10 })
        await page.waitForTimeout(1000)
        return hasMoved()
      },
      { timeout: 30_000 },
    )
    .toBe(true)
}

test('agents are made, named, put into a group, copied and closed, and stay where they were put', async () => {
  await using home = createKorvaneHome()
  const first = await home.start()
  let page = await first.page()
  for (const [title, name] of [
    ['Korvane 2', 'Writer'],
    ['Korvane 3', 'Reader'],
  ] as const) {
    await button(page, '添加智能体').click()
    await row(page, title).click({ button: 'right' })
    await page.getByRole('menuitem', { name: '重命名' }).click()
    // Typed keys go to whatever has the focus, so the field must be there first.
    await page.getByPlaceholder('输入名称').waitFor()
    await page.keyboard.type(name)
    await page.keyboard.press('Enter')
    await row(page, name).waitFor()
  }
  await button(page, '添加分组').click()
  // The group is closed at this point, so Writer leaves the visible rows and only the count of 1
  // tells of it.
  await drag(page, 'Writer', '新建分组 1', ['Reader', 'Korvane', '新建分组 1\n1'])
  await row(page, '新建分组 1').click()
  await row(page, 'Writer').waitFor()
  const arranged = ['Korvane', '新建分组 1\n2', 'Reader', 'Writer']
  await drag(page, 'Reader', 'Writer', arranged)
  // The first host must have ended before another one opens the same home.
  await first.end('SIGTERM')

  const second = await home.start()
  page = await second.page()
  await expect.poll(() => rows(page)).toEqual(arranged)
  await row(page, 'Reader').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '复制智能体' }).click()
  await button(page, '确定').click()
  await page.locator('[aria-current]').filter({ hasText: 'Reader 2' }).waitFor()
  // The row may still move away from the pointer, which takes the button along.
  const close = row(page, 'Writer').getByRole('button', { name: '关闭' })
  const showClose = async () => {
    await row(page, 'Writer').hover()
    return close.isVisible()
  }
  // Hovers again on each try until the button shows under the pointer.
  await expect.poll(showClose).toBe(true)
  await close.click()
  await button(page, '确定').click()
  // The count is still 2: the copy joined the group of its model, and Writer left it.
  await expect.poll(() => rows(page)).toEqual(['Korvane', '新建分组 1\n2', 'Reader', 'Reader 2'])
})

import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'

test('what is saved in the window is there after a restart; SIGTERM ends every process', async () => {
  await using home = createKorvaneHome()
  const t = performance.now(); const l = (s: string) => console.log(s, performance.now() - t)
  const first = await home.start()
  const page = await first.page()
  l('page')
  expect(await page.title()).toBe('Korvane')
  await page.getByLabel('怎么称呼你').fill('Ada')
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByText('已保存').waitFor()
  l('saved')
  expect(await first.end('SIGTERM')).toBe(0)
  l('end')
  expect(home.processes()).toEqual([])

  const second = await home.start()
  const nameField = (await second.page()).getByLabel('怎么称呼你')
  l('page')
  await expect.poll(() => nameField.inputValue()).toBe('Ada')
  l('value')
})

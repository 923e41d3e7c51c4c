/*
 * Drives the settings through the visible page, as a user would, against a model server that the
 * first test scripts. That test goes from a refused key through a reload to a working chat. The
 * second one uses the keyboard to rebind a shortcut and then presses the new keys to see their
 * effect. Each step waits for text, focus or stored state before the next, since the page reacts
 * asynchronously.
 */
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'

test('a new user enters a model, sees that it answers, and works with it', async () => {
  await using home = createKorvaneHome()
  await using server = await startModelServer(({ headers, body }) => {
    if (headers.authorization !== 'Bearer abc-test-key') {
      return { status: 401, body: { error: { message: '密钥错误' } } }
    }
    // The greeting is answered in two pieces, which the page must join to `你好，新用户。`. A request
    // without it, such as the check on saving, gets `OK`.
    return JSON.stringify(body).includes('你好') ? ['你好，', '新用户。'] : ['OK']
  })
  const korvane = await home.start()
  const page = await korvane.page()
  await page.getByRole('button', { name: '系统设置' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: '提供商' }).click()
  await page.getByRole('option', { name: '自定义' }).click()
  await dialog.getByLabel('模型 ID').fill('m')
  await dialog.getByLabel('API URL').fill(`${server.url}/v1`)
  await dialog.getByLabel('API Key').fill('wrong')
  await dialog.getByRole('button', { name: '保存模型配置' }).click()
  await dialog.getByText('密钥错误').waitFor()

  await dialog.getByLabel('API Key').fill('abc-test-key')
  const loadState = `hostChannels.invoke('page-state:load').then((state) => state['model-edits'])`
  // The typed key reaches the stored page state some time after `fill`. A reload before that would
  // lose it, so the test polls the host first.
  await expect.poll(() => page.evaluate(loadState)).toContain('abc-test-key')
  await page.reload()
  await expect.poll(() => dialog.getByLabel('API Key').inputValue()).toBe('abc-test-key')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: '返回' }).click()
  await dialog.getByRole('button', { name: '保存模型配置' }).click()
  await dialog.getByText('模型可以回答').waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })

  await page.getByRole('textbox').fill('你好')
  await page.keyboard.press('Enter')
  await page.getByText('你好，新用户。').waitFor()
  expect(await korvane.end('SIGTERM')).toBe(0)
})

test('a shortcut is found, changed and used by keyboard alone', async () => {
  await using home = createKorvaneHome()
  const page = await (await home.start()).page()
  const { keyboard } = page
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key)
  }
  const focused = page.locator(':focus')
  // Keys go to whatever has the focus, so nothing is pressed until the page has put it on the
  // message box.
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('消息')
  await press('Control+k')
  await keyboard.type('shortcuts')
  await press('Enter')

  const createAgent = page.getByRole('row', { name: '新建智能体' })
  await createAgent.getByRole('button', { name: '修改' }).focus()
  // Enter on the focused button starts the recording, Ctrl+F is the new combination, and Tab with
  // Enter confirms it. That combination is taken, so the page names the conflict.
  await press('Enter', 'Control+f', 'Tab', 'Enter')
  await page.getByText('Ctrl+F 已由“搜索对话”使用').waitFor()
  await press('Shift+Tab', 'Enter')
  await page.getByText('冲突键已替换并保存').waitFor()
  await expect.poll(() => focused.textContent()).toBe('修改')

  await press('Escape', 'Control+f')
  // `nth` counts from zero, so this waits for a second entry in the tree, which the rebound Ctrl+F
  // has to create.
  await page.getByRole('treeitem').nth(1).waitFor()
})

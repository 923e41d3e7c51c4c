/*
 * Drives the started program through its own page, with a model server of canned answers, to show
 * that a draft is kept and sent as written. One test builds the draft from an attached file, typed
 * text and a completed agent name, reloads the page and sends it. The request that the server
 * recorded then shows what reached the model.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createKorvaneHome } from '#test/support/korvane.ts'
import { startModelServer } from '#test/support/model-server.ts'
import type { KorvaneBridge } from '#types/bridge.ts'

declare const korvane: KorvaneBridge

test('a message with a file and an agent’s name outlives its page and reaches the model', async () => {
  await using home = createKorvaneHome()
  await using server = await startModelServer(() => ['Seen.'])
  const model = { AI_API_KEY: 'abc-test-key', AI_BASE_URL: `${server.url}/v1`, AI_MODEL_ID: 'm' }
  const page = await (await home.start(model)).page()
  const text = page.getByRole('textbox')
  await page.evaluate(() => korvane.createTab('合同审阅'))

  const notes = join(home.folder, 'notes.md')
  writeFileSync(notes, 'Buy tea')
  // The wait begins before the click, because a chooser that opens during the click would
  // otherwise be missed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '附件' }).click()
  await (await chooser).setFiles(notes)
  await page.getByRole('button', { name: '打开文件 notes.md' }).waitFor()
  await page.getByRole('button', { name: '放大输入框' }).click()
  await page.keyboard.type('for #合')
  await page.getByRole('option').waitFor()
  await page.keyboard.press('Enter')
  expect(await text.inputValue()).toBe('@附件1@ for #合同审阅#')
  // One undo takes back only the completion, so #合 stays and a second Enter completes it again.
  await page.keyboard.press('Control+z')
  expect(await text.inputValue()).toBe('@附件1@ for #合')
  await page.keyboard.press('Enter')

  await page.reload()
  await page.getByRole('button', { name: '打开文件 notes.md' }).waitFor()
  await text.press('Enter')
  await page.getByRole('main').getByText('Seen.').waitFor()
  // The body is searched as JSON text, where a line break reads as a backslash and n; the match
  // therefore ends at the next escape after the message.
  const sent = /\[参考文件1\]: \S*notes\.md\\n\\n[^\\]*/.exec(JSON.stringify(server.requests[0]?.body))?.[0]
  expect(sent).toMatch(/@附件1@ for #合同审阅#$/)

  await text.fill('/me')
  await page.keyboard.press('Enter')
  await page.getByText('/memory', { exact: true }).waitFor()
  expect(await text.inputValue()).toBe('')
})
